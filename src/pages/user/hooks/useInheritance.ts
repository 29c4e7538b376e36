import { NOT_FOUND } from '@contract/envelope'
import { useThisPage } from '@/hooks/useThisPage'
import type { useUserProfile } from '@/hooks/useUserProfile'
import { useUserStore } from '@/store/modules/user'
import { fetchInheritAuthToken } from '@/utils/inheritance'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'

/** The ways to what the user leaves to others, and to what others have left to the user. */
export function useInheritance({
  profile,
  hasFailed,
  refreshProfileInfo,
  reloadProfile,
}: ReturnType<typeof useUserProfile>) {
  const user = useUserStore()
  const { isInFront, waitFor } = useThisPage()
  let isOpening = false

  async function openOwn(): Promise<void> {
    if (isOpening) return
    isOpening = true
    await waitFor('加载中...', refreshProfileInfo(), false)
    isOpening = false
    if (!isInFront()) return
    const isOn = profile.value?.is_open_inherit
    // Without an answer the introduction would lead an owner with heirs through the set-up again.
    if (!isOn && (hasFailed.value || !profile.value)) return toastHelper.showToast({ title: '加载失败' })
    guardedNavigateTo({ url: isOn ? '/pages/user/emergency/index' : '/pages/inherit-open/index' })
  }

  async function openRelation(id: string): Promise<void> {
    if (!id) return toastHelper.showToast({ title: '故事ID不存在' })
    if (isOpening) return
    isOpening = true
    const [error, access] = (await waitFor('加载中...', fetchInheritAuthToken(id), false)) ?? []
    // The owner has withdrawn it.
    if (error?.code === NOT_FOUND) void reloadProfile()
    const isAccepted =
      access?.access_token &&
      isInFront() &&
      guardedNavigateTo({
        url: pageUrl('pages/inherit-home/index', { range: access.event_types.join(',') }),
        // From now on every call gets the owner's data. The opened page ends that when it closes.
        success: () => user.setInheritToken(access.access_token),
        complete: () => (isOpening = false),
      })
    if (!isAccepted) isOpening = false
  }

  return { openOwn, openRelation }
}
