import { NOT_FOUND } from '@contract/envelope'
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { NO_ANSWER } from '@/utils/request'
import { getMediaFileName, isStored, type UploadMediaItem } from '@/utils/upload-media-item'
import {
  attachmentsOf,
  toSafeBoxAttachment,
  toSafeBoxMedia,
  type VaultAttachment,
} from '@/utils/vault/attachments'
import { addAttachment } from '@/utils/vault/calls'
import { useUploadTaskStore } from './native-upload-engine-store'
import { useUserStore } from './user'

/** A file that was chosen for a vault item and isn't attached to it yet. */
interface SafeBoxAttachmentDraft {
  /** Of the upload; also the id of `item`. */
  taskId: string
  userId: string
  item: UploadMediaItem
  /** The vault item; '' until that is saved for the first time. */
  safeBoxFileId: string
  safeBoxFileTitle: string
  /** The address of the stored file; '' until it is uploaded. */
  remoteUrl: string
  /** Why it could not be attached. */
  errorMessage: string
  /** The run of the app in which it was added last. */
  run: string
  /** The user doesn't want to see its failure any more. */
  isDismissed: boolean
}

/** A file that was not uploaded or not attached. */
interface SafeBoxFailedFile {
  taskId: string
  safeBoxFileId: string
  safeBoxFileTitle: string
  fileName: string
  errorMessage: string
}

declare module '@/kit/bus' {
  interface BusEvents {
    /** The service has attached a file to a vault item. */
    'vault-attachment-saved': { safeBoxFileId: string; taskId: string; attachment: VaultAttachment }
    /** Another phone has deleted a vault item. Its drafts end, unless a listener makes them wait for a new one. */
    'vault-item-gone': { safeBoxFileId: string }
  }
}

const log = logger('[safe-box-attachment-draft]')

/**
 * Attaches uploaded files to their vault items as soon as they are there. Drafts outlive the page and the process; one ends
 * when its file is attached or removed. The service ignores a file that is already attached, so trying again is safe.
 */
export const useSafeBoxAttachmentDraftStore = defineStore(
  'safeBoxAttachmentDraft',
  () => {
    const user = useUserStore()
    const uploads = useUploadTaskStore()
    const drafts = ref<Record<string, SafeBoxAttachmentDraft>>({})
    /** Another user's drafts wait until he signs in again. */
    const ownDrafts = computed(() =>
      Object.values(drafts.value).filter(({ userId }) => userId === user.userInfo?.id),
    )
    const run = crypto.randomUUID()
    let attaching: Promise<void> | undefined

    function addDrafts(
      items: UploadMediaItem[],
      target: Pick<SafeBoxAttachmentDraft, 'safeBoxFileId' | 'safeBoxFileTitle'>,
    ): void {
      const unset = { userId: user.userInfo?.id ?? '', remoteUrl: '' }
      const fresh = { ...target, run, errorMessage: '', isDismissed: false }
      for (const item of items) {
        if (isStored(item)) continue
        drafts.value[item.id] = { taskId: item.id, item, ...unset, ...drafts.value[item.id], ...fresh }
      }
    }

    const draftsOf = (safeBoxFileId: string) =>
      ownDrafts.value.filter((draft) => safeBoxFileId !== '' && draft.safeBoxFileId === safeBoxFileId)

    /** Forgets files that nobody wants any more, and ends their uploads. */
    async function removeDrafts(taskIds: string[]): Promise<void> {
      for (const taskId of taskIds) delete drafts.value[taskId]
      await uploads.disposeUploadTasks(taskIds, { cleanupSource: true })
    }

    /** Files for an item that was never saved: its editor ended with the former run. */
    function removeOrphans(): void {
      const orphans = ownDrafts.value.filter((draft) => !draft.safeBoxFileId && draft.run !== run)
      if (orphans.length) void removeDrafts(orphans.map(({ taskId }) => taskId))
    }

    /** Takes over the addresses of uploads that have ended, also in an earlier run. */
    function noteUploads(): void {
      for (const draft of ownDrafts.value) draft.remoteUrl ||= uploads.getTask(draft.taskId)?.url ?? ''
    }

    /** Attaches one after the other all files that are ready, also those that have failed before. */
    async function attachAll(): Promise<void> {
      removeOrphans()
      noteUploads()
      const isReady = ({ remoteUrl, safeBoxFileId }: SafeBoxAttachmentDraft) => remoteUrl && safeBoxFileId
      const tried = new Set<string>()
      await attaching
      attaching ??= (async () => {
        for (;;) {
          const next = ownDrafts.value.find((draft) => isReady(draft) && !tried.has(draft.taskId))
          if (!next) break
          tried.add(next.taskId)
          await attach(next)
        }
      })().finally(() => (attaching = undefined))
      await attaching
    }

    async function attach({ taskId, item, remoteUrl, safeBoxFileId }: SafeBoxAttachmentDraft): Promise<void> {
      const entry =
        item.type === 'file'
          ? { file: toSafeBoxAttachment(item, remoteUrl) }
          : { media: await toSafeBoxMedia(item, remoteUrl) }
      const [error, saved] = await addAttachment(safeBoxFileId, entry)
      const draft = drafts.value[taskId]
      if (error && error.code !== NOT_FOUND) {
        log.warn('not attached:', taskId, error.code)
        const refusal = error.message || '附件保存失败'
        if (draft) draft.errorMessage = error.code === NO_ANSWER ? '网络开小差了' : refusal
        return
      }
      if (error) bus.emit('vault-item-gone', { safeBoxFileId })
      // An editor keeps it for a new item.
      if (drafts.value[taskId]?.safeBoxFileId === '') return
      await removeDrafts([taskId])
      const attachment = (saved && attachmentsOf(saved)[0]) ?? item
      if (!error) bus.emit('vault-attachment-saved', { safeBoxFileId, taskId, attachment })
    }

    const failedFiles = computed((): SafeBoxFailedFile[] =>
      ownDrafts.value.flatMap(({ taskId, item, isDismissed, errorMessage, remoteUrl, ...draft }) => {
        const task = uploads.getTask(taskId)
        const hasFailed = !remoteUrl && (!task || task.state === 'error' || task.state === 'cancelled')
        if (isDismissed || !(errorMessage || hasFailed)) return []
        return {
          taskId,
          safeBoxFileId: draft.safeBoxFileId,
          safeBoxFileTitle: draft.safeBoxFileTitle || '未命名',
          fileName: getMediaFileName(item),
          errorMessage: errorMessage || task?.errorMessage || '上传失败',
        }
      }),
    )

    function dismissFailedFiles(taskIds: string[]): void {
      for (const taskId of taskIds) if (drafts.value[taskId]) drafts.value[taskId].isDismissed = true
    }

    bus.on('tos-upload-task-terminal', ({ taskId }) => {
      const draft = drafts.value[taskId]
      if (!draft) return
      draft.isDismissed = false
      void attachAll()
    })

    return {
      drafts,
      addDrafts,
      draftsOf,
      removeDrafts,
      attachAll,
      failedFiles,
      dismissFailedFiles,
    }
  },
  { persist: { pick: ['drafts'] } },
)
