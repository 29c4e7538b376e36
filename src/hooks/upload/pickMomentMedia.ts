import type { EditorMediaItem } from '@/utils/moment'
import { toastHelper } from '@/utils/toast'
import { pickUploadTasks } from './pickUploadTasks'

export const MOMENT_EDITOR_MAX_MEDIA = 9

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
  if (media) return media as EditorMediaItem[]
  toastHelper.showToast({ title: `当前环境暂不支持原生${sourceType === 'camera' ? '拍摄' : '选图'}` })
  return []
}
