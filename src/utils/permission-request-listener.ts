/*
 * Follows the permission requests of Android and offers the fitting explanation in
 * `shownExplanation` while the system asks. When the dialog opens, a text is picked for a
 * permission not yet decided; when it closes, the text is cleared and the answers are stored,
 * which decides what is explained next time. Listening starts at most once until it is stopped.
 */
import { shallowRef } from 'vue'
import { logger } from '@/kit/log'
import { permissions } from '@/kit/permissions'
import { storage } from '@/kit/storage'
import { platform } from '@/kit/system'

/** Explains why the app needs a permission. Shown while the system asks for it. */
interface PermissionExplanation {
  title: string
  content: string
}

const location = {
  title: '位置权限使用说明',
  content: '获取您的位置信息，用于同城社区内容推荐、发布作品时添加地理位置标签等相关服务。',
}

/**
 * The keys lack the prefix 'android.permission.', which is cut off before the lookup. A permission
 * without an entry here gets no banner.
 */
const permissionExplanations: Record<string, PermissionExplanation> = {
  CAMERA: {
    title: '相机 / 录像权限使用说明',
    content: '调用相机拍摄、录制视频，用于社区发布图文、动态作品，上传本地影像素材。',
  },
  RECORD_AUDIO: {
    title: '麦克风权限使用说明',
    content: '采集麦克风音频用于语音输入、录音上传功能，仅在您使用对应功能时调用。',
  },
  READ_EXTERNAL_STORAGE: { title: '相册权限申请说明', content: '用于从本地相册选择照片、视频或文件。' },
  WRITE_EXTERNAL_STORAGE: {
    title: '存储权限申请说明',
    content: '用于保存图片、视频或导出的文件到本地设备。',
  },
  READ_MEDIA_IMAGES: { title: '图片读取权限申请说明', content: '用于从相册读取并选择图片内容。' },
  READ_MEDIA_VIDEO: { title: '视频读取权限申请说明', content: '用于从相册读取并选择视频内容。' },
  READ_MEDIA_AUDIO: { title: '音频读取权限申请说明', content: '用于读取本地音频文件以完成内容导入。' },
  ACCESS_FINE_LOCATION: location,
  ACCESS_COARSE_LOCATION: location,
  ACCESS_BACKGROUND_LOCATION: location,
  READ_CALENDAR: { title: '日历权限申请说明', content: '用于读取日历信息以展示和管理日程提醒。' },
  WRITE_CALENDAR: { title: '日历权限申请说明', content: '用于写入日历日程，帮助创建重要日子提醒。' },
  POST_NOTIFICATIONS: { title: '通知权限申请说明', content: '用于接收消息提醒、日程提醒和重要通知。' },
}

/** The explanation in the banner; undefined while no system dialog is open. */
export const shownExplanation = shallowRef<PermissionExplanation>()

/**
 * REFUSED is 0, just like a missing answer, so `isUndecided` holds for both and the explanation
 * appears again at the next request. -1 counts as decided.
 */
const ANSWER = { GRANTED: 1, REFUSED: 0, REFUSED_FOR_GOOD: -1 } as const
const log = logger('[PermissionListener]')
const keyOf = (permission: string) => `permissionStatus_${permission}` as const
const isUndecided = (permission: string) => !Number(storage.get(keyOf(permission)))

let stopListening: (() => void) | undefined

/** Shows an explanation whenever Android asks for a permission. */
export function startPermissionRequestListener(): void {
  if (stopListening || platform() !== 'android') return
  const stop = permissions.onRequest({
    requested: (names) => log.info('onRequest', names),
    confirmed(names) {
      log.info('onConfirm', names)
      // One text serves the whole request: the first undecided permission that has one. If CAMERA
      // is already granted and RECORD_AUDIO is new, the microphone is explained.
      shownExplanation.value = names
        .filter(isUndecided)
        .map((name) => permissionExplanations[name.replace('android.permission.', '')])
        .find(Boolean)
    },
    completed({ granted, refused, blocked }) {
      log.info('onComplete', { granted, refused, blocked })
      shownExplanation.value = undefined
      const record = (names: string[], answer: number) =>
        names.forEach((name) => storage.set(keyOf(name), answer))
      record(granted, ANSWER.GRANTED)
      record(refused, ANSWER.REFUSED)
      // Stored last, so a name reported as both refused and blocked ends as blocked.
      record(blocked, ANSWER.REFUSED_FOR_GOOD)
    },
  })
  stopListening = () => {
    stop()
    // Once listening has stopped, `completed` can't be relied on to clear an open banner.
    shownExplanation.value = undefined
  }
}

export function stopPermissionRequestListener(): void {
  stopListening?.()
  // Lets a later start listen again, which it refuses while this is set.
  stopListening = undefined
}
