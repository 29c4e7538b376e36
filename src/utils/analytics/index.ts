import { onAppHide } from '@/kit/app'
import { eventsClient } from '@/kit/events-client'
import { logger } from '@/kit/log'
import { setting } from '@/kit/settings'
import { storage } from '@/kit/storage'
import { hasPrivacyConsent } from '../privacy-consent'
import { getSystemInfoCached } from '../system-info'
import { normalizeEventName } from './event-name'
import { probeReceiver } from './probe'

type AnalyticsEventType = 'custom' | 'performance' | 'page_view' | 'user_action'

export interface AnalyticsDebugEvent {
  event_name: string
  event_type: AnalyticsEventType
  timestamp: number
  user_id?: string
  app_version: string
  version_code: string
  platform: string
  extra: Record<string, unknown>
}

const DEBUG_MODE_KEY = 'analytics_debug_mode'
const BATCH_SEND_LOG_KEY = 'analytics_batch_send_log_enabled'
const MAX_DEBUG_EVENTS = 200
const log = logger('[Analytics]')

const appId = setting('ANALYTICS_APP_ID', 'mivra')
const serverUrl = setting('ANALYTICS_URL', 'https://events.mivra.invalid')

let isStarted = false
let userId = ''
/** The latest events of this run, newest first. */
let debugEvents: AnalyticsDebugEvent[] = []
let superProperties: Record<string, unknown> = {}
/** `startedAt` is a `performance.now()` time. */
const marks = new Map<string, { name: string; startedAt: number; extra?: object }>()

/** Undefined values aren't sent; null, 0 and '' are. */
const withoutUndefined = (properties: object = {}): Record<string, unknown> =>
  Object.fromEntries(Object.entries(properties).filter(([, value]) => value !== undefined))

function appProperties() {
  const { appVersion, appVersionCode, platform } = getSystemInfoCached()
  return {
    app_version: appVersion || '0.0.0',
    version_code: String(appVersionCode || '0'),
    platform: platform || 'unknown',
  }
}

/** Runs only with consent; errors are logged, not thrown. */
function withClient(run: () => void): void {
  if (!hasPrivacyConsent()) return
  try {
    analytics.init()
    run()
  } catch (error) {
    log.error('the events client fails:', error)
  }
}

/** All analytics go through here. No function throws. */
export const analytics = {
  init(): void {
    if (isStarted) return
    isStarted = true
    eventsClient.init({
      appId,
      serverUrl,
      isDebug: analytics.isDebugModeEnabled(),
      maySend: hasPrivacyConsent,
    })
    if (userId) eventsClient.login(userId)
    analytics.setSuperProperties({})
    onAppHide(eventsClient.flush)
  },

  getConfig: () => ({
    appId,
    serverUrl,
    sdkVersion: eventsClient.version,
    debugMode: analytics.isDebugModeEnabled() ? 'debug' : 'normal',
    batchSendLogEnabled: analytics.isBatchSendLogEnabled(),
  }),

  isDebugModeEnabled: (): boolean => storage.get(DEBUG_MODE_KEY) === 'debug',
  /** Takes effect at the next start. */
  setDebugModeEnabled: (isEnabled: boolean): void =>
    storage.set(DEBUG_MODE_KEY, isEnabled ? 'debug' : 'normal'),
  isBatchSendLogEnabled: (): boolean => String(storage.get(BATCH_SEND_LOG_KEY)) === 'true',
  setBatchSendLogEnabled: (isEnabled: boolean): void => storage.set(BATCH_SEND_LOG_KEY, isEnabled),

  /** Sets the user of the next events. */
  login(id: string): void {
    if (id === userId) return
    userId = id
    withClient(() => eventsClient.login(id))
  },

  logout(): void {
    if (!userId) return
    userId = ''
    eventsClient.logout()
  },

  /** Added to every event. Version and platform can't be replaced. */
  setSuperProperties(properties: object): void {
    superProperties = { ...superProperties, ...withoutUndefined(properties), ...appProperties() }
    withClient(() => eventsClient.setSuperProperties(superProperties))
  },

  /** Sets properties of the user. */
  userSet(properties: object): void {
    const values = withoutUndefined(properties)
    if (!Object.keys(values).length) return log.info('Skip analytics.userSet because properties are empty')
    withClient(() => eventsClient.userSet(values))
    log.info('user properties set:', Object.keys(values))
  },

  track(name: string, properties: object = {}, type: AnalyticsEventType = 'custom'): void {
    const eventName = normalizeEventName(name)
    const sent = withoutUndefined({ event_type: type, ...properties })
    const event: AnalyticsDebugEvent = {
      event_name: eventName,
      event_type: type,
      timestamp: Date.now(),
      user_id: userId || undefined,
      ...appProperties(),
      extra: { original_event_name: name, ...sent },
    }
    debugEvents = [event, ...debugEvents].slice(0, MAX_DEBUG_EVENTS)
    withClient(() => eventsClient.track(eventName, sent))
  },

  trackPerformance: (name: string, duration: number, extra?: object): void =>
    analytics.track(name, { duration, ...extra }, 'performance'),

  trackPageView: (page: string, path: string, extra?: object): void =>
    analytics.track(
      normalizeEventName(`page view ${page}`),
      { page_name: page, page_path: path, ...extra },
      'page_view',
    ),

  trackUserAction: (action: string, element: string, extra?: object): void =>
    analytics.track(
      normalizeEventName(`action ${action}`),
      { action_name: action, element_id: element, ...extra },
      'user_action',
    ),

  /** Returns the id for `endPerformance`. */
  startPerformance(name: string, extra?: object): string {
    const id = `${name}_${Date.now()}`
    marks.set(id, { name, startedAt: performance.now(), extra })
    return id
  },

  /** Sends and returns the ms since the start. A name ends its latest mark. */
  endPerformance(idOrName: string, extra?: object): number {
    const id = marks.has(idOrName) ? idOrName : [...marks].findLast(([, { name }]) => name === idOrName)?.[0]
    const mark = id && marks.get(id)
    if (!mark) {
      log.warn('Performance node not found', idOrName)
      return 0
    }
    marks.delete(id)
    const duration = Math.round(performance.now() - mark.startedAt)
    analytics.trackPerformance(mark.name, duration, { ...mark.extra, ...extra })
    return duration
  },

  flush: (): void => withClient(eventsClient.flush),

  getDebugEvents: (): AnalyticsDebugEvent[] => debugEvents,
  clearDebugEvents: (): void => void (debugEvents = []),

  probeJsDirectRequest: () => probeReceiver(appId, serverUrl, appProperties()),
}
