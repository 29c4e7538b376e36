import { dropPicked } from '@/hooks/upload/dropPicked'
import { guardedPick } from '@/hooks/upload/guarded-pick'
import { pickUploadTasks } from '@/hooks/upload/pickUploadTasks'
import { usePictureSelector } from '@/hooks/upload/picture-selector'
import { onAppShow } from '@/kit/app'
import { isFree } from '@/kit/layers'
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

const toast = (title: string) => toastHelper.showToast({ title })

/** Returns undefined if another picker must open. */
async function pickWithEngine(kind: keyof typeof KINDS, maxCount: number) {
  const { mediaTypes, sourceType } = KINDS[kind]
  let hasFailed = false
  const picked = await pickUploadTasks({
    ...{ scene: 'vault', mediaTypes: [...mediaTypes], sourceType, isKms: true, deferStart: true },
    ...{ maxCount, maxVideoCount: maxCount, allowMixedSelection: true },
    onFailure: () => (hasFailed = true),
  })
  if (!hasFailed) return picked
  toast(kind === 'file' ? '附件选择失败' : '媒体选择失败')
  return kind === 'file' ? [] : undefined
}

/** For phones whose upload engine has no picker of its own. */
async function pickWithoutEngine(kind: keyof typeof KINDS, count: number): Promise<UploadMediaItem[]> {
  const selector = usePictureSelector()
  if (kind === 'camera') return selector.openCameraMedia()
  if (kind === 'media') return selector.openVideoAndImage(count, true)
  try {
    return (await guardedPick([], () => pickLocalFiles(count))) ?? []
  } catch {
    toast('文件选择失败')
    return []
  }
}

/** Small files are copied within this time, in ms. */
const COPYING_DELAY = 300
/** Some pickers never answer. */
const LONGEST_COPYING = 30_000

/** Phones copy what was chosen after their picker has closed. For large files there is a loading indicator. */
async function tellCopying<T>(pick: () => Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  let endLoading = () => {}
  const stopListening = onAppShow(() => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      // The user has only answered the phone's question, and reads that of the app.
      if (!isFree()) return
      endLoading()
      endLoading = toastHelper.showLoading('处理中...', false)
      setTimeout(() => {
        stopListening()
        endLoading()
      }, LONGEST_COPYING)
    }, COPYING_DELAY)
  })
  try {
    return await pick()
  } finally {
    stopListening()
    clearTimeout(timer)
    endLoading()
  }
}

/**
 * Lets the user choose photos and videos, or files, for a vault item. Their uploads aren't started yet. The list is
 * empty if nothing was chosen.
 */
export async function pickVaultAttachments(
  kind: keyof typeof KINDS,
  room = kind === 'file' ? MAX_VAULT_FILES : MAX_VAULT_MEDIA,
): Promise<UploadMediaItem[]> {
  const refuse = () => {
    toast(kind === 'file' ? `最多上传${MAX_VAULT_FILES}个文件` : `最多可添加${MAX_VAULT_MEDIA}个媒体`)
    return []
  }
  if (room <= 0) return refuse()
  const maxCount = kind === 'camera' ? 1 : room
  const picked = await tellCopying(
    async () => (await pickWithEngine(kind, maxCount)) ?? (await pickWithoutEngine(kind, maxCount)),
  )
  // Some pickers have no limit. Which ones to leave out is the user's choice.
  if (picked.length > room) {
    dropPicked(picked)
    return refuse()
  }
  return kind === 'file' ? picked.map((item) => ({ ...item, type: 'file' })) : picked
}
