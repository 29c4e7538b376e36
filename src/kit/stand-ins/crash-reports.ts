import type { CrashPlugin } from '@contract/shell'
import { stopUntilTouched } from '../one-window'

type Done = (answer: { success: boolean }) => void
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
