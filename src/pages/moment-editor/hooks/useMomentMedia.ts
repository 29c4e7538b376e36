import { computed, onScopeDispose } from 'vue'
import { MOMENT_EDITOR_MAX_MEDIA, pickMomentMedia } from '@/hooks/upload/pickMomentMedia'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import { beginRemoval } from '@/kit/double-tap'
import * as keyboard from '@/kit/keyboard'
import type { EditorMediaItem } from '@/utils/moment'
import { isShowable } from '@/utils/upload-media-item'
import { isRunning } from '@/utils/upload-task'
import type { MomentForm } from './useMomentForm'

/** The photos of a moment, or its one video, each with its own upload. */
export function useMomentMedia({ form, drafts }: MomentForm) {
  const { getUploadStatus, getRemoteUrl, getTask, uploadItems, disposeUploadTasks } = useTosUploader(
    () => form.selectedMedia,
  )

  const hasVideo = computed(() => form.selectedMedia.some(({ type }) => type === 'video'))
  const room = computed(() => (hasVideo.value ? 0 : MOMENT_EDITOR_MAX_MEDIA - form.selectedMedia.length))

  async function addMedia(sourceType: 'camera' | 'album'): Promise<void> {
    keyboard.hide()
    const picked = await pickMomentMedia(sourceType, {
      maxCount: room.value,
      imagesOnly: form.selectedMedia.length > 0,
    })
    form.selectedMedia = [...form.selectedMedia, ...picked]
  }

  function removeMedia(id: string): void {
    if (!beginRemoval()) return
    replaceMedia(form.selectedMedia.filter((item) => item.id !== id))
  }

  /** Uploads of items that are gone end. */
  function replaceMedia(media: EditorMediaItem[]): void {
    const goneIds = form.selectedMedia.filter((item) => !media.includes(item)).map(({ id }) => id)
    // The draft changes too, before the files go: it must not name what is gone.
    form.selectedMedia = media
    void disposeUploadTasks(goneIds, { cleanupSource: true })
  }

  const hasFailed = ({ id }: EditorMediaItem) => ['error', 'cancelled'].includes(getUploadStatus(id))

  /** One tap sends all that have failed. */
  const retryMedia = () => void uploadItems(form.selectedMedia.filter(hasFailed))

  /** Some phones name a video by an address that pages can't load. Its stored copy takes its place. */
  const toShown = (item: EditorMediaItem): EditorMediaItem =>
    isShowable(item.url) ? item : { ...item, url: getRemoteUrl(item.id) || item.url }

  /** What a tile shows of its upload. */
  function stateOf(item: EditorMediaItem) {
    const { id } = item
    const status = getUploadStatus(id)
    if (status === 'success') return { state: 'done' } as const
    if (hasFailed(item)) return { state: 'failed', label: getTask(id)?.errorMessage || '上传失败' } as const
    const progress = Math.floor(getTask(id)?.progress ?? 0)
    if (status !== 'uploading') return { state: 'waiting', label: '处理中...' } as const
    return {
      state: 'progress',
      progress,
      label: `上传中 ${progress || ''}${progress ? '%' : ''}`.trim(),
    } as const
  }

  const isAnyRunning = () => form.selectedMedia.some(({ id }) => isRunning(getUploadStatus(id)))

  // Also when the page is closed by something other than its own buttons.
  onScopeDispose(() => {
    const kept = drafts.keptMedia()
    const dropped = form.selectedMedia.map(({ id }) => id).filter((id) => !kept.includes(id))
    void disposeUploadTasks(dropped, { cleanupSource: true })
  })

  return {
    ...{ hasVideo, room, addMedia, removeMedia, replaceMedia, retryMedia, toShown, stateOf, isAnyRunning },
  }
}
