import { computed, ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import { useUserStore } from '@/store/modules/user'
import {
  guardedNavigateTo,
  guardedReLaunch,
  navigateBackWithFallback,
  type PageUrl,
} from '@/utils/navigation'
import { fetchUserProfile, type UserProfile } from '@/utils/profile'
import { genderOfIdCard, maskIdCard, maskName, verifyRealName } from '@/utils/session/real-name'
import { resolveNextUrl } from '@/utils/session/sign-in'
import { toastHelper } from '@/utils/toast'

/** "onboarding" is part of a first run: it can be skipped. */
type RealNameMode = 'edit' | 'view' | 'onboarding'

const LEAVE_DELAY = 1000
const MIN_NAME_LENGTH = 2
export const ID_CARD_LENGTH = 18
/** The user can't go back from these. */
const START_PAGES: string[] = ['/pages/home/index', '/pages/auth/index?from=launch']

const hasContent = ({ location, schools }: UserProfile['profile']) =>
  schools.some(({ name }) => name.trim()) ||
  [location.province, location.city, location.district, location.street].some((part) => part.trim())

export function useRealName() {
  const user = useUserStore()
  const { waitFor, leave } = useThisPage()
  const mode = ref<RealNameMode>('edit')
  const realName = ref('')
  const idCard = ref('')
  /** What the page shows of a verified user; a part of it is hidden. */
  const verified = ref({ name: '', idCard: '' })
  /** Stands in for what isn't known. */
  const placeholder = ref('加载中...')
  const isReady = computed(
    () => realName.value.trim().length >= MIN_NAME_LENGTH && idCard.value.length === ID_CARD_LENGTH,
  )
  let nextUrl: PageUrl | '' = ''
  let hasStartedAnew = false
  /** From the tap until the page has left. */
  let isBusy = false

  async function start(query: { type?: string; nextUrl?: string; realName?: string }): Promise<void> {
    if (query.type === 'view' || query.type === 'onboarding') mode.value = query.type
    nextUrl = (query.nextUrl ?? '') as PageUrl | ''
    realName.value = query.realName ?? ''
    verified.value = { name: maskName(user.userInfo?.real_name ?? ''), idCard: '' }
    const [, answer] = await fetchUserProfile({}, { isShowToast: false })
    const isVerified = answer ? answer.profile.is_real_name_auth : user.userInfo?.is_real_name_auth
    if (!isVerified && mode.value === 'view') verifyAgain()
    placeholder.value = answer ? '暂无' : '加载失败'
    if (!isVerified || !answer) return
    const { name, id_card } = answer.profile.real_name_info
    verified.value = { name: maskName(name.trim()), idCard: maskIdCard(id_card.trim()) }
    if (mode.value !== 'view' && !hasStartedAnew) realName.value ||= name.trim()
  }

  /** For another person's name: the old one isn't filled in again. */
  function verifyAgain(): void {
    hasStartedAnew = true
    mode.value = 'edit'
    realName.value = ''
  }

  /** The answer counts even if the page has closed meanwhile. Returns true if the service has agreed. */
  async function verify(name: string, idCard: string): Promise<boolean> {
    const [error] = await verifyRealName(name, idCard)
    if (error) return false
    const gender = genderOfIdCard(idCard)
    user.setUserInfo({
      ...user.userInfo,
      real_name: name,
      is_real_name_auth: true,
      gender: gender || user.userInfo?.gender,
    })
    bus.emit('profile-realname-updated', { realName: name, isRealnameAuth: true, gender })
    return true
  }

  async function submit(): Promise<void> {
    if (!isReady.value || isBusy) return
    isBusy = true
    if (await waitFor('提交中...', verify(realName.value.trim(), idCard.value))) {
      toastHelper.showToast({ title: '认证成功', icon: 'success' })
      setTimeout(goNext, LEAVE_DELAY)
    } else {
      isBusy = false
    }
  }

  async function goNext(): Promise<void> {
    isBusy = true
    const url = mode.value === 'onboarding' ? await urlAfterOnboarding() : nextUrl
    // The user can come back to this page from a page above it.
    const success = () => void (isBusy = false)
    if (url === undefined) isBusy = false
    else if (!url) leave(navigateBackWithFallback, { success })
    else if (START_PAGES.includes(url)) leave(guardedReLaunch, { url, success })
    else leave(guardedNavigateTo, { url, success })
  }

  async function urlAfterOnboarding(): Promise<PageUrl | undefined> {
    const [, answer] = await fetchUserProfile({}, { isShowToast: true })
    return answer && (hasContent(answer.profile) ? resolveNextUrl() : '/pages/login/profile-fill')
  }

  const skip = () => {
    if (!isBusy) void goNext()
  }

  return { mode, realName, idCard, verified, placeholder, isReady, start, submit, verifyAgain, skip }
}
