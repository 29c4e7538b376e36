import { globalData, onAppHide } from '@/kit/app'
import { eventsClient } from '@/kit/events-client'
import { logger } from '@/kit/log'
import { setting } from '@/kit/settings'
import { storage } from '@/kit/storage'
import { hasPrivacyConsent } from '../privacy-consent'
import { getSystemInfoCached } from '../system-info'
import { normalizeEventName } from './event-name'
import { probeReceiver } from './probe'

export type AnalyticsEventType = 'custom' | 'performance' | 'page_view' | 'user_action'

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

const DEBUG_MODE = 'analytics_debug_mode'
const BATCH_SEND_LOG = 'analytics_batch_send_log_enabled'
const DEBUG_EVENTS = '__analyticsDebugEvents'
const DEBUG_EVENTS_KEPT = 200
const log = logger('[Analytics]')

const appId = setting('ANALYTICS_APP_ID', 'mivra')
const serverUrl = setting('ANALYTICS_URL', 'https://events.mivra.invalid')

let isStarted = false
let userId = ''
let superProperties: Record<string, unknown> = {}
/** `startedAt` by `performance.now()`. */
const marks = new Map<string, { name: string; startedAt: number; extra?: object }>()

/** Absent values are not sent; null, zero and the empty text are. */
const given = (properties: object = {}): Record<string, unknown> =>
  Object.fromEntries(Object.entries(properties).filter(([, value]) => value !== undefined))

function appFacts() {
  const { appVersion, appVersionCode, platform } = getSystemInfoCached()
  return {
    app_version: appVersion || '0.0.0',
    version_code: String(appVersionCode || '0'),
    platform: platform || 'unknown',
  }
}

/** Only while the person agrees to the privacy terms; and nobody's work stops because an event could not be told. */
function tellClient(tell: () => void): void {
  if (!hasPrivacyConsent()) return
  try {
    analytics.init()
    tell()
  } catch (error) {
    log.error('the events client fails:', error)
  }
}

/** The only road by which the app tells what happens in it. Nothing here ever throws. */
export const analytics = {
  init(): void {
    if (isStarted) return
    isStarted = true
    eventsClient.init({ appId, serverUrl, isDebug: analytics.isDebugModeEnabled() })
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

  isDebugModeEnabled: (): boolean => storage.get(DEBUG_MODE) === 'debug',
  /** Holds from the next start of the app. */
  setDebugModeEnabled: (isEnabled: boolean): void => storage.set(DEBUG_MODE, isEnabled ? 'debug' : 'normal'),
  isBatchSendLogEnabled: (): boolean => String(storage.get(BATCH_SEND_LOG)) === 'true',
  setBatchSendLogEnabled: (isEnabled: boolean): void => storage.set(BATCH_SEND_LOG, isEnabled),

  /** Whose events the next ones are. */
  login(id: string): void {
    if (id === userId) return
    userId = id
    tellClient(() => eventsClient.login(id))
  },

  logout(): void {
    if (!userId) return
    userId = ''
    eventsClient.logout()
  },

  /** Travel with every event; version and platform are always the app's own. */
  setSuperProperties(properties: object): void {
    superProperties = { ...superProperties, ...given(properties), ...appFacts() }
    tellClient(() => eventsClient.setSuperProperties(superProperties))
  },

  /** Facts about the person. */
  userSet(properties: object): void {
    const facts = given(properties)
    if (!Object.keys(facts).length) return log.info('Skip analytics.userSet because properties are empty')
    tellClient(() => eventsClient.userSet(facts))
    log.info('user facts set:', Object.keys(facts))
  },

  track(name: string, properties: object = {}, type: AnalyticsEventType = 'custom'): void {
    const eventName = normalizeEventName(name)
    const sent = given({ event_type: type, ...properties })
    const event: AnalyticsDebugEvent = {
      event_name: eventName,
      event_type: type,
      timestamp: Date.now(),
      user_id: userId || undefined,
      ...appFacts(),
      extra: { original_event_name: name, ...sent },
    }
    globalData[DEBUG_EVENTS] = [event, ...analytics.getDebugEvents()].slice(0, DEBUG_EVENTS_KEPT)
    tellClient(() => eventsClient.track(eventName, sent))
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

  /** Answers the id by which the mark ends. */
  startPerformance(name: string, extra?: object): string {
    const id = `${name}_${Date.now()}`
    marks.set(id, { name, startedAt: performance.now(), extra })
    return id
  },

  /** Sends and answers the ms since the start; a bare name ends its latest mark. */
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

  flush: (): void => tellClient(eventsClient.flush),

  /** The latest events of this run, newest first. */
  getDebugEvents: (): AnalyticsDebugEvent[] => [
    ...((globalData[DEBUG_EVENTS] as AnalyticsDebugEvent[] | undefined) ?? []),
  ],
  clearDebugEvents: (): void => void (globalData[DEBUG_EVENTS] = []),

  probeJsDirectRequest: () => probeReceiver(appId, serverUrl, appFacts()),
}
