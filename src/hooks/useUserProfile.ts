import type { Gender } from '@contract/profile'
import { computed, ref, shallowRef, watch } from 'vue'
import { bus } from '@/kit/bus'
import { ignoreSecondTap } from '@/kit/double-tap'
import { retries } from '@/kit/views/retry'
import { useUserStore } from '@/store/modules/user'
import { fetchUserProfile, toUserInfo, type UserProfile } from '@/utils/profile'

declare module '@/kit/bus' {
  interface BusEvents {
    /** The user has changed who inherits, or what. */
    'inherit-status-changed': void
    'profile-realname-updated': { realName: string; isRealnameAuth: boolean; gender: Gender }
    /** The user has edited his profile, and the service has agreed. */
    'own-profile-changed': UserProfile
  }
}

/** The signed-in user's own profile. A failed load keeps what is known. */
export function useUserProfile() {
  const user = useUserStore()
  const answer = shallowRef<UserProfile>()
  /** Whether the last load has failed. */
  const hasFailed = ref(false)
  const isRetrying = ref(false)
  let isCurrent = false
  let loading: Promise<void> | undefined
  let latestLoad = 0

  /** Undefined until a load has succeeded; name, badges and hometown are in the session before that. */
  const profile = computed(() =>
    answer.value && answer.value.user.id === user.userInfo?.id ? answer.value : undefined,
  )

  async function load(): Promise<void> {
    const session = user.getSession()
    const order = ++latestLoad
    const version = user.getInfoVersion()
    const [, loaded] = await fetchUserProfile({}, { isShowToast: false })
    // Another user may have signed in meanwhile, or the profile has changed.
    if (user.getSession() !== session || order !== latestLoad) return
    // The user has changed something meanwhile, perhaps on another page.
    if (loaded && user.getInfoVersion() !== version) return load()
    isCurrent = loaded !== undefined
    hasFailed.value = !isCurrent
    if (!loaded) return
    answer.value = loaded
    user.setUserInfo(toUserInfo(loaded))
  }

  /** Calls made while a load is running share it. */
  function refreshProfileInfo(): Promise<void> {
    return loading ?? loadAgain()
  }

  /** For a tap after a failure: the page shows at once that it loads. */
  async function retry(): Promise<void> {
    // What loads brings other buttons there.
    ignoreSecondTap()
    isRetrying.value = true
    await refreshProfileInfo()
    isRetrying.value = false
  }

  /** After a change: the answer to an older load is dropped. */
  function loadAgain(): Promise<void> {
    const started = load().finally(() => {
      if (loading === started) loading = undefined
    })
    return (loading = started)
  }

  async function ensureProfileLoaded(): Promise<void> {
    if (!isCurrent || !profile.value) await refreshProfileInfo()
  }

  function clearNewFans(): void {
    if (answer.value) answer.value = { ...answer.value, new_fans_count: 0 }
  }

  /** Shows what the service has just accepted, whether the profile can be loaded again or not. */
  function change(apply: (profile: UserProfile) => UserProfile): void {
    if (!answer.value) return
    answer.value = apply(answer.value)
    user.setUserInfo(toUserInfo(answer.value))
    bus.emit('own-profile-changed', answer.value)
  }

  bus.on('userFollowChanged', ({ isFollowed }) => {
    if (!answer.value) return
    const { profile } = answer.value
    const follow_count = Math.max(0, profile.follow_count + (isFollowed ? 1 : -1))
    answer.value = { ...answer.value, profile: { ...profile, follow_count } }
  })
  watch(retries, () => hasFailed.value && void refreshProfileInfo())
  bus.on('inherit-status-changed', () => void loadAgain())
  // The verified name becomes the user's name.
  bus.on('profile-realname-updated', () => void loadAgain())

  return {
    profile,
    hasFailed,
    isRetrying,
    refreshProfileInfo,
    retry,
    ensureProfileLoaded,
    clearNewFans,
    reloadProfile: loadAgain,
    changeProfile: change,
  }
}
