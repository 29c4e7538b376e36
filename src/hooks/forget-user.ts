import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { clearUserCaches } from '@/utils/cache-scope'
import { readMomentEditorDrafts, removeMomentEditorDraft } from '@/utils/moment/editor-draft'

/**
 * Removes what a closed account leaves on this phone. The contact for emergencies stays: it exists nowhere else, and the
 * closing can be taken back.
 */
export async function forgetUser(userId: string): Promise<void> {
  clearUserCaches(userId)
  const drafts = [true, false].flatMap((isPublic) => Object.values(readMomentEditorDrafts(isPublic, userId)))
  for (const { key } of drafts) removeMomentEditorDraft(key, userId)
  const vault = useSafeBoxAttachmentDraftStore()
  const attached = Object.values(vault.drafts).filter((draft) => draft.userId === userId)
  await vault.removeDrafts(attached.map(({ taskId }) => taskId))
  await useUploadTaskStore().disposeTasksOf(userId)
}
