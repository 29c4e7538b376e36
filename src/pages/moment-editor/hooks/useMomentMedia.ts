import { computed, onScopeDispose } from 'vue'
import { MOMENT_EDITOR_MAX_MEDIA, pickMomentMedia } from '@/hooks/upload/pickMomentMedia'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import * as keyboard from '@/kit/keyboard'
import type { EditorMediaItem } from '@/utils/moment'
import { coverOf } from '@/utils/moment/media-address'
import { isRunning } from '@/utils/upload-task'
import type { MomentForm } from './useMomentForm'

const REMOVE_PAUSE = 400

/** The photos of a moment, or its one video, each with its own upload. */
export function useMomentMedia({ form, mediaInDraft }: MomentForm) {
  const uploader = useTosUploader(() => form.selectedMedia)
  const { getRemoteUrl, getUploadStatus, getTask, uploadItems, disposeUploadTasks } = uploader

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

  let removedAt = -REMOVE_PAUSE

  function removeMedia(id: string): void {
    // The next photo slides under the finger of a double tap.
    if (performance.now() - removedAt < REMOVE_PAUSE) return
    removedAt = performance.now()
    replaceMedia(form.selectedMedia.filter((item) => item.id !== id))
  }

  /** Uploads of items that are gone end. */
  function replaceMedia(media: EditorMediaItem[]): void {
    const goneIds = form.selectedMedia.filter((item) => !media.includes(item)).map(({ id }) => id)
    // The safety copy changes too, before the files go: it must not name what is gone.
    form.selectedMedia = media
    void disposeUploadTasks(goneIds, { cleanupSource: true })
  }

  const hasFailed = ({ id }: EditorMediaItem) => ['error', 'cancelled'].includes(getUploadStatus(id))

  /** One tap sends all that have failed. */
  const retryMedia = () => void uploadItems(form.selectedMedia.filter(hasFailed))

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

  /** For a draft: an upload that has ended needs no record any more. */
  const draftMedia = () =>
    form.selectedMedia.map((item) => ({ ...item, url: getRemoteUrl(item.id) || item.url }))

  /** Undefined if an item is not stored yet, so that no photo is left out. */
  function storedMedia() {
    const stored = form.selectedMedia.map((item) => ({ ...item, url: getRemoteUrl(item.id) }))
    if (stored.some(({ url }) => !url)) return undefined
    return {
      image_urls: stored.filter(({ type }) => type === 'image').map(({ url }) => url),
      videos: stored
        .filter(({ type }) => type === 'video')
        .map(({ url, thumbUrl = '', width, height }) => ({
          ...{ url, width, height },
          cover_url: coverOf({ url, cover_url: thumbUrl.startsWith('http') ? thumbUrl : '' }),
        })),
    }
  }

  const isAnyRunning = () => form.selectedMedia.some(({ id }) => isRunning(getUploadStatus(id)))

  // Also when the page is closed by something other than its own buttons.
  onScopeDispose(() => {
    const kept = mediaInDraft()
    const dropped = form.selectedMedia.map(({ id }) => id).filter((id) => !kept.has(id))
    void disposeUploadTasks(dropped, { cleanupSource: true })
  })

  return {
    ...{ hasVideo, room, addMedia, removeMedia, replaceMedia, retryMedia },
    ...{ stateOf, draftMedia, storedMedia, isAnyRunning },
  }
}
