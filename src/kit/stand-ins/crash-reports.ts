type Done = (answer: { success: boolean }) => void

export interface CrashPlugin {
  init(
    appId: string,
    isDebug: boolean,
    channel: string,
    versionName: string,
    versionCode: string,
    userId: string,
    answer: Done,
  ): void
  setUserId(userId: string, answer: Done): void
  setAppInfo(channel: string, versionName: string, versionCode: string, answer: Done): void
  log(level: 'i' | 'w' | 'e', tag: string, text: string): void
  reportCaughtException(message: string, stack: string, extra: string, answer: Done): void
  putUserData(key: string, value: string, answer: Done): void
}

declare module '../plugins' {
  interface Plugins {
    'Bugly-Crash': CrashPlugin
  }
}

const succeed = (...args: [...unknown[], Done]) => (args.at(-1) as Done)({ success: true })

/** Sends nothing. Tests read the recorded calls. */
export const crashReports = (): CrashPlugin => ({
  init: succeed,
  setUserId: succeed,
  setAppInfo: succeed,
  log: () => {},
  reportCaughtException: succeed,
  putUserData: succeed,
})
