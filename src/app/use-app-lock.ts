import { computed, watch } from 'vue'
import { consumePermissionSettingsReturn } from '@/hooks/permission'
import { bus } from '@/kit/bus'
import { hideLoading, hideToast } from '@/kit/dialogs'
import { allowLayers, closeLayers } from '@/kit/layers'
import { allowPages, intercept, navigateTo, pageList, parseAddress } from '@/kit/pages'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { pageUrl, type Route } from '@/utils/navigation'
import { insist } from '@/utils/navigation/insist'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'
import { timeWindow } from '@/utils/time-window'

declare module '@/kit/bus' {
  interface BusEvents {
    /** A page left for a picker of its own: its return asks for no lock. */
    'resume-auth:suppress-once': void
    /** A page wants the lock now, if one is due. */
    'resume-auth:request': void
    /** Somebody has proved that he is the owner. */
    'auth:success': void
    'private-mode-auth:success': void
    'app:enter-foreground': void
    'app:enter-background': number
  }
}

const GRACE = 1500

/** What may be seen without a proof. Nothing on these pages is private but what the person himself has typed. */
const OPEN_TO_ALL: Route[] = [
  'pages/auth/index',
  // Replaces a forgotten startup password, by a code sent to the owner's number.
  'pages/user/settings/reset-password',
  'pages/common/notification',
  // A session begins on these; they lead to the lock by themselves.
  'pages/launch/index',
  'pages/login/phone',
  'pages/login/code',
  'pages/login/one-click',
]
const isOpenToAll = (route: string) => OPEN_TO_ALL.includes(route as Route)
/** Before the first page opens the splash screen covers everything. */
const topRoute = () => pageList().at(-1)?.route ?? 'pages/launch/index'

/**
 * The app lock. Whether the app is locked is one fact, `isLocked`, and all else follows from it:
 *
 * - It becomes true when a run starts with a session, and at each return that `returnsFreely` does not excuse.
 * - Only a proof or the end of the session makes it false.
 * - While it is true, all pages but those open to all are hidden and take no taps, no other page opens, nothing is
 *   laid over the pages, and the authentication page is opened whenever none of the open ones is on top.
 */
export function useAppLock() {
  const user = useUserStore()
  const lock = useAppLockStore()
  const vault = useSafeVaultStore()

  const announcedTrip = timeWindow(GRACE)
  const justUnlocked = timeWindow(GRACE)
  const pickerTrip = timeWindow(GRACE)

  const isLocked = computed(() => lock.isResumeAuthActive)
  const isSwitchedOn = () => user.token !== '' && isBackgroundAuthEnabled()

  /** The first line that holds decides, here and below. */
  const returnsFreely: [trip: string, applies: () => boolean][] = [
    ['announced by a page', announcedTrip.isOpen],
    ['unlocked a moment ago', justUnlocked.isOpen],
    ['to a permission prompt or the settings', consumePermissionSettingsReturn],
    ['to a picker', lock.isPickerTrip],
  ]

  /** Whoever sends the app away closes the vault, too. */
  const keepsVaultOpen: [trip: string, applies: () => boolean][] = [
    ['behind the lock', () => isLocked.value],
    ['to a permission prompt', () => lock.isPermissionPromptActive],
    ['to a picker, told a moment ago', pickerTrip.isOpen],
    ['to a picker', consumePickerTrip],
    ['guarded by the lock on return', isSwitchedOn],
  ]

  function onReturn(): void {
    if (!returnsFreely.some(([, applies]) => applies())) lockUp()
  }

  function lockUp(): void {
    if (isLocked.value || !isSwitchedOn()) return
    lock.setResumeAuthActive(true)
    user.setUnlocked(false)
    closeLayers()
    hideLoading()
    hideToast()
  }

  const unlock = () => lock.setResumeAuthActive(false)

  lockUp()
  bus.on('resume-auth:request', onReturn)
  bus.on('resume-auth:suppress-once', () => announcedTrip.open())
  bus.on('auth:success', () => {
    justUnlocked.open()
    unlock()
  })
  // A session ends a moment before its pages close.
  watch(
    () => user.token === '' && topRoute() === 'pages/launch/index',
    (hasEnded) => hasEnded && unlock(),
  )

  allowPages((route) => !isLocked.value || isOpenToAll(route))
  // A page that is covered by the lock may still act, when an answer comes late.
  allowLayers(() => !isLocked.value)
  for (const operation of ['navigateTo', 'redirectTo', 'reLaunch'])
    intercept<{ url: string }>(operation, {
      invoke: ({ url }) => !isLocked.value || isOpenToAll(parseAddress(url).route),
    })

  const isAuthPageMissing = computed(() => isLocked.value && !isOpenToAll(topRoute()))
  watch(isAuthPageMissing, (isMissing, _, onChange) => {
    const authPage = { url: pageUrl('pages/auth/index', { from: 'resume' }), animationType: 'none' as const }
    if (isMissing) onChange(insist(navigateTo, authPage))
  })

  function consumePickerTrip(): boolean {
    const isOwn = lock.consumeSkipNextHideClearToken()
    if (isOwn) pickerTrip.open()
    return isOwn
  }

  function onLeave(): void {
    bus.emit('app:enter-background', Date.now())
    if (!keepsVaultOpen.some(([, applies]) => applies())) vault.clearSafeBoxToken()
  }

  /** Phones tell of a pause before or after the hide that belongs to it: whichever comes first uses the trip up. */
  function onPause(): void {
    if (!lock.isPermissionPromptActive && !pickerTrip.isOpen()) consumePickerTrip()
  }

  return { isLocked, isAuthPageMissing, onReturn, onLeave, onPause }
}
