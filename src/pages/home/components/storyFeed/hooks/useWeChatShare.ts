import { files } from '@/kit/files'
import { logger } from '@/kit/log'
import { compressImage } from '@/kit/media'
import { onHide, onShow } from '@/kit/pages'
import { share, type SharedPicture } from '@/kit/share'
import { platform } from '@/kit/system'
import { withPickerGuard } from '@/store/modules/app-lock'
import { toastHelper } from '@/utils/toast'

const QUALITY = 75
/** WeChat doesn't always answer. */
const MAX_WAIT = 20_000
const log = logger('[WXShareDebug]')

/** Sends pictures to WeChat. */
export function useWeChatShare(exportPicture: () => Promise<string>, buildSummary: () => string) {
  /** Pictures that wait for an answer. */
  const attempts = new Set<{ hasLeft: boolean; end: () => void }>()

  onHide(() => attempts.forEach((attempt) => (attempt.hasLeft = true)))
  onShow(() => {
    // iOS tells the outcome only after the return.
    if (platform() === 'ios') return
    attempts.forEach(({ hasLeft, end }) => hasLeft && end())
  })

  async function shareToWeChat(scene: SharedPicture['scene']): Promise<void> {
    const providers = await share.providers().catch((): string[] => [])
    if (!providers.includes('weixin')) {
      toastHelper.showToast({ title: '当前应用未配置微信分享，请先填写 manifest 微信 key' })
      return
    }
    const poster = await exportPicture()
    if (!poster) return
    const path = await compressImage({ path: poster, quality: QUALITY }).catch(() => poster)
    const image = platform() === 'ios' ? path : `file://${files.toAbsolute(path)}`
    const picture = { provider: 'weixin', scene, image, summary: buildSummary() } as const
    log.plain('share to', scene, 'with a summary of', picture.summary.length, 'characters')
    await sendOrGiveUp(picture)
  }

  /** Ends with the answer, with the return to this page, or after a while. A late answer is still reported. */
  function sendOrGiveUp(picture: SharedPicture): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer)
        attempts.delete(attempt)
        resolve()
      }
      const timer = setTimeout(end, MAX_WAIT)
      const attempt = { hasLeft: false, end }
      attempts.add(attempt)
      withPickerGuard(() => share.send(picture))
        .then(() => log.plain('sent'), tellFailure)
        .finally(end)
    })
  }

  function tellFailure({ message }: Error): void {
    log.warn('WeChat share failed:', message)
    toastHelper.showToast({ title: /cancel/i.test(message) ? '已取消分享' : '微信分享失败，请稍后重试' })
  }

  return { shareToWeChat }
}
