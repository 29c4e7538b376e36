import { computed, ref, watch } from 'vue'
import { bus } from '@/kit/bus'
import { hideToast } from '@/kit/dialogs'
import { allowLayers, closeLayers } from '@/kit/layers'
import { allowPages, intercept, navigateTo, pageList, parseAddress } from '@/kit/pages'
import { permissions } from '@/kit/permissions'
import { type Trip, useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { pageUrl, type Route } from '@/utils/navigation'
import { retryUntilAccepted } from '@/utils/navigation/retry-until-accepted'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'

declare module '@/kit/bus' {
  interface BusEvents {
    /** Locks the app now, like a return would. */
    'resume-auth:request': void
    /** The user has unlocked the app. */
    'auth:success': void
    'private-mode-auth:success': void
    'app:enter-foreground': void
    'app:enter-background': number
    /** The user has left an app that asks for no proof at the return. What needs a proof of its own must close. */
    'app:left-open': void
  }
}

/** For the answer to a permission dialog, in ms. */
export const PROMPT_TIME = 120_000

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
 * - It becomes true when the app starts with a session, and at each return that doesn't end a trip (`useAppLockStore`).
 * - Only unlocking or the end of the session makes it false.
 * - While it is true, all pages except `PUBLIC_PAGES` are hidden and take no taps, no other page, dialog or viewer
 *   opens, and the authentication page opens whenever no public page is on top.
 */
export function useAppLock() {
  const user = useUserStore()
  const lock = useAppLockStore()
  const vault = useSafeVaultStore()

  const isLocked = computed(() => lock.isResumeAuthActive)
  /** The app is hidden and the lock is on: nothing is drawn, because phones keep a picture of it. */
  const isAway = ref(false)
  const isEnabled = () => user.token !== '' && isBackgroundAuthEnabled()

  function lockApp(): void {
    if (isLocked.value || !isEnabled()) return
    lock.setResumeAuthActive(true)
    closeLayers()
    hideToast()
  }

  /** Somebody else may have the phone now. */
  function protect(): void {
    if (isEnabled()) lockApp()
    else closePrivateThings()
  }

  function closePrivateThings(): void {
    vault.clearSafeBoxToken()
    bus.emit('app:left-open')
  }

  function onLeave(): void {
    bus.emit('app:enter-background', Date.now())
    const { isOnTrip, isExcused } = lock.leave()
    isAway.value = !isOnTrip && !isLocked.value && isEnabled()
    if (!isExcused && !isEnabled()) closePrivateThings()
  }

  function onReturn(): void {
    // The lock is drawn in the same frame.
    isAway.value = false
    if (!lock.comeBack()) protect()
  }

  lockApp()
  bus.on('resume-auth:request', protect)
  bus.on('auth:success', lock.unlock)
  /** Two dialogs can be open at once. */
  const prompts: (Trip | undefined)[] = []
  permissions.onRequest({
    confirmed: () => prompts.push(lock.beginTrip(PROMPT_TIME)),
    completed: () => lock.endTrip(prompts.shift()),
  })
  // A session ends a moment before its pages close.
  watch(
    () => user.token === '' && topRoute() === 'pages/launch/index',
    (hasEnded) => hasEnded && lock.setResumeAuthActive(false),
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

  return { isLocked, isAway, onReturn, onLeave }
}
