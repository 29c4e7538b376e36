import { NOT_FOUND } from '@contract/envelope'
import { type KeyDayUpdateRequest, REMINDER_TYPE } from '@contract/key-days'
import { computed, ref } from 'vue'
import { deleteWithAlarm, hasAlarm, writeAlarm } from '@/hooks/key-day/alarms'
import type { KeyDayRefreshEvents } from '@/hooks/key-day/useKeyDayV3RefreshEvents'
import { ensurePermission } from '@/hooks/permission'
import { useThisPage } from '@/hooks/useThisPage'
import * as keyboard from '@/kit/keyboard'
import { fetchAllKeyDays, updateKeyDay } from '@/utils/key-day/calls'
import type { KeyDay } from '@/utils/key-day/records'
import { navigateBackWithFallback } from '@/utils/navigation'
import { confirmSavingAsNew } from '@/utils/save-questions'
import { toastHelper } from '@/utils/toast'
import type { KeyDayImages } from './useKeyDayImages'
import type { KeyDayDetailSync } from './useKeyDayV3DetailSync'
import type { KeyDayForm } from './useKeyDayV3Form'

const NOTIFICATION_REQUEST = [
  'push',
  '通知权限申请',
  '当前提醒方式包含离线通知，请先开启通知权限，以免错过重要日子的提醒。',
] as const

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
  function leave(message: string): void {
    detail.stopLoading()
    if (alarm === 'failed') toastHelper.showToast({ title: '已保存，但闹钟未设置' })
    else if (alarm === 'done') toastHelper.showToast({ title: message, icon: 'success' })
    page.leave(navigateBackWithFallback, {})
  }

  /** What the user still has to fill in; '' for nothing. */
  const missing = computed(() => (!form.title.trim() ? '请输入标题' : !form.date ? '请选择时间' : ''))

  /** The stored images, or undefined after telling the user what is missing. */
  function validateBeforeSave(): string[] | undefined {
    shouldShowRequiredHints.value = true
    if (missing.value) return void toastHelper.showToast({ title: missing.value })
    const urls = images.storedImages()
    if (urls && isSchedule.value && form.endDate && new Date(form.endDate) < new Date(form.date))
      return void toastHelper.showToast({ title: '结束时间不能早于开始时间' })
    return urls
  }

  /** The id of a new key day; '' if the service doesn't have it, undefined if that can't be found out. */
  async function findStored(sent: KeyDayUpdateRequest, isShowToast: boolean): Promise<string | undefined> {
    const keyDays = await fetchAllKeyDays(sent.is_private === 1, { isShowToast })
    return keyDays && (keyDays.find((keyDay) => isSameKeyDay(keyDay, sent))?.id ?? '')
  }

  /** The others are told even if the user has left meanwhile. */
  async function send(urls: string[]): Promise<boolean> {
    const knownId = form.id || (unanswered ? await findStored(unanswered, true) : '')
    if (knownId === undefined) return false
    form.id = knownId
    const request = buildUpdateRequest(urls)
    let [error] = await updateKeyDay(request, { isShowToast: true })
    if (error?.code === NOT_FOUND && request.id) {
      events.emitRefresh({ deletedId: request.id })
      if (!(await confirmSavingAsNew())) return false
      form.id = request.id = ''
      ;[error] = await updateKeyDay(request, { isShowToast: true })
    }
    unanswered = !request.id && error?.code === 0 ? request : undefined
    if (error) return false
    events.emitRefresh()
    // The service doesn't name a new key day.
    const isNewWithAlarm = !request.id && hasAlarm(request)
    alarm = await writeAlarm(
      request.id || (isNewWithAlarm && (await findStored(request, false))) || '',
      request,
    )
    return true
  }

  async function save(): Promise<boolean> {
    const urls = validateBeforeSave()
    if (!urls) return false
    const needsNotifications = hasReminder.value && form.reminderTypes.includes(REMINDER_TYPE.OFFLINE_PUSH)
    if (needsNotifications && !(await ensurePermission(...NOTIFICATION_REQUEST))) {
      toastHelper.showToast({ title: '未保存：请开启通知权限，或改选其他提醒方式' })
      return false
    }
    return (await page.waitFor('保存中', send(urls))) ?? false
  }

  async function onSave(): Promise<void> {
    if (isSaving.value) return
    keyboard.hide()
    if (detail.loadState.value !== 'ready') {
      toastHelper.showToast({ title: '获取详情失败' })
      return detail.loadForm()
    }
    if (detail.isPublishingAi.value || detail.isAnalyzing.value)
      return toastHelper.showToast({ title: '智能分析中，请稍后保存' })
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
