import { stopUntilTouched } from '../one-window'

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
  /** Ends the app like a native crash. */
  testJavaCrash(): void
  /** Blocks the app. */
  testAnr(): void
}

declare module '../plugins' {
  interface Plugins {
    'Bugly-Crash': CrashPlugin
  }
}

const succeed = (...args: [...unknown[], Done]) => (args.at(-1) as Done)({ success: true })

const BLOCKED_TIME = 30_000

/** Sends nothing. Tests read the recorded calls. */
export const crashReports = (): CrashPlugin => ({
  init: succeed,
  setUserId: succeed,
  setAppInfo: succeed,
  log: () => {},
  reportCaughtException: succeed,
  putUserData: succeed,
  testJavaCrash: () => stopUntilTouched('Mivra 已停止运行，轻触重新打开'),
  testAnr: () => {
    const end = performance.now() + BLOCKED_TIME
    while (performance.now() < end);
  },
})
