import { onBackPress } from '@/kit/pages'
import { navigateBackWithFallback } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import { useThisPage } from './useThisPage'

/** Asks before the back key, or the function that is returned, throws away what was typed. */
export function useLeaveQuestion(isChanged: () => boolean): () => Promise<void> {
  const { leave } = useThisPage()
  let isAsking = false

  async function goBack(): Promise<void> {
    if (isAsking) return
    if (isChanged()) {
      isAsking = true
      const { confirm } = await toastHelper.showModal({
        title: '放弃修改？',
        content: '当前内容已修改，退出后修改将不会保存。',
        cancelText: '继续编辑',
        confirmText: '放弃修改',
      })
      isAsking = false
      if (!confirm) return
    }
    leave(navigateBackWithFallback, {})
  }

  onBackPress((source) => {
    if (source === 'system') void goBack()
    return source === 'system'
  })
  return goBack
}
