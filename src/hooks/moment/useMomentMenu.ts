import { ref } from 'vue'
import { bus } from '@/kit/bus'
import { navigateTo } from '@/kit/pages'
import { deleteMoment } from '@/utils/moment/calls'
import type { Moment } from '@/utils/moment/records'
import { shareOwnMoment } from '@/utils/moment/share-story'
import { announceGone } from '@/utils/moment/story-changes'
import { pageUrl } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import { useMomentActions } from './useMomentActions'

/** What a user can do with a moment of his own. `patch` changes it everywhere on the page. */
export function useMomentMenu(patch: (id: string, change: Partial<Moment>) => void) {
  const showDeleteDialog = ref(false)
  const menu = useMomentActions({
    patch,
    edit,
    share: shareOwnMoment,
    remove: () => (showDeleteDialog.value = true),
  })

  /** Among stories of others it has topics, else tags and a time. */
  function edit({ id, is_public }: Moment, hasTopics = false): void {
    const query = { id, isPublic: Number(is_public), hasTopics: Number(hasTopics) }
    navigateTo({ url: pageUrl('pages/moment-editor/index', query) })
  }

  async function deleteCurrent(): Promise<void> {
    const { id, is_featured } = menu.currentItem.value
    const endLoading = toastHelper.showLoading('删除中...')
    const isGone = await deleteMoment(id)
    endLoading()
    if (!isGone) return
    toastHelper.showToast({ title: '删除成功', icon: 'success', mask: false })
    announceGone(id)
    // Another one may take its place.
    if (is_featured) bus.emit('refreshFeaturedList')
  }

  return { ...menu, showDeleteDialog, deleteCurrent, edit }
}
