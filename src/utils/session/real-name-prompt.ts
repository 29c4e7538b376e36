import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'
import { guardedNavigateTo, type PageUrl, pageUrl } from '@/utils/navigation'

const TARGET: PageUrl = '/pages/login/realname'
const TEXTS = {
  title: '提示',
  content: '我们是真实的实名社区哦，相关操作需要实名，是否马上实名认证？',
  confirmText: '确认',
  cancelText: '取消',
}
const log = logger('[RealName]')
const open = (url: PageUrl) => guardedNavigateTo({ url, animationType: 'fade-in', scope: 'app' })

/** Asks in the phone's own dialog, or on a page of ours where it has none. */
export function askForRealName(): void {
  try {
    const dialog = plugin('UniConfirmDialogModule')
    if (dialog) {
      dialog.showConfirm(TEXTS, ({ confirmed }) => {
        if (confirmed) open(TARGET)
      })
      return
    }
  } catch (error) {
    log.warn('the confirm dialog fails:', error)
  }
  open(pageUrl('pages/common/GlobalConfirmDialog', { ...TEXTS, targetUrl: TARGET }))
}
