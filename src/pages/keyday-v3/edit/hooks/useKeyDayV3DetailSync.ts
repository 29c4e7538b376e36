import { NOT_FOUND } from '@contract/envelope'
import { KEY_DAY_AI_STATUS, TIME_DIRECTION } from '@contract/key-days'
import { onScopeDispose, ref, watch } from 'vue'
import { followAlarm } from '@/hooks/key-day/alarms'
import type { KeyDayRefreshEvents } from '@/hooks/key-day/useKeyDayV3RefreshEvents'
import { useThisPage } from '@/hooks/useThisPage'
import { retries } from '@/kit/views/retry'
import { fetchKeyDayInfo } from '@/utils/key-day/calls'
import { type KeyDay, normalizeKeyDayId } from '@/utils/key-day/records'
import { showError } from '@/utils/request'
import { confirmOverwriting, confirmSavingAsNew } from '@/utils/save-questions'
import { toastHelper } from '@/utils/toast'
import type { KeyDayEditForm, KeyDayForm } from './useKeyDayV3Form'

const POLL_INTERVAL = 1500
export const NOT_LOADED = '获取详情失败'
export const READING = '智能分析中，请稍后保存'

/** Loads the key day that is edited, and follows it while the service recognises it. */
export function useKeyDayV3DetailSync(
  { form, fillForm, takeOver, noteSeen, beginAnew, hasUnsavedEntries }: KeyDayForm,
  { emitRefresh, onRefreshElsewhere }: KeyDayRefreshEvents,
) {
  const page = useThisPage()
  /** A new key day is ready at once. */
  const loadState = ref<'loading' | 'failed' | 'ready'>('ready')
  /** A text is on its way to the recognition. */
  const isPublishingAi = ref(false)
  /** The service fills in the form. */
  const isAnalyzing = ref(false)
  /** Who leaves meanwhile loses something. */
  const isUnsaved = ref(false)
  /** The service's last question about the key day. */
  const aiAskPlaceholder = ref('')
  let editedId = ''
  /** The form with a sentence that was sent from here, while the service reads it. */
  let asked: KeyDayEditForm | undefined
  let timeDirection: number | undefined
  /** Raised by each request, and when its answer isn't wanted any more. */
  let latest = 0
  let nextPoll: ReturnType<typeof setTimeout> | undefined

  function stopLoading(): void {
    latest++
    clearTimeout(nextPoll)
  }
  onScopeDispose(stopLoading)

  /** Returns undefined if the request failed, false if its answer isn't wanted any more. */
  async function load(): Promise<boolean | undefined> {
    stopLoading()
    const request = latest
    const [error, answer] = await fetchKeyDayInfo(editedId, timeDirection, { isShowToast: false })
    if (request !== latest || !page.isOpen()) return false
    // Deleted on another phone: a save then asks whether it becomes a new one.
    if (error?.code === NOT_FOUND && isAnalyzing.value) return (isAnalyzing.value = false)
    if (!answer?.key_day) return undefined
    const { ai_status } = answer.key_day
    const wasAnalyzing = isAnalyzing.value
    const hasFailed = wasAnalyzing && ai_status === KEY_DAY_AI_STATUS.FAILED
    if (loadState.value !== 'ready') fillForm(answer.key_day)
    else if (ai_status !== KEY_DAY_AI_STATUS.ANALYZING) {
      if (asked) fillForm(answer.key_day, { keepTyped: true })
      else takeOver(answer.key_day)
    }
    // The user can change the sentence and send it again.
    if (hasFailed && asked) restoreForm(asked)
    aiAskPlaceholder.value = answer.ask
    loadState.value = 'ready'
    isAnalyzing.value = ai_status === KEY_DAY_AI_STATUS.ANALYZING
    if (isAnalyzing.value) pollLater()
    else asked = undefined
    if (wasAnalyzing && !isAnalyzing.value) emitRefresh()
    if (hasFailed) toastHelper.showToast({ title: '识别失败' })
    return true
  }

  /** What the service has stored for the sentence stays known. */
  function restoreForm(typed: KeyDayEditForm): void {
    const { id, sessionId, images } = form
    Object.assign(form, typed, { id, sessionId, images })
  }

  const pollLater = () => void (nextPoll = setTimeout(pollKeyDayInfo, POLL_INTERVAL))

  /** Goes on after a failure: the recognition does too. */
  async function pollKeyDayInfo(): Promise<void> {
    if ((await load()) === undefined) pollLater()
  }

  async function loadForm(): Promise<void> {
    loadState.value = 'loading'
    if ((await load()) === undefined) loadState.value = 'failed'
  }
  watch(retries, () => loadState.value === 'failed' && void loadForm())

  function openKeyDay({ id, timeDirection: direction }: { id: string; timeDirection?: unknown }): void {
    editedId = normalizeKeyDayId(id)
    const known = [TIME_DIRECTION.UPCOMING, TIME_DIRECTION.PAST]
    timeDirection = known.find((one) => one === Number(direction))
    isAnalyzing.value = false
    if (editedId) void loadForm()
  }

  onRefreshElsewhere(() => {
    if (form.id && !isAnalyzing.value && loadState.value === 'ready') void load()
  })

  /** Returns false if nothing can be sent now. */
  async function joinWith(stored: KeyDay): Promise<boolean> {
    if (takeOver(stored)) return true
    if (!(await confirmOverwriting())) return false
    noteSeen(stored)
    return joinStored()
  }

  /** Another phone may have changed or deleted the key day. Returns false if nothing can be sent now. */
  async function joinStored(): Promise<boolean> {
    const [error, answer] = await fetchKeyDayInfo(form.id, undefined, { isShowToast: false, retry: true })
    const stored = answer?.key_day
    if (stored?.ai_status === KEY_DAY_AI_STATUS.ANALYZING) return toastHelper.refuse(READING)
    if (stored) return joinWith(stored)
    if (!error) return toastHelper.refuse(NOT_LOADED)
    if (error.code !== NOT_FOUND) {
      showError(error)
      return false
    }
    emitRefresh({ deletedId: form.id })
    followAlarm(form.id)
    if (!(await confirmSavingAsNew())) return false
    beginAnew()
    return true
  }

  /** After a text was sent to the recognition. */
  function followRecognition(id: string): void {
    editedId = id
    asked = { ...form }
    isUnsaved.value = hasUnsavedEntries()
    isAnalyzing.value = true
    void pollKeyDayInfo()
  }

  return {
    ...{ loadState, isPublishingAi, isAnalyzing, isUnsaved, aiAskPlaceholder },
    ...{ openKeyDay, loadForm, joinWith, joinStored, stopLoading, followRecognition },
  }
}

export type KeyDayDetailSync = ReturnType<typeof useKeyDayV3DetailSync>
