import { type MaybeRefOrGetter, toValue, watch } from 'vue'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { sizeLimitText, UPLOAD_ERROR } from '@/utils/native-upload-engine'
import { toastHelper } from '@/utils/toast'
import { getMediaFileName, isStored, type UploadMediaItem } from '@/utils/upload-media-item'
import { type UploadTaskState } from '@/utils/upload-task'

interface UploaderOptions {
  /** Uploads each local item as soon as it is in the list. Default: true. */
  autoUpload?: boolean
  /** For the vault's files. Default: false. */
  isKms?: boolean
}

/**
 * Uploads the local files of a page's list and tells how far they are. Items that are already stored count as
 * uploaded. Uploads go on when the page has closed: call `disposeUploadTasks` for those that nobody needs any more.
 */
export function useTosUploader(
  items: MaybeRefOrGetter<UploadMediaItem[]>,
  { autoUpload = true, isKms = false }: UploaderOptions = {},
) {
  const uploads = useUploadTaskStore()
  const { getTask, disposeUploadTasks } = uploads
  void uploads.syncTaskSnapshot()

  /** Also sends failed ones again. Leaves alone what is running or done. */
  async function uploadItems(list: UploadMediaItem[]): Promise<void> {
    const local = list.filter((item) => !isStored(item))
    if (isKms) await moveToVault(local)
    const unknown = local.filter(({ id }) => !getTask(id))
    uploads.registerNativeEngineTasks(
      unknown.map((item) => ({
        taskId: item.id,
        mediaType: item.type,
        fileName: getMediaFileName(item),
        mimeType: item.mimeType,
        size: item.size,
        previewUri: item.url,
        thumbPath: item.thumbUrl,
        isKms: isKms || item.isKms,
      })),
    )
    const ids = local.map(({ id }) => id)
    await uploads.startUploadTasks(ids)
    if (ids.some((id) => getTask(id)?.errorCode === UPLOAD_ERROR.FileTooLarge))
      toastHelper.showToast({ title: sizeLimitText(), icon: 'none' })
  }

  /** Files that were chosen for the ordinary storage begin anew. */
  async function moveToVault(list: UploadMediaItem[]): Promise<void> {
    const ordinary = list.map(({ id }) => id).filter((id) => getTask(id)?.isKms === false)
    await disposeUploadTasks(ordinary)
  }

  const findStored = (id: string) => toValue(items).find((item) => item.id === id && isStored(item))

  /** "pending" also for an item without upload. */
  const getUploadStatus = (id: string): UploadTaskState =>
    findStored(id) ? 'success' : (getTask(id)?.state ?? 'pending')

  /** The web address of a stored item; '' until then. */
  const getRemoteUrl = (id: string): string => findStored(id)?.url ?? getTask(id)?.url ?? ''

  if (autoUpload)
    watch(
      () =>
        toValue(items)
          .map(({ id }) => id)
          .join(),
      () => void uploadItems(toValue(items).filter(({ id }) => !getTask(id))),
      { immediate: true },
    )

  return {
    uploadItems,
    disposeUploadTasks,
    getTask,
    getUploadStatus,
    getRemoteUrl,
  }
}
