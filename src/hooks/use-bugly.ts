import { EnvConfig } from '@/config/env'
import { askPlugin } from '@/kit/ask-plugin'
import { logger } from '@/kit/log'
import { setting } from '@/kit/settings'
import { info, platform } from '@/kit/system'
import { useUserStore } from '@/store/modules/user'
import { hasPrivacyConsent } from '@/utils/privacy-consent'

const log = logger('[Bugly]')

/** Crash reports. They start after consent; the service keeps the first user id of a run. */
export function useBugly() {
  let isUserKnown = false

  async function init(): Promise<boolean> {
    if (!hasPrivacyConsent()) {
      log.warn('not started before privacy consent')
      return false
    }
    const { appVersion = '', appVersionCode = '' } = info()
    const appId = setting(platform() === 'ios' ? 'CRASH_APP_ID_IOS' : 'CRASH_APP_ID_ANDROID')
    const userId = useUserStore().userInfo?.id ?? ''
    const { isDev, appChannel } = EnvConfig
    const versionCode = String(appVersionCode)
    const answer = await askPlugin('Bugly-Crash', 'init', [
      appId,
      isDev,
      appChannel,
      appVersion,
      versionCode,
      userId,
    ])
    const isReady = answer?.success === true
    isUserKnown = isReady && userId !== ''
    return isReady
  }

  async function setUserId(userId: string): Promise<boolean> {
    if (isUserKnown) return false
    isUserKnown = (await askPlugin('Bugly-Crash', 'setUserId', [userId]))?.success === true
    return isUserKnown
  }

  async function setAppInfo(app: {
    channel?: string
    versionName?: string
    versionCode?: string
  }): Promise<boolean> {
    const { channel = '', versionName = '', versionCode = '' } = app
    const answer = await askPlugin('Bugly-Crash', 'setAppInfo', [channel, versionName, versionCode])
    return answer?.success === true
  }

  return { init, setUserId, setAppInfo }
}
