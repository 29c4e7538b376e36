import { type KeyDayUpdateRequest, REMINDER_TYPE } from '@contract/key-days'
import { computed, onScopeDispose, ref } from 'vue'
import { deleteWithAlarm, expectNewAlarm, hasAlarm, retryAlarms, writeAlarm } from '@/hooks/key-day/alarms'
import { ensureNotifications } from '@/hooks/key-day/notifications'
import type { KeyDayRefreshEvents } from '@/hooks/key-day/useKeyDayV3RefreshEvents'
import { useThisPage } from '@/hooks/useThisPage'
import * as keyboard from '@/kit/keyboard'
import { fetchAllKeyDays, updateKeyDay } from '@/utils/key-day/calls'
import type { KeyDay } from '@/utils/key-day/records'
import { navigateBackWithFallback } from '@/utils/navigation'
import { NO_ANSWER } from '@/utils/request'
import { toastHelper } from '@/utils/toast'
import type { KeyDayImages } from './useKeyDayImages'
import { type KeyDayDetailSync, NOT_LOADED, READING } from './useKeyDayV3DetailSync'
import type { KeyDayForm } from './useKeyDayV3Form'

/** All that the user wrote must be the same: other key days may have the same title and date. */
function isSameKeyDay(keyDay: KeyDay, sent: KeyDayUpdateRequest): boolean {
  const wordsOf = ({
    title,
    content,
    location,
    start_time,
    type,
    image_urls,
  }: KeyDay | KeyDayUpdateRequest) => JSON.stringify([title, content, location, start_time, type, image_urls])
  return wordsOf(keyDay) === wordsOf(sent)
}

interface Inputs {
  keyDay: KeyDayForm
  images: KeyDayImages
  detail: KeyDayDetailSync
  events: KeyDayRefreshEvents
}

/** Saves or deletes the key day, tells the pages that show it, and leaves. */
export function useKeyDayV3Save({ keyDay, images, detail, events }: Inputs) {
  const { form, hasReminder, isSchedule, shouldShowRequiredHints, buildUpdateRequest } = keyDay
  const page = useThisPage()
  /** Also after a save, until the page has closed. */
  const isSaving = ref(false)
  /** A new key day whose save had no answer: the service may have it already. */
  let unanswered: KeyDayUpdateRequest | undefined

  let alarm: 'done' | 'failed' | 'asked' = 'done'
  let isAlarmUnsure = false
  onScopeDispose(() => isAlarmUnsure && retryAlarms())
  /** A save had no answer: the service may have another date than the phone's alarm. */
  function followAlarmLater(request: KeyDayUpdateRequest): void {
    expectNewAlarm(request.id, { mayBeNew: hasAlarm(request) })
    isAlarmUnsure = true
    if (!page.isOpen()) retryAlarms()
  }

  function leave(message: string): void {
    detail.stopLoading()
    if (alarm === 'failed') toastHelper.showToast({ title: '已保存，但闹钟未设置' })
    else if (alarm === 'done') toastHelper.showToast({ title: message, icon: 'success' })
    page.leave(navigateBackWithFallback, {})
  }

  /** What the user still has to fill in; '' for nothing. */
  const missing = computed(() => (!form.title.trim() ? '请输入标题' : !form.date ? '请选择时间' : ''))

  /** Tells the user what is missing. */
  function isComplete(): boolean {
    shouldShowRequiredHints.value = true
    if (missing.value) return toastHelper.refuse(missing.value)
    if (!images.storedImages()) return false
    const isReversed = isSchedule.value && form.endDate && new Date(form.endDate) < new Date(form.date)
    return isReversed ? toastHelper.refuse('结束时间不能早于开始时间') : true
  }

  /** A new key day if the service has it, false if not, undefined if that can't be found out. */
  async function findStored(sent: KeyDayUpdateRequest, isShowToast: boolean) {
    const keyDays = await fetchAllKeyDays(sent.is_private === 1, { isShowToast })
    return keyDays && (keyDays.find((stored) => isSameKeyDay(stored, sent)) ?? false)
  }

  /** Looks for a new key day whose save had no answer. Returns false if that can't be found out. */
  async function findUnanswered(): Promise<boolean> {
    if (!unanswered) return true
    const stored = await findStored(unanswered, true)
    if (stored === undefined) return false
    return !stored || detail.joinWith(stored)
  }

  /** The others are told even if the user has left meanwhile. */
  async function send(): Promise<boolean> {
    const isReady = await (form.id ? detail.joinStored() : findUnanswered())
    if (!isReady) return false
    const request = buildUpdateRequest()
    const [error] = await updateKeyDay(request, { isShowToast: true })
    const isLost = error?.code === NO_ANSWER
    if (isLost) {
      keyDay.noteSent()
      if (request.id) followAlarmLater(request)
    }
    unanswered = isLost && !request.id ? request : undefined
    if (error) return false
    events.emitRefresh({ saved: request })
    // The service doesn't name a new key day.
    const created = !request.id && hasAlarm(request) && (await findStored(request, false))
    alarm = await writeAlarm(request.id || (created ? created.id : ''), request)
    return true
  }

  async function save(): Promise<boolean> {
    if (!isComplete()) return false
    const needsNotifications = hasReminder.value && form.reminderTypes.includes(REMINDER_TYPE.OFFLINE_PUSH)
    if (needsNotifications && !(await ensureNotifications()))
      return toastHelper.refuse('未保存：请开启通知权限，或改选其他提醒方式')
    return (await page.waitFor('保存中', send())) ?? false
  }

  async function onSave(): Promise<void> {
    if (isSaving.value) return
    keyboard.hide()
    if (detail.loadState.value !== 'ready') {
      toastHelper.showToast({ title: NOT_LOADED })
      return detail.loadForm()
    }
    if (detail.isPublishingAi.value || detail.isAnalyzing.value)
      return toastHelper.showToast({ title: READING })
    isSaving.value = true
    if (await save()) leave('保存成功')
    else isSaving.value = false
  }

  async function remove(id: string): Promise<boolean> {
    const isGone = await deleteWithAlarm(id)
    if (isGone) events.emitRefresh({ deletedId: id })
    return isGone
  }

  async function onDeleteConfirm(): Promise<void> {
    if (!form.id || isSaving.value) return
    isSaving.value = true
    detail.stopLoading()
    const isDeleted = await page.waitFor('删除中...', remove(form.id))
    if (isDeleted) return leave('删除成功')
    isSaving.value = false
    if (isDeleted === false) toastHelper.showToast({ title: '删除失败' })
  }

  return { isSaving, missing, onSave, onDeleteConfirm }
}
