import { ref } from 'vue'
import { consumePermissionSettingsReturn } from '@/hooks/permission'
import { bus } from '@/kit/bus'
import { closeLayers } from '@/kit/layers'
import { intercept, type ListedPage, pageList, parseAddress } from '@/kit/pages'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo, guardedRedirectTo, pageUrl } from '@/utils/navigation'
import { insist } from '@/utils/navigation/insist'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'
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
const LAUNCH_PAGE = 'pages/launch/index'
/** What opens without a proof: the lock, the way to a new password, and the start of another session. */
const OPEN_TO_ALL = [AUTH_PAGE, 'pages/user/settings/reset-password', LAUNCH_PAGE]

const GRACE = 1500
/** For a prompt of the private mode that may still be answered. */
const PATIENCE = 10_000

/** The private mode has a form of its own, which guards nothing but itself. */
const isLockPage = ({ route, query }: ListedPage) => route === AUTH_PAGE && query.from !== 'private_mode'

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
  const privatePrompt = timeWindow(PATIENCE)

  /**
   * "owed": a notification card is to be read first; "due": the authentication page is on its way; "up": it has been
   * opened or woken for this return.
   */
  const state = ref<'none' | 'owed' | 'due' | 'up'>('none')
  let stopTrying = () => {}

  const returnsFreely: [trip: string, applies: () => boolean][] = [
    ['announced by a page', announcedTrip.isOpen],
    ['unlocked a moment ago', justUnlocked.isOpen],
    ['to a permission prompt or the settings', consumePermissionSettingsReturn],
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

  /** Also while the page that replaces a forgotten password lies over the lock. */
  function isLocked(): boolean {
    return (
      state.value === 'owed' || state.value === 'due' || (!user.isUnlocked && pageList().some(isLockPage))
    )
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

  /** Asks for a proof; where the app is locked already, a lock that has not been asked yet wakes up. */
  function demand(): void {
    if (!isLockOn() || announcedTrip.isOpen() || justUnlocked.isOpen() || lock.isPickerTrip()) return
    const top = pageList().at(-1)
    if (isLocked()) {
      if (state.value === 'none' && top && isLockPage(top)) wake()
    } else if (top?.route !== LAUNCH_PAGE) {
      // The launch page leads to the lock by itself.
      closeLayers()
      if (top?.route === CARD_PAGE) raise('owed')
      else lockUp()
    }
  }

  function lockUp(): void {
    raise('due')
    privatePrompt.open()
    stopTrying()
    stopTrying = insist(openAuthPage, () => state.value === 'due')
  }

  function openAuthPage(): boolean {
    const top = pageList().at(-1)
    if (top?.route === CARD_PAGE) return false
    // A form of the private mode closes by itself when the app goes away, or with the answer to its prompt.
    if (top?.route === AUTH_PAGE && !isLockPage(top) && privatePrompt.isOpen()) return false
    // An authentication page still on top has served: it was unlocked, or nobody answers it.
    const open = top?.route === AUTH_PAGE ? guardedRedirectTo : guardedNavigateTo
    return open({
      url: pageUrl(AUTH_PAGE, { from: 'resume' }),
      animationType: 'none',
      scope: 'app',
      success: () => state.value === 'due' && wake(),
      fail: () => state.value === 'due' && lockUp(),
    })
  }

  function wake(): void {
    raise('up')
    bus.emit('resume-auth:activate')
  }

  function raise(next: 'owed' | 'due' | 'up'): void {
    user.setUnlocked(false)
    state.value = next
    lock.setResumeAuthActive(true)
  }

  function end(): void {
    state.value = 'none'
    lock.setResumeAuthActive(false)
  }

  bus.on('resume-auth:suppress-once', () => announcedTrip.open())
  bus.on('resume-auth:request', demand)
  bus.on('resume-auth:start', () => lock.setResumeAuthActive(true))
  bus.on('resume-auth:end', () => {
    // An earlier authentication page may leave while the next one is on its way.
    if (state.value === 'up') end()
  })
  bus.on('auth:success', () => {
    justUnlocked.open()
    end()
  })
  bus.on('user:session-ended', end)
  bus.on('notification-closed', () => {
    if (state.value === 'owed') lockUp()
  })

  // A page that was covered by the lock may open another one when a late answer comes.
  for (const operation of ['navigateTo', 'redirectTo', 'reLaunch'])
    intercept<{ url: string }>(operation, {
      invoke: ({ url }) => !isLocked() || OPEN_TO_ALL.includes(parseAddress(url).route),
    })
  intercept<{ delta?: number }>('navigateBack', { invoke: ({ delta = 1 }) => !isLocked() || delta === 1 })

  return { state, isLocked, onReturn, onLeave, onPause }
}
