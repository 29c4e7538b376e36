import { onBackPress } from '@/kit/pages'
import { navigateBackWithFallback } from '@/utils/navigation'
import { confirmDiscarding } from '@/utils/save-questions'
import { useThisPage } from './useThisPage'

/** Asks before the back key, or the function that is returned, throws away what was typed. */
export function useLeaveQuestion(isChanged: () => boolean): () => Promise<void> {
  const { leave } = useThisPage()
  let isAsking = false

  async function goBack(): Promise<void> {
    if (isAsking) return
    if (isChanged()) {
      isAsking = true
      const isDiscarded = await confirmDiscarding()
      isAsking = false
      if (!isDiscarded) return
    }
    leave(navigateBackWithFallback, {})
  }

  onBackPress((source) => {
    if (source === 'system') void goBack()
    return source === 'system'
  })
  return goBack
}
