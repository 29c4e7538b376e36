import { ref } from 'vue'
import { navigateTo } from '@/kit/pages'
import { deleteMoment } from '@/utils/moment/calls'
import type { Moment } from '@/utils/moment/records'
import { shareOwnMoment } from '@/utils/moment/share-story'
import { pageUrl } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import { useMomentActions } from './useMomentActions'

interface MomentPage {
  /** Changes the moment everywhere on the page. */
  patch: (id: string, change: Partial<Moment>) => void
  /** The moment is deleted. */
  remove: (id: string) => void
}

/** What a user can do with a moment of his own. */
export function useMomentMenu({ patch, remove }: MomentPage) {
  const showDeleteDialog = ref(false)
  const menu = useMomentActions({
    patch,
    edit,
    share: shareOwnMoment,
    remove: () => (showDeleteDialog.value = true),
  })

  function edit({ id, is_public }: Moment): void {
    navigateTo({ url: pageUrl('pages/moment-editor/index', { id, isPublic: Number(is_public) }) })
  }

  async function deleteCurrent(): Promise<void> {
    const { id } = menu.currentItem.value
    const endLoading = toastHelper.showLoading('删除中...')
    const isGone = await deleteMoment(id)
    endLoading()
    if (!isGone) return
    toastHelper.showToast({ title: '删除成功', icon: 'success', mask: false })
    remove(id)
  }

  return { ...menu, showDeleteDialog, deleteCurrent, edit }
}
