import { REPORT_EVENT_TYPE } from '@contract/session'
import { watch } from 'vue'
import { initAppChannel } from '@/config/env'
import { useBugly } from '@/hooks/use-bugly'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { untilIdle } from '@/kit/pause'
import { useEncryptionStore } from '@/store/modules/encryption'
import { useUserStore } from '@/store/modules/user'
import { analytics } from '@/utils/analytics'
import { startPermissionRequestListener } from '@/utils/permission-request-listener'
import { hasPrivacyConsent } from '@/utils/privacy-consent'
import { call } from '@/utils/request'
import { resolveOaid } from '@/utils/request/oaid'
import { getSystemInfoCached, refreshSystemInfoAsync } from '@/utils/system-info'

const log = logger('[App]')

/** Services that may start only after the user has agreed to the privacy terms. Each starts once per run. */
export function usePrivacyServices() {
  const user = useUserStore()
  const encryption = useEncryptionStore()
  const bugly = useBugly()
  let isStarted = false
  let launchPerformance: string | undefined

  function initPrivacyServices(reason: string): void {
    if (!hasPrivacyConsent()) return log.info('privacy services wait for consent:', reason)
    if (isStarted) return
    isStarted = true
    void resolveOaid(getSystemInfoCached()).then(reportAppStart)
    initAppChannel()
    refreshSystemInfoAsync()
    startPermissionRequestListener()
    if (!encryption.isKeyValid) void encryption.fetchServerPublicKey()
    analytics.init()
    analytics.setSuperProperties({ appName: 'varnel', analyticsTransport: 'jsDirect' })
    launchPerformance = analytics.startPerformance('techAppLaunch')
    updateAnalyticsUser()
    void startCrashReports()
  }

  /** The request headers contain the device's identifier. Before sign-in there is no token. */
  async function reportAppStart(): Promise<void> {
    await untilIdle()
    const body = { type: REPORT_EVENT_TYPE.APP_START }
    const [error] = await call('event/report', body, { needToken: user.token !== '', isShowToast: false })
    log.info('cold start reported:', !error)
  }

  function updateAnalyticsUser(): void {
    if (!hasPrivacyConsent()) return
    const { id, username = '', nickname = '', phone = '' } = user.userInfo ?? {}
    if (!id) return analytics.logout()
    analytics.login(id)
    analytics.userSet({ username, nickname, phone })
  }

  async function startCrashReports(): Promise<void> {
    if (!(await bugly.init())) return
    // At a sign-in the tokens arrive before the user's record.
    const setUser = (id?: string) => id && void bugly.setUserId(id)
    watch(() => user.userInfo?.id, setUser, { immediate: true })
  }

  /** Called when the App has mounted. Does nothing if the measurement hasn't started. */
  function endLaunchPerformance(launchTime: number): void {
    if (launchPerformance) analytics.endPerformance(launchPerformance, { launchTime })
  }

  watch(() => user.userInfo, updateAnalyticsUser)
  bus.on('privacy-consent:granted', () => initPrivacyServices('privacy_event'))

  return { initPrivacyServices, endLaunchPerformance }
}
