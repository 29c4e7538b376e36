import { computed, ref, shallowRef, watch } from 'vue'
import { bus } from '@/kit/bus'
import { ignoreSecondTap } from '@/kit/double-tap'
import { retries } from '@/kit/views/retry'
import { useUserStore } from '@/store/modules/user'
import { fetchUserProfile, toUserInfo, type UserProfile } from '@/utils/profile'

const LIFETIME = 5 * 60 * 1000

/** What was fetched lately stands at once when the home opens again. */
const known = new Map<string, { profile: UserProfile; at: number }>()
const remember = (profile: UserProfile) => known.set(profile.user.id, { profile, at: performance.now() })
bus.on('user:session-ended', () => known.clear())
bus.on('own-profile-changed', remember)

/** The person whose home is shown; without an id the user himself. */
export function usePersonProfile() {
  const user = useUserStore()
  const ownId = () => user.userInfo?.id ?? ''
  const id = ref('')
  const isOwn = computed(() => id.value === ownId())
  const profile = shallowRef<UserProfile>()
  const hasFailed = ref(false)
  let latestLoad = 0
  /** Raised by each follow: an answer that was asked for before doesn't know of it. */
  let follows = 0
  function open(userId = ''): void {
    id.value = userId || ownId()
    const stored = known.get(id.value)
    if (stored && performance.now() - stored.at < LIFETIME)
      profile.value = { ...stored.profile, ip_location: '' }
    void load()
  }

  async function load(): Promise<void> {
    const [order, owner, followsBefore] = [++latestLoad, ownId(), follows]
    const request = isOwn.value ? {} : { user_id: id.value }
    const [, fresh] = await fetchUserProfile(request, { isShowToast: false })
    if (order !== latestLoad || owner !== ownId()) return
    if (fresh && followsBefore !== follows) return load()
    hasFailed.value = !fresh
    if (!fresh) return
    profile.value = fresh
    remember(fresh)
    if (isOwn.value) user.setUserInfo(toUserInfo(fresh))
  }

  /** For a tap after a failure: the page shows at once that it loads. */
  function retry(): void {
    // What loads brings other buttons there.
    ignoreSecondTap()
    hasFailed.value = false
    void load()
  }

  bus.on('own-profile-changed', (own) => {
    if (!isOwn.value) return
    // A running load may not know of it.
    latestLoad++
    profile.value = own
  })

  bus.on('userFollowChanged', ({ userId, isFollowed }) => {
    known.delete(userId)
    if (userId !== id.value) return
    follows++
    if (!profile.value || profile.value.is_follow === isFollowed) return
    const { is_fan, profile: details } = profile.value
    const fan_count = Math.max(0, details.fan_count + (isFollowed ? 1 : -1))
    profile.value = {
      ...profile.value,
      ...{ is_follow: isFollowed, is_mutual: isFollowed && is_fan },
      profile: { ...details, fan_count },
    }
  })

  // What was loaded while the service was deciding may be old.
  bus.on('userFollowSaved', () => {
    known.clear()
    if (id.value) void load()
  })

  watch(retries, () => hasFailed.value && void load())

  return { id, isOwn, profile, hasFailed, open, load, retry }
}
