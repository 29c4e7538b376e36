import { defineStore } from 'pinia'
import { ref } from 'vue'
import { timeWindow } from '@/utils/time-window'

const PICKING_TIME = 60_000
const LONG_PICKING_TIME = 600_000
const SKIP_TIME = 120_000
const MIN_SKIP_TIME = 1000
const CLEAR_DELAY = 30_000

/** Marks when the app itself opened a picker or prompt: the return isn't locked then, and the vault stays open. */
export const useAppLockStore = defineStore('app-lock', () => {
  const isPicking = ref(false)
  const isPermissionPromptActive = ref(false)
  /** Whether the app is locked. Only `useAppLock` changes it. */
  const isResumeAuthActive = ref(false)
  const skipWindow = timeWindow(SKIP_TIME)
  const pickingWindow = timeWindow(PICKING_TIME)
  let pickingTimer: ReturnType<typeof setTimeout> | undefined

  /** Ends after `resetAfter` ms; never if that is 0. */
  function setPicking(value: boolean, resetAfter = PICKING_TIME): void {
    clearTimeout(pickingTimer)
    isPicking.value = value
    pickingWindow.open(resetAfter > 0 ? resetAfter : Infinity)
    if (value && resetAfter > 0) pickingTimer = setTimeout(() => (isPicking.value = false), resetAfter)
  }

  /**
   * True for the first return from a picker. Doesn't rely on the timer above, which stops while the app is in the
   * background. `isPicking` stays: pages read it after the return.
   */
  const consumePickerTrip = () => isPicking.value && pickingWindow.consume()

  /** Called before a system picker opens. Doesn't shorten a longer guard. */
  function notePickerOpening(): void {
    if (!isPicking.value || pickingWindow.timeLeft() < PICKING_TIME) setPicking(true)
  }

  function markSkipNextHideClearToken(duration = SKIP_TIME): void {
    skipWindow.open(Math.max(MIN_SKIP_TIME, Number(duration) || SKIP_TIME))
  }

  return {
    isPicking,
    isPermissionPromptActive,
    isResumeAuthActive,
    setPicking,
    consumePickerTrip,
    notePickerOpening,
    setPermissionPromptActive: (value: boolean) => void (isPermissionPromptActive.value = value),
    setResumeAuthActive: (value: boolean) => void (isResumeAuthActive.value = value),
    markSkipNextHideClearToken,
    clearSkipNextHideClearToken: skipWindow.close,
    consumeSkipNextHideClearToken: skipWindow.consume,
  }
})

let pendingClear: ReturnType<typeof setTimeout> | undefined

function beginGuard(pickingTime?: number): void {
  clearTimeout(pendingClear)
  const lock = useAppLockStore()
  lock.setPicking(true, pickingTime)
  lock.markSkipNextHideClearToken()
}

/** Runs a picker. The guard stays on for a while after it, for the return. */
export async function withPickerGuard<T>(action: () => T | Promise<T>, clearDelay = CLEAR_DELAY): Promise<T> {
  beginGuard()
  try {
    return await action()
  } finally {
    clearTimeout(pendingClear)
    pendingClear = setTimeout(endPickerGuard, clearDelay)
  }
}

/** For a picker whose result takes long to handle: the caller must call `endPickerGuard`. */
export async function beginLongPickerGuard<T>(
  action: () => T | Promise<T>,
  pickingTime = LONG_PICKING_TIME,
): Promise<T> {
  beginGuard(pickingTime)
  return action()
}

/** Returns whether the return must still be locked, which is never the case. */
export function endPickerGuard(): false {
  clearTimeout(pendingClear)
  const lock = useAppLockStore()
  lock.setPicking(false)
  lock.clearSkipNextHideClearToken()
  return false
}
