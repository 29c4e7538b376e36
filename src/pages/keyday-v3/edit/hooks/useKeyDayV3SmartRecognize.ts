/*
 * Sends the user's sentence and the stored images to the service, then lets the detail sync follow
 * the recognition of the key day it names. The two busy flags belong to that sync and are shared
 * with it, so a tap during publishing or analysis does nothing.
 */
import { expectNewAlarm, followAlarm } from '@/hooks/key-day/alarms'
import type { KeyDayRefreshEvents } from '@/hooks/key-day/useKeyDayV3RefreshEvents'
import * as keyboard from '@/kit/keyboard'
import { publishKeyDay } from '@/utils/key-day/calls'
import { toastHelper } from '@/utils/toast'
import type { KeyDayImages } from './useKeyDayImages'
import type { KeyDayDetailSync } from './useKeyDayV3DetailSync'
import type { KeyDayForm } from './useKeyDayV3Form'

interface Inputs {
  keyDay: KeyDayForm
  images: KeyDayImages
  detail: KeyDayDetailSync
  events: KeyDayRefreshEvents
}

/** Has the service fill in the form from a sentence. What it finds replaces what the user has typed. */
export function useKeyDayV3SmartRecognize({ keyDay, images, detail, events }: Inputs) {
  const { form, categoryId, shouldShowRequiredHints } = keyDay
  const { isPublishingAi, isAnalyzing } = detail

  async function publish(text: string): Promise<void> {
    // A key day that exists already must first be joined with its stored state; if that fails,
    // nothing is published.
    if (form.id && !(await detail.joinStored())) return
    const urls = images.storedImages()
    if (!urls) return
    expectNewAlarm(form.id)
    const [error, answer] = await publishKeyDay({
      text,
      is_private: form.isPrivate ? 1 : 0,
      image_urls: urls.length ? urls : undefined,
      session_id: form.sessionId || undefined,
      category_id: categoryId.value || undefined,
    })
    if (error || !answer) return
    // Comes before the check of the id, so other pages are told even if the service names no key
    // day.
    events.emitRefresh()
    // An existing key day keeps its id if the answer has none; only a new one can end without.
    const id = answer.id || form.id
    if (!id) return toastHelper.showToast({ title: '识别已提交，请稍后刷新' })
    form.id = id
    form.sessionId = answer.session_id || form.sessionId
    followAlarm(id, { mayBeNew: true })
    detail.aiAskPlaceholder.value = ''
    detail.followRecognition(id)
  }

  async function onSmartRecognize(): Promise<void> {
    if (isPublishingAi.value || isAnalyzing.value) return
    keyboard.hide()
    shouldShowRequiredHints.value = true
    if (!images.storedImages()) return
    const text = form.aiText.trim()
    if (!text) return toastHelper.showToast({ title: '请先输入识别内容' })
    // Set before the first await, so a second tap is stopped at the top.
    isPublishingAi.value = true
    detail.stopLoading()
    await publish(text)
    isPublishingAi.value = false
  }

  return { onSmartRecognize }
}
