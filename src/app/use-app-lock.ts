import { ref } from 'vue'
import { bus } from '@/kit/bus'
import { pageList } from '@/kit/pages'
import { consumePermissionSettingsReturn } from '@/hooks/permission'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { insist } from '@/utils/insist'
import { guardedNavigateTo } from '@/utils/navigation'
import { isBackgroundAuthEnabled } from '@/utils/startup-password'
import { timeWindow } from '@/utils/time-window'

declare module '@/kit/bus' {
  interface BusEvents {
    /** A page left for a picker of its own: its return asks for no lock. */
    'resume-auth:suppress-once': void
    /** A page wants the lock now, if one is due. */
    'resume-auth:request': void
    /** The authentication page on top is to start its prompt. */
    'resume-auth:activate': void
    'resume-auth:start': void
    'resume-auth:end': void
    'auth:success': void
    'private-mode-auth:success': void
    'app:enter-foreground': void
    'app:enter-background': number
  }
}

const AUTH_PAGE = 'pages/auth/index'
const CARD_PAGE = 'pages/common/notification'
const GRACE = 1500

/**
 * Whoever brings the app back must prove who he is, and whoever sends it away closes the vault, unless the trip
 * was the app's own. The two tables below are the whole rule; their first line that holds decides.
 */
export function useAppLock() {
  const user = useUserStore()
  const lock = useAppLockStore()
  const vault = useSafeVaultStore()

  const announcedTrip = timeWindow(GRACE)
  const justUnlocked = timeWindow(GRACE)
  const pickerTrip = timeWindow(GRACE)

  /** "due": the authentication page is on its way; "up": it has been opened or activated for this return. */
  const state = ref<'none' | 'due' | 'up'>('none')
  let isOwedAfterCard = false
  let stopTrying = () => {}

  const returnsFreely: [trip: string, applies: () => boolean][] = [
    ['announced by a page', announcedTrip.isOpen],
    ['unlocked a moment ago', justUnlocked.isOpen],
    ['to a permission prompt or the settings', consumePromptTrip],
    ['to a picker', lock.isPickerTrip],
  ]

  const keepsVaultOpen: [trip: string, applies: () => boolean][] = [
    ['behind the lock', () => state.value !== 'none'],
    ['to a permission prompt', () => lock.isPermissionPromptActive],
    ['to a picker, told a moment ago', pickerTrip.isOpen],
    ['to a picker', consumePickerTrip],
    ['guarded by the lock on return', isLockOn],
  ]

  function isLockOn(): boolean {
    return user.token !== '' && isBackgroundAuthEnabled()
  }

  /** Such a trip has a longest time; somebody else may bring the app back after it. */
  function consumePromptTrip(): boolean {
    const isInTime = Date.now() < lock.skipNextHideDeadline
    const isOwn = consumePermissionSettingsReturn()
    if (isOwn && !isInTime) announcedTrip.close()
    return isOwn && isInTime
  }

  function consumePickerTrip(): boolean {
    const isOwn = lock.consumeSkipNextHideClearToken()
    if (isOwn) pickerTrip.open()
    return isOwn
  }

  function onReturn(): void {
    if (!returnsFreely.some(([, applies]) => applies())) demand()
  }

  function onLeave(): void {
    bus.emit('app:enter-background', Date.now())
    if (!keepsVaultOpen.some(([, applies]) => applies())) vault.clearSafeBoxToken()
  }

  /** Phones tell of a pause before or after the hide that belongs to it: whichever comes first uses the trip up. */
  function onPause(): void {
    if (!lock.isPermissionPromptActive && !pickerTrip.isOpen()) consumePickerTrip()
  }

  /** Opens the authentication page, or wakes it where it is on top already. */
  function demand(): void {
    if (!isLockOn() || announcedTrip.isOpen() || justUnlocked.isOpen() || lock.isPickerTrip()) return
    const top = pageList().at(-1)
    if (top?.route === CARD_PAGE) {
      isOwedAfterCard = true
      return
    }
    if (top?.route === AUTH_PAGE && top.query.from !== 'private_mode') {
      if (user.isUnlocked || state.value !== 'none') return
      raise('up')
      bus.emit('resume-auth:activate')
      return
    }
    user.setUnlocked(false)
    raise('due')
    stopTrying()
    stopTrying = insist(openAuthPage, () => state.value === 'due')
  }

  function openAuthPage(): boolean {
    // The form of the private mode closes by itself when the app goes away; the lock belongs over the page below it.
    if (pageList().at(-1)?.route === AUTH_PAGE) return false
    return guardedNavigateTo({
      url: `/${AUTH_PAGE}?from=resume`,
      animationType: 'none',
      scope: 'app',
      success: () => {
        raise('up')
        bus.emit('resume-auth:activate')
      },
      fail: end,
    })
  }

  function raise(next: 'due' | 'up'): void {
    state.value = next
    lock.setResumeAuthActive(true)
  }

  function end(): void {
    state.value = 'none'
    lock.setResumeAuthActive(false)
  }

  bus.on('resume-auth:suppress-once', announcedTrip.open)
  bus.on('resume-auth:request', demand)
  bus.on('resume-auth:start', () => lock.setResumeAuthActive(true))
  bus.on('resume-auth:end', end)
  bus.on('auth:success', () => {
    justUnlocked.open()
    end()
  })

  /** A return with a notification card on top asks for its lock when the card has gone. */
  function settleAfterCard(): void {
    if (!isOwedAfterCard) return
    isOwedAfterCard = false
    demand()
  }

  return { state, onReturn, onLeave, onPause, settleAfterCard }
}
