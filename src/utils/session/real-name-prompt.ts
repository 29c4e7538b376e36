import { askPlugin } from '@/kit/ask-plugin'
import { guardedNavigateTo, type PageUrl, pageUrl } from '@/utils/navigation'

const TARGET: PageUrl = '/pages/login/realname'
const TEXTS = {
  title: '提示',
  content: '我们是真实的实名社区哦，相关操作需要实名，是否马上实名认证？',
  confirmText: '确认',
  cancelText: '取消',
}
const open = (url: PageUrl) => guardedNavigateTo({ url, animationType: 'fade-in', scope: 'app' })

/** Asks in the phone's dialog, or on a page of the app if the phone has none. */
export async function askForRealName(): Promise<void> {
  const answer = await askPlugin('UniConfirmDialogModule', 'showConfirm', [TEXTS], Infinity)
  if (!answer) open(pageUrl('pages/common/GlobalConfirmDialog', { ...TEXTS, targetUrl: TARGET }))
  else if (answer.confirmed) open(TARGET)
}
