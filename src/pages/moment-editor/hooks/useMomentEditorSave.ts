import { NOT_FOUND } from '@contract/envelope'
import { ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import * as keyboard from '@/kit/keyboard'
import { pause } from '@/kit/pause'
import { withTimeout } from '@/kit/with-timeout'
import { useUserStore } from '@/store/modules/user'
import { publishedNow } from '@/utils/moment'
import { requestMomentDetail, saveMoment, updateMomentPublic } from '@/utils/moment/calls'
import { toMoment, toSaveRequest } from '@/utils/moment/fields'
import type { Moment } from '@/utils/moment/records'
import { findSentMoment, hasSameContent, type SentMoment, toSentMoment } from '@/utils/moment/sent-moment'
import { announceGone } from '@/utils/moment/story-changes'
import { navigateBackWithFallback } from '@/utils/navigation'
import { readAuthor } from '@/utils/people'
import { NO_ANSWER } from '@/utils/request'
import { confirmOverwriting, confirmSavingAsNew, confirmUpdatingSaved } from '@/utils/save-questions'
import { stopwatch } from '@/utils/time-window'
import { toastHelper } from '@/utils/toast'
import { isStored } from '@/utils/upload-media-item'
import type { MomentForm } from './useMomentForm'
import type { useMomentMedia } from './useMomentMedia'

const LEAVE_DELAY = 600
/** How long to look for what became of a save before the user is told that it may have arrived, in ms. */
const CHECK_TIME = 4000
/**
 * A story that was given up is hidden again and again until that succeeds, but not for longer than this, in ms: later the
 * user may have published it himself.
 */
const [HIDING_TIME, HIDING_PAUSE] = [120_000, 3000]

/** Saves the moment, tells the pages that show it, and leaves. */
export function useMomentEditorSave(
  moment: MomentForm,
  { isAnyRunning, retryMedia }: ReturnType<typeof useMomentMedia>,
  finishSpeech: () => Promise<unknown>,
) {
  const { form, written, isPublic, editedId, loadState, hasContent, drafts } = moment
  const page = useThisPage()
  const user = useUserStore()
  const session = user.getSession()
  /** Also after a save, until the page has closed. */
  const isSaving = ref(false)
  /** What the service had before the save. */
  let storedBefore: Moment | undefined
  /** Those without an answer. That of a new moment has no id. */
  const lostSaves: { id?: string; isPublic: boolean; sent: SentMoment }[] = []
  /** False if an earlier visit has sent the new moment: the user may have found it meanwhile. */
  const isCreatedHere = () => lostSaves.some(({ id }) => !id)
  /** A private moment may be public by now, because its author has published it. */
  const isPublishedHere = () => lostSaves.some((lost) => !lost.id && lost.isPublic)

  const hasWritten = () => hasContent.value || toastHelper.refuse('请输入内容或添加媒体')

  /** Returns false if what is written can't be saved over what the service has. */
  async function joinWith(stored: Moment): Promise<boolean> {
    storedBefore = stored
    const [versions, fields] = [moment.versions.value, { ...form }]
    if (moment.takeOver(stored)) return hasWritten()
    if (await confirmOverwriting()) return joinStored(stored.id)
    // As before the question, so that the next try asks again.
    moment.versions.value = versions
    Object.assign(form, fields)
    return false
  }

  /** Another phone may have changed or deleted the stored moment. Returns false if it can't be saved now. */
  async function joinStored(id: string): Promise<boolean> {
    const [error, stored] = await requestMomentDetail(id, { isShowToast: true })
    if (stored) return joinWith(stored)
    if (error?.code !== NOT_FOUND) return false
    announceGone(id)
    if (!(await confirmSavingAsNew())) return false
    moment.becomeNew()
    return hasContent.value || toastHelper.refuse('原有的照片和视频已随内容删除')
  }

  /** Looks for a new moment whose save had no answer. Returns false if that can't be found out. */
  async function findUnanswered(): Promise<boolean> {
    if (!form.unanswered) return true
    const stored = await findSentMoment(form.unanswered)
    if (stored === undefined) return false
    if (!stored) {
      form.unanswered = undefined
      return true
    }
    const isKnown =
      isCreatedHere() || hasSameContent(toSentMoment(stored), toSentMoment(toSaveRequest(written())))
    const isThisOne = isKnown || (await confirmUpdatingSaved())
    if (isThisOne === undefined) return false
    form.unanswered = isThisOne ? toSentMoment(stored) : undefined
    if (isThisOne) return (await joinWith(stored)) && (isKnown || joinStored(stored.id))
    // `findSentMoment` tells moments with the same photos apart by their time.
    if (form.momentTime === stored.moment_time) form.momentTime++
    return true
  }

  /** Returns the id, or undefined after an error. */
  async function send(): Promise<string | undefined> {
    const id = editedId.value || form.unanswered?.id
    const [fields, noteBefore] = [written(), form.unanswered]
    const request = { ...toSaveRequest(fields), id, is_public: isPublic.value }
    const sent = toSentMoment(request)
    if (!editedId.value) {
      // Stored before sending, because the phone may end the app meanwhile.
      form.unanswered = sent
      drafts.write()
    }
    const [error, savedId] = await saveMoment(request)
    if (!error) return savedId
    if (error.code === NO_ANSWER) {
      lostSaves.push({ id, isPublic: request.is_public, sent })
      moment.versions.value = { ...moment.versions.value, sent: fields }
    } else form.unanswered = noteBefore
    return undefined
  }

  /** Returns true if the moment is saved. */
  async function save(): Promise<boolean> {
    if (!page.isOpen()) return false
    if (loadState.value !== 'ready') {
      void moment.loadMoment()
      return false
    }
    if (!hasWritten()) return false
    if (isAnyRunning()) return toastHelper.refuse('媒体正在上传中，请稍候')
    if (!written().selectedMedia.every(isStored)) {
      retryMedia()
      return toastHelper.refuse('部分媒体上传失败，正在重新上传')
    }
    const isReady = await (editedId.value ? joinStored(editedId.value) : findUnanswered())
    const id = isReady && (await send())
    if (!id) return false

    announce(id)
    bus.emit('refreshStoryList')
    drafts.remove()
    toastHelper.showToast({ title: '保存成功', icon: 'success', duration: 500 })
    setTimeout(() => page.leave(navigateBackWithFallback, {}), LEAVE_DELAY)
    return true
  }

  async function onSave(): Promise<void> {
    if (isSaving.value) return
    keyboard.hide()
    isSaving.value = true
    const isSaved = await page.waitFor('保存中', finishSpeech().then(save))
    if (!isSaved) isSaving.value = false
  }

  /**
   * Pages that show the moment get what was saved. Asking the service would be late: the user may have changed it again
   * by then. Only public moments stand in the feeds.
   */
  function announce(id: string): void {
    const before = storedBefore?.id === id ? storedBefore : authorAndDates()
    const saved = toMoment(written(), { ...before, id, is_public: isPublic.value })
    const wasEdited = id === editedId.value
    bus.emit('updateShortNote', saved)
    if (saved.is_public)
      bus.emit('storyFeedMomentPatched', { action: wasEdited ? 'update' : 'create', id, moment: saved })
    else if (wasEdited) bus.emit('storyFeedMomentPatched', { action: 'delete', id })
  }

  /** Of a new moment. */
  function authorAndDates(): Partial<Moment> {
    const { id, username, real_name, avatar, gender, display_profiles } = user.userInfo ?? {}
    const dates = publishedNow()
    return {
      ...dates,
      created_at: dates.published_at,
      user: readAuthor({ id, username: real_name || username, avatar, gender, display_profiles }),
    }
  }

  /** Whether the service may have something that the user hasn't seen saved. */
  const mayHaveArrived = () => lostSaves.length > 0

  /** What may have arrived stays, and the user is told. Only a new story is hidden. */
  async function giveUp(): Promise<void> {
    const isAsBefore = editedId.value ? !mayHaveArrived() : await withTimeout(hideNew(), CHECK_TIME, false)
    if (!isAsBefore) toastHelper.showToast({ title: '网络异常，内容可能已保存', duration: 2500, mask: false })
  }

  /**
   * Nobody else may read a new story that its author has thrown away. Returns whether the service is as before the lost
   * save.
   */
  async function hideNew(age = stopwatch()): Promise<boolean> {
    if (!form.unanswered) return true
    const stored = await findSentMoment(form.unanswered, false)
    if (stored === undefined) void hideLater(age)
    if (!stored) return stored === false
    const { id } = stored
    const found = toSentMoment(stored)
    // Else it is from an earlier visit, or another phone has gone on with it.
    const isOwn = isPublishedHere() && lostSaves.some(({ sent }) => hasSameContent(found, sent))
    if (stored.is_public && isOwn) {
      const [error] = await updateMomentPublic(id, false)
      if (error) void hideLater(age)
      else {
        bus.emit('storyFeedMomentPatched', { action: 'delete', id })
        bus.emit('refreshStoryList')
      }
    }
    return false
  }

  /** Also if the page has closed, but never for the next user of the phone. */
  async function hideLater(age: () => number): Promise<void> {
    if (!isPublishedHere()) return
    await pause(HIDING_PAUSE)
    if (age() < HIDING_TIME && user.getSession() === session) void hideNew(age)
  }

  return { isSaving, onSave, mayHaveArrived, giveUp }
}
