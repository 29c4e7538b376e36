import { computed, watch } from 'vue'
import { consumePermissionSettingsReturn } from '@/hooks/permission'
import { bus } from '@/kit/bus'
import { hideToast } from '@/kit/dialogs'
import { allowLayers, closeLayers } from '@/kit/layers'
import { allowPages, intercept, navigateTo, pageList, parseAddress } from '@/kit/pages'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { pageUrl, type Route } from '@/utils/navigation'
import { retryUntilAccepted } from '@/utils/navigation/retry-until-accepted'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'
import { timeWindow } from '@/utils/time-window'

declare module '@/kit/bus' {
  interface BusEvents {
    /** The next return isn't locked: the page itself opened a picker. */
    'resume-auth:suppress-once': void
    /** Locks the app now, like a return would. */
    'resume-auth:request': void
    /** The user has unlocked the app. */
    'auth:success': void
    'private-mode-auth:success': void
    'app:enter-foreground': void
    'app:enter-background': number
  }
}

const GRACE_TIME = 1500

/** Pages that can be seen without unlocking. They show nothing private except what the user has typed. */
const PUBLIC_PAGES: Route[] = [
  'pages/auth/index',
  // Replaces a forgotten startup password, with an SMS code.
  'pages/user/settings/reset-password',
  'pages/common/notification',
  // For signing in; they open the lock themselves.
  'pages/launch/index',
  'pages/login/phone',
  'pages/login/code',
  'pages/login/one-click',
]
const isPublicPage = (route: string) => PUBLIC_PAGES.includes(route as Route)
/** Before the first page opens the splash screen covers everything. */
const topRoute = () => pageList().at(-1)?.route ?? 'pages/launch/index'

/**
 * The app lock. `isLocked` says whether the app is locked, and everything else depends on it:
 *
 * - It becomes true when the app starts with a session, and at each return that is not in `unlockedReturns`.
 * - Only unlocking or the end of the session makes it false.
 * - While it is true, all pages except `PUBLIC_PAGES` are hidden and take no taps, no other page, dialog or viewer
 *   opens, and the authentication page opens whenever no public page is on top.
 */
export function useAppLock() {
  const user = useUserStore()
  const lock = useAppLockStore()
  const vault = useSafeVaultStore()

  const announcedReturn = timeWindow(GRACE_TIME)
  const justUnlocked = timeWindow(GRACE_TIME)
  const pickerReturn = timeWindow(GRACE_TIME)

  const isLocked = computed(() => lock.isResumeAuthActive)
  const isEnabled = () => user.token !== '' && isBackgroundAuthEnabled()

  /** Each is valid for one return. */
  const unlockedReturns: [reason: string, consume: () => boolean][] = [
    ['announced by a page', announcedReturn.consume],
    ['unlocked a moment ago', justUnlocked.consume],
    // Android may ask for a permission before the picker opens.
    ['to a picker', () => !lock.isPermissionPromptActive && lock.consumePickerTrip()],
    ['to a permission prompt or the settings', consumePermissionSettingsReturn],
  ]

  /** When the user leaves the app the vault closes, unless one of these applies. The first one decides. */
  const keepsVaultOpen: [reason: string, applies: () => boolean][] = [
    ['the app is locked', () => isLocked.value],
    ['to a permission prompt', () => lock.isPermissionPromptActive],
    ['to a picker, a moment ago', pickerReturn.isOpen],
    ['to a picker', consumePickerReturn],
    ['the return will be locked', isEnabled],
  ]

  /** Uses up all entries: one that is left would let in whoever returns next. */
  function onReturn(): void {
    const reasons = unlockedReturns.filter(([, consume]) => consume())
    if (!reasons.length) lockApp()
  }

  function lockApp(): void {
    if (isLocked.value || !isEnabled()) return
    lock.setResumeAuthActive(true)
    closeLayers()
    hideToast()
  }

  const unlock = () => lock.setResumeAuthActive(false)

  lockApp()
  bus.on('resume-auth:request', onReturn)
  bus.on('resume-auth:suppress-once', () => announcedReturn.open())
  bus.on('auth:success', () => {
    justUnlocked.open()
    unlock()
  })
  // A session ends a moment before its pages close.
  watch(
    () => user.token === '' && topRoute() === 'pages/launch/index',
    (hasEnded) => hasEnded && unlock(),
  )

  allowPages((route) => !isLocked.value || isPublicPage(route))
  // A page behind the lock may still open something when a late answer arrives.
  allowLayers(() => !isLocked.value)
  for (const operation of ['navigateTo', 'redirectTo', 'reLaunch'])
    intercept<{ url: string }>(operation, {
      invoke: ({ url }) => !isLocked.value || isPublicPage(parseAddress(url).route),
    })

  const isAuthPageMissing = computed(() => isLocked.value && !isPublicPage(topRoute()))
  watch(isAuthPageMissing, (isMissing, _, onChange) => {
    const authPage = { url: pageUrl('pages/auth/index', { from: 'resume' }), animationType: 'none' as const }
    if (isMissing) onChange(retryUntilAccepted(navigateTo, authPage))
  })

  function consumePickerReturn(): boolean {
    const wasPicker = lock.consumeSkipNextHideClearToken()
    if (wasPicker) pickerReturn.open()
    return wasPicker
  }

  function onLeave(): void {
    bus.emit('app:enter-background', Date.now())
    if (!keepsVaultOpen.some(([, applies]) => applies())) vault.clearSafeBoxToken()
  }

  /** Phones report a pause before or after the matching hide. The first of them ends the picker's exception. */
  function onPause(): void {
    if (!lock.isPermissionPromptActive && !pickerReturn.isOpen()) consumePickerReturn()
  }

  return { isLocked, onReturn, onLeave, onPause }
}
