import { type Ref, ref } from 'vue'
import { followAlarm } from '@/hooks/key-day/alarms'
import { ensureNotifications } from '@/hooks/key-day/notifications'
import { useKeyDayV3RefreshEvents } from '@/hooks/key-day/useKeyDayV3RefreshEvents'
import { useThisPage } from '@/hooks/useThisPage'
import * as keyboard from '@/kit/keyboard'
import { publishKeyDay } from '@/utils/key-day/calls'
import { navigateBackWithFallback } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'

const ASKS_FOR_REMINDER =
  /提醒|提前\s*(?:\d+|[半一二两三四五六七八九十几]+)\s*个?半?(?:分|刻|小时|钟头|天|日|周|星期|礼拜|月)/
/** "提前一天" asks for a notification, "短信提醒我" and "提前下班" don't. */
const asksForNotification = (text: string) =>
  ASKS_FOR_REMINDER.test(text) && !/(短信|电话|闹钟)提醒/.test(text)

interface Inputs {
  /** '' for none. */
  categoryId: Readonly<Ref<string>>
  isPrivate: Readonly<Ref<boolean>>
  /** Called when there is something to send. */
  onSend: () => void
}

/** The sentence from which the service makes a key day. */
export function useSentence({ categoryId, isPrivate, onSend }: Inputs) {
  const page = useThisPage()
  const { emitRefresh } = useKeyDayV3RefreshEvents({ categoryId })
  const aiText = ref('')
  /** Also after a success, until the page has closed. */
  const isPublishing = ref(false)

  /** The lists are told even if the user has left meanwhile. */
  async function publish(text: string): Promise<boolean> {
    const [error, answer] = await publishKeyDay({
      text,
      is_private: isPrivate.value ? 1 : 0,
      category_id: categoryId.value || undefined,
    })
    if (error) return false
    if (answer?.id) followAlarm(answer.id, { mayBeNew: true })
    else toastHelper.showToast({ title: '识别已提交，请稍后刷新' })
    emitRefresh()
    return true
  }

  async function submitAiText(): Promise<void> {
    if (isPublishing.value) return
    keyboard.hide()
    const text = aiText.value.trim()
    if (!text) return toastHelper.showToast({ title: '请先输入识别内容' })
    onSend()
    isPublishing.value = true
    if (!(await page.waitFor('一键分析中...', publish(text)))) return void (isPublishing.value = false)
    if (asksForNotification(text)) await ensureNotifications()
    page.leave(navigateBackWithFallback, {})
  }

  return { aiText, isPublishing, submitAiText }
}
