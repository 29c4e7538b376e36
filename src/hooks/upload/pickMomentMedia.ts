import type { EditorMediaItem } from '@/utils/moment'
import { toastHelper } from '@/utils/toast'
import { isVideoFile, type UploadMediaItem } from '@/utils/upload-media-item'
import { dropPicked } from './dropPicked'
import { pickUploadTasks } from './pickUploadTasks'
import { usePictureSelector } from './picture-selector'

export const MOMENT_EDITOR_MAX_MEDIA = 9

/** Some engines don't tell what was chosen. */
const isVideo = ({ type, mimeType = '', name = '', url }: UploadMediaItem) =>
  type === 'video' || mimeType.startsWith('video/') || [name, url].some(isVideoFile)

/** Lets the user choose photos or one video for a moment. The list is empty if nothing was chosen. */
export async function pickMomentMedia(
  sourceType: 'camera' | 'album',
  { maxCount = MOMENT_EDITOR_MAX_MEDIA, imagesOnly = false } = {},
): Promise<EditorMediaItem[]> {
  const media = await pickUploadTasks({
    scene: 'moment',
    mediaTypes: imagesOnly ? ['image'] : ['image', 'video'],
    sourceType,
    maxCount: sourceType === 'camera' ? 1 : maxCount,
    maxVideoCount: 1,
    allowMixedSelection: false,
    isKms: false,
  })
  if (media) return media.map((item) => ({ ...item, type: isVideo(item) ? 'video' : 'image' }))
  const picked = (await pickWithoutEngine(sourceType, maxCount, imagesOnly)) as EditorMediaItem[]
  // These pickers let the user choose several videos.
  const others = picked.filter(({ type }) => type === 'video').slice(1)
  if (others.length) {
    dropPicked(others)
    toastHelper.showToast({
      title: `最多选1个视频，\n另外${others.length}个未添加`,
      duration: 2500,
      mask: false,
    })
  }
  return picked.filter((item) => !others.includes(item))
}

/** The editor uploads these by itself. */
function pickWithoutEngine(sourceType: 'camera' | 'album', maxCount: number, imagesOnly: boolean) {
  const selector = usePictureSelector()
  if (sourceType === 'camera') return imagesOnly ? selector.openCameraForImage() : selector.openCameraMedia()
  return imagesOnly ? selector.openMultiplePhoto(maxCount) : selector.openVideoAndImage(maxCount)
}
