import type { PickRequest } from '@contract/shell'
import { logger } from '@/kit/log'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useTosCredentialStore } from '@/store/modules/tos-credential'
import {
  getCapabilities,
  hasNativeUploadEngine,
  MAX_UPLOAD_SIZE,
  type PickTasksResult,
  sizeLimitText,
} from '@/utils/native-upload-engine'
import { toastHelper } from '@/utils/toast'
import { toNativeUploadMediaItem, type UploadMediaItem } from '@/utils/upload-media-item'
import { guardedPick, type PermissionRequest } from './guarded-pick'

interface PickOptions extends PickRequest {
  /** Leaves the start to the caller: `useUploadTaskStore().startUploadTasks(ids)`. */
  deferStart?: boolean
  /** The engine's picker has failed. */
  onFailure?: () => void
}

const log = logger('[NativeUploadEngine]')
const tell = (title: string) => toastHelper.showToast({ title, duration: 2500, mask: false })

async function canUse({ mediaTypes, sourceType }: PickRequest): Promise<boolean> {
  if (!hasNativeUploadEngine()) return false
  const can = await getCapabilities().catch((error: Error) => log.warn(error.message))
  if (!can?.success || !can.vault || !can.tosUpload) return false
  const hasMedia = mediaTypes.some((type) => type !== 'file')
  if (hasMedia && !can.pickMedia) return false
  if (sourceType === 'camera' && !can.pickCamera) return false
  return !mediaTypes.includes('file') || can.pickFile === true
}

function permissionsFor({ mediaTypes, sourceType }: PickRequest): PermissionRequest[] {
  const album: PermissionRequest = ['photoLibrary', '相册权限', '需要相册权限才能选择图片或视频']
  const camera: PermissionRequest = ['camera', '相机权限', '需要相机权限才能拍摄照片或视频']
  const microphone: PermissionRequest = ['record', '麦克风权限', '需要麦克风权限才能录制视频声音']
  if (sourceType === 'file') return []
  if (sourceType === 'album') return [album]
  return mediaTypes.includes('video') ? [camera, microphone] : [camera]
}

/**
 * Lets the user choose photos, videos or files, and uploads them:
 *
 *   const media = await pickUploadTasks({ scene: 'moment', mediaTypes: ['image'], sourceType: 'album', maxCount: 9 })
 *
 * The items can be shown at once; `useTosUploader` tells how far they are. The list is empty if nothing was chosen or
 * the user has been told why not. Returns undefined if this phone's engine has no such picker: use another one.
 */
export async function pickUploadTasks(options: PickOptions): Promise<UploadMediaItem[] | undefined> {
  const { deferStart = false, onFailure, ...request } = options
  const credentials = useTosCredentialStore()
  const uploads = useUploadTaskStore()
  // Arrives while the user is asked for permission.
  void credentials.getCredential(request.isKms).catch(() => {})
  if (!(await canUse(request))) return undefined

  const pick = () => uploads.pickTasks({ maxSize: MAX_UPLOAD_SIZE, ...request })
  /** The user shall not choose what can't be uploaded. */
  const isReady = () =>
    credentials.ensureCredentialReadyForUpload(request.isKms).then(
      () => true,
      ({ message }: Error) => {
        tell(message)
        return false
      },
    )
  const answer = await guardedPick(permissionsFor(request), pick, isReady).catch((error: Error) => {
    log.warn(error.message)
    onFailure?.()
    return { success: false } as PickTasksResult
  })
  if (!answer) return []
  const { success, skippedBySize, warningMessage } = answer
  if (!success || !answer.tasks) return undefined
  // Nobody could start or remove a task without an id.
  const tasks = answer.tasks.filter((task) => task?.taskId).map((task) => ({ ...task, isKms: request.isKms }))

  const notice = skippedBySize ? sizeLimitText(request.maxSize) : warningMessage
  if (notice) tell(notice)
  uploads.registerNativeEngineTasks(tasks)
  if (!deferStart) void uploads.startUploadTasks(tasks.map(({ taskId }) => taskId))
  return tasks.map(toNativeUploadMediaItem)
}
