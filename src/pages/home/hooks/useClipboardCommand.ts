import { shallowRef } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import { clipboard } from '@/kit/clipboard'
import { areLayersAllowed, isFree, openLayer } from '@/kit/layers'
import { onShow } from '@/kit/pages'
import { checkInheritCode } from '@/utils/inheritance'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import { NO_ANSWER } from '@/utils/request'
import { toastHelper } from '@/utils/toast'

const CODE = /VNKEY([\w-]{64})/
/** How often to look whether a sheet or dialog above the page has closed, in ms. */
const TURN_DELAY = 200
const ignore = () => undefined

/**
 * Finds an heir's code that the user has copied from a message, and tells whose memories it opens. Looks once at the
 * start and after each return of the app, as soon as this page is in front and the app unlocked. Browsers that would
 * ask the user first are asked at the next tap.
 */
export function useClipboardCommand() {
  const { isInFront, showInTurn, waitFor, leave } = useThisPage()
  /** Who left them, and the code. */
  const command = shallowRef<{ code: string; name: string; avatar: string }>()
  let isDue = true
  let isBusy = false
  const canAsk = () => isInFront() && isFree() && areLayersAllowed()

  async function checkClipboard({ isTap = false } = {}): Promise<void> {
    if (!isDue || isBusy || !canAsk()) return
    isBusy = true
    if (isTap || (await clipboard.canReadUnasked())) await read()
    isBusy = false
  }

  async function read(): Promise<void> {
    isDue = false
    const [, code] = CODE.exec((await clipboard.read().catch(ignore)) ?? '') ?? []
    if (!code) return
    const answer = canAsk() ? await askConsent() : undefined
    if (!answer?.confirm && !answer?.isDeclined) {
      // Closed by the user, it comes at the next return. Closed by the lock, or not asked at all, it comes in its turn.
      isDue = !canAsk()
      return void setTimeout(checkInTurn)
    }
    // Without an answer of the service the code stays, and is offered again.
    if (answer.confirm && !(await lookUp(code))) return void (isDue = true)
    await clipboard.write('').catch(ignore)
  }

  const askConsent = () =>
    toastHelper.showModal({
      title: '允许外部粘贴',
      content: '检测到来自外部的继承码，是否允许粘贴并继续处理？',
      confirmText: '允许',
      cancelText: '暂不',
    })

  /** Returns whether the service has answered. */
  async function lookUp(code: string): Promise<boolean> {
    // Nothing else comes between the question and its answer.
    const endLayer = openLayer({})
    const answer = await waitFor('加载中...', checkInheritCode(code))
    endLayer()
    // The page has closed, or the session has ended.
    if (!answer || answer[0]?.isHandled) return false
    const [error, owner] = answer
    if (owner) showInTurn(() => (command.value = { code, ...owner }))
    if (!error) return true
    const isAnswered = error.code !== NO_ANSWER
    const refusal = error.message || '口令已失效或不正确'
    toastHelper.showToast({ title: isAnswered ? refusal : '网络开小差了' })
    return isAnswered
  }

  /** The code is forgotten only when its page has opened. */
  function handleCommand(): void {
    const url = pageUrl('pages/inherit-verify/index', { code: command.value!.code })
    leave(guardedNavigateTo, { url, success: closeCommandModal })
  }
  const closeCommandModal = () => void (command.value = undefined)

  let turn: ReturnType<typeof setTimeout> | undefined
  /** Waits for what lies above this page, but not while another page covers it: `onShow` comes after that. */
  function checkInTurn(): void {
    clearTimeout(turn)
    if (!isDue || !isInFront()) return
    if (canAsk()) void checkClipboard()
    else turn = setTimeout(checkInTurn, TURN_DELAY)
  }
  onShow(checkInTurn)
  // `onShow` follows at each return.
  bus.on('app:enter-foreground', () => (isDue = true))

  return { command, checkClipboard, handleCommand, closeCommandModal }
}
