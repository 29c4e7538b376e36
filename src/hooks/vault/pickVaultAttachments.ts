import { guardedPick } from '@/hooks/upload/guarded-pick'
import { pickUploadTasks } from '@/hooks/upload/pickUploadTasks'
import { usePictureSelector } from '@/hooks/upload/picture-selector'
import { pickLocalFiles } from '@/utils/file-picker'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'

export const MAX_VAULT_MEDIA = 18
export const MAX_VAULT_FILES = 18

const KINDS = {
  camera: { mediaTypes: ['image', 'video'], sourceType: 'camera' },
  media: { mediaTypes: ['image', 'video'], sourceType: 'album' },
  file: { mediaTypes: ['file'], sourceType: 'file' },
} as const

/** For phones whose upload engine has no picker of its own. */
async function pickWithoutEngine(kind: keyof typeof KINDS, count: number): Promise<UploadMediaItem[]> {
  const selector = usePictureSelector()
  if (kind === 'camera') return selector.openCameraMedia()
  if (kind === 'media') return selector.openVideoAndImage(count, true)
  return (await guardedPick([], () => pickLocalFiles(count))) ?? []
}

/**
 * Lets the user choose photos and videos, or files, for a vault item. Their uploads aren't started yet. The list is
 * empty if nothing was chosen.
 */
export async function pickVaultAttachments(
  kind: keyof typeof KINDS,
  room = kind === 'file' ? MAX_VAULT_FILES : MAX_VAULT_MEDIA,
): Promise<UploadMediaItem[]> {
  const fullText = kind === 'file' ? `最多上传${MAX_VAULT_FILES}个文件` : `最多可添加${MAX_VAULT_MEDIA}个媒体`
  const refuse = () => {
    toastHelper.showToast({ title: fullText })
    return []
  }
  if (room <= 0) return refuse()
  const { mediaTypes, sourceType } = KINDS[kind]
  const maxCount = kind === 'camera' ? 1 : room
  const limits = { maxCount, maxVideoCount: maxCount, allowMixedSelection: true }
  const request = { scene: 'vault', mediaTypes: [...mediaTypes], sourceType, isKms: true, deferStart: true }
  const picked =
    (await pickUploadTasks({ ...request, ...limits })) ?? (await pickWithoutEngine(kind, maxCount))
  // Some pickers have no limit. Which ones to leave out is the user's choice.
  if (picked.length > room) return refuse()
  return kind === 'file' ? picked.map((item) => ({ ...item, type: 'file' })) : picked
}
