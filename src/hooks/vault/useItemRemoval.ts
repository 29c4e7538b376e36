import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { toastHelper } from '@/utils/toast'
import { deleteSafeBoxFile } from '@/utils/vault/calls'

/** Deletes an item of the vault, with the files that are still on their way to it. Returns whether it is gone. */
export function useItemRemoval() {
  const drafts = useSafeBoxAttachmentDraftStore()
  const { waitFor } = useThisPage()

  async function remove(id: string): Promise<boolean> {
    const isGone = await deleteSafeBoxFile(id)
    // Without an answer it may be gone all the same.
    bus.emit('vault-refresh', { action: isGone ? 'delete' : 'update', targetId: id })
    if (isGone) void drafts.removeDrafts(drafts.draftsOf(id).map(({ taskId }) => taskId))
    return isGone
  }

  return async function removeItem(id: string): Promise<boolean> {
    const isGone = (await waitFor('正在删除...', remove(id))) === true
    if (isGone) toastHelper.showToast({ title: '删除成功', icon: 'success' })
    return isGone
  }
}
