import { defineStore } from 'pinia'
import { ref } from 'vue'
import { timeWindow } from '@/utils/time-window'

const PICKING = 60_000
const LONG_PICKING = 600_000
const SKIPPED_HIDE = 120_000
const SHORTEST_SKIP = 1000
const CLEAR_DELAY = 30_000

/** The moments in which the app goes to the background by its own doing, so that neither lock nor vault reacts. */
export const useAppLockStore = defineStore('app-lock', () => {
  const isPicking = ref(false)
  const isPermissionPromptActive = ref(false)
  /** Whether the app is locked. Written by `useAppLock` alone. */
  const isResumeAuthActive = ref(false)
  const skippedHide = timeWindow(SKIPPED_HIDE)
  const picking = timeWindow(PICKING)
  let pickingTimer: ReturnType<typeof setTimeout> | undefined

  /** Ends by itself after `resetAfter`; with 0 it does not. */
  function setPicking(value: boolean, resetAfter = PICKING): void {
    clearTimeout(pickingTimer)
    isPicking.value = value
    picking.open(resetAfter > 0 ? resetAfter : Infinity)
    if (value && resetAfter > 0) pickingTimer = setTimeout(() => (isPicking.value = false), resetAfter)
  }

  /** Not by the timer above: it sleeps while the phone holds the app in the background. */
  const isPickerTrip = () => isPicking.value && picking.isOpen()

  /** A system chooser opens: a guard that runs longer than its own time stays as it is. */
  function notePickerOpening(): void {
    if (!isPicking.value || picking.timeLeft() < PICKING) setPicking(true)
  }

  function markSkipNextHideClearToken(duration = SKIPPED_HIDE): void {
    skippedHide.open(Math.max(SHORTEST_SKIP, Number(duration) || SKIPPED_HIDE))
  }

  function consumeSkipNextHideClearToken(): boolean {
    const isAhead = skippedHide.isOpen()
    skippedHide.close()
    return isAhead
  }

  return {
    isPicking,
    isPermissionPromptActive,
    isResumeAuthActive,
    setPicking,
    isPickerTrip,
    notePickerOpening,
    setPermissionPromptActive: (value: boolean) => void (isPermissionPromptActive.value = value),
    setResumeAuthActive: (value: boolean) => void (isResumeAuthActive.value = value),
    markSkipNextHideClearToken,
    clearSkipNextHideClearToken: skippedHide.close,
    consumeSkipNextHideClearToken,
  }
})

let pendingClear: ReturnType<typeof setTimeout> | undefined

function beginGuard(pickingTime?: number): void {
  clearTimeout(pendingClear)
  const lock = useAppLockStore()
  lock.setPicking(true, pickingTime)
  lock.markSkipNextHideClearToken()
}

/** Wraps a picker; its protection outlasts it a little, for the way back. */
export async function withPickerGuard<T>(action: () => T | Promise<T>, clearDelay = CLEAR_DELAY): Promise<T> {
  beginGuard()
  try {
    return await action()
  } finally {
    clearTimeout(pendingClear)
    pendingClear = setTimeout(endPickerGuard, clearDelay)
  }
}

/** For a picker whose result takes long to handle: the caller ends the guard himself. */
export async function beginLongPickerGuard<T>(
  action: () => T | Promise<T>,
  pickingTime = LONG_PICKING,
): Promise<T> {
  beginGuard(pickingTime)
  return action()
}

/** Answers whether a resume check is still owed; it never is. */
export function endPickerGuard(): false {
  clearTimeout(pendingClear)
  const lock = useAppLockStore()
  lock.setPicking(false)
  lock.clearSkipNextHideClearToken()
  return false
}
