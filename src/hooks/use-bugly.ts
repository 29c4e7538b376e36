import { ref } from 'vue'
import { EnvConfig } from '@/config/env'
import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'
import { setting } from '@/kit/settings'
import { info } from '@/kit/system'
import { useUserStore } from '@/store/modules/user'
import { hasPrivacyConsent } from '@/utils/privacy-consent'

const log = logger('[Bugly]')

/** Crash reports: started once after consent; the service keeps the first user id of a run. */
export function useBugly() {
  const status = ref<'idle' | 'initializing' | 'ready' | 'error'>('idle')
  const error = ref('')
  let isUserKnown = false

  async function init(): Promise<boolean> {
    status.value = 'initializing'
    const isReady = await start()
    status.value = isReady ? 'ready' : 'error'
    error.value = isReady ? '' : 'Native Bugly sdk init failed'
    return isReady
  }

  function start(): Promise<boolean> | boolean {
    const reporter = hasPrivacyConsent() && plugin('Bugly-Crash')
    if (!reporter) {
      log.warn('not started: no consent or no plugin')
      return false
    }
    const { platform, appVersion = '', appVersionCode = '' } = info()
    const appId = setting(platform === 'ios' ? 'CRASH_APP_ID_IOS' : 'CRASH_APP_ID_ANDROID')
    const userId = useUserStore().userInfo?.id ?? ''
    return new Promise((resolve) =>
      reporter.init(
        appId,
        EnvConfig.isDev,
        EnvConfig.appChannel,
        appVersion,
        String(appVersionCode),
        userId,
        (answer) => {
          isUserKnown = answer.success === true && userId !== ''
          resolve(answer.success === true)
        },
      ),
    )
  }

  async function setUserId(userId: string): Promise<boolean> {
    const reporter = plugin('Bugly-Crash')
    if (isUserKnown || !reporter?.setUserId) return false
    isUserKnown = await new Promise<boolean>((resolve) =>
      reporter.setUserId(userId, ({ success }) => resolve(success === true)),
    )
    return isUserKnown
  }

  async function setAppInfo(app: {
    channel?: string
    versionName?: string
    versionCode?: string
  }): Promise<boolean> {
    const reporter = plugin('Bugly-Crash')
    if (!reporter?.setAppInfo) return false
    const { channel = '', versionName = '', versionCode = '' } = app
    return new Promise((resolve) =>
      reporter.setAppInfo(channel, versionName, versionCode, ({ success }) => resolve(success === true)),
    )
  }

  return { status, error, init, setUserId, setAppInfo }
}
