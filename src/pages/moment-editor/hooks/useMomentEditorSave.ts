import type { MomentSaveRequest } from '@contract/moments'
import { ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import * as keyboard from '@/kit/keyboard'
import { requestMomentDetail, saveMoment } from '@/utils/moment/calls'
import type { Moment } from '@/utils/moment/records'
import {
  findSentMoment,
  hasSameContent,
  labelsOf,
  type SentMoment,
  toSentMoment,
} from '@/utils/moment/sent-moment'
import { announceGone } from '@/utils/moment/story-changes'
import { navigateBackWithFallback } from '@/utils/navigation'
import { confirmOverwriting, confirmSavingAsNew, confirmUpdatingSaved } from '@/utils/save-questions'
import { stripLoneSurrogates } from '@/utils/text'
import { toastHelper } from '@/utils/toast'
import type { MomentForm } from './useMomentForm'
import type { useMomentMedia } from './useMomentMedia'
import type { useSafetyCopy } from './useSafetyCopy'

const LEAVE_DELAY = 600

const idsOf = (items: { id: string }[]) => items.map(({ id }) => id).sort()

/** All that a save writes. */
const versionOf = ({ title, content, media, is_public, is_featured, moment_time, ...moment }: Moment) =>
  JSON.stringify([
    ...[title, content, media, is_public, is_featured, moment_time],
    ...[idsOf(moment.tags), idsOf(moment.topics), moment.location?.name, moment.location?.address],
  ])

/** Saves the moment, tells the pages that show it, and leaves. */
export function useMomentEditorSave(
  { form, isPublic, editedId, moment: loadedMoment, hasContent, loadState, loadMoment, ...draft }: MomentForm,
  { storedMedia, isAnyRunning, retryMedia }: ReturnType<typeof useMomentMedia>,
  safetyCopy: ReturnType<typeof useSafetyCopy>,
  finishSpeech: () => Promise<unknown>,
) {
  const page = useThisPage()
  /** Also after a save, until the page has closed. */
  const isSaving = ref(false)

  /** Changes whose answers were lost. */
  let unansweredChanges: SentMoment[] = []
  const isOwnChange = (stored: Moment) =>
    unansweredChanges.some((sent) => hasSameContent(toSentMoment(stored), sent))

  /** Returns the id, or undefined after an error. */
  async function send(moment: MomentSaveRequest): Promise<string | undefined> {
    if (!moment.id) return sendNew(moment)
    const answer = await askForStored()
    if (answer === 'stop') return undefined
    if (answer === 'new') {
      const media = withoutStored(moment.media)
      if (hasContent.value) return sendNew({ ...moment, id: undefined, media })
      toastHelper.showToast({ title: '原有的照片和视频已随内容删除' })
      return undefined
    }
    const [earlier, sent] = [unansweredChanges, toSentMoment(moment)]
    unansweredChanges = [...earlier, sent]
    const [error, id] = await saveMoment(moment)
    if (error?.code !== 0) unansweredChanges = error ? earlier : []
    return error ? undefined : id
  }

  /** The user gives up a change that may have arrived. Returns false if it may still be there. */
  async function withdrawChange(): Promise<boolean> {
    if (!unansweredChanges.length) return true
    const id = editedId.value
    const [error, stored] = await requestMomentDetail(id, { isShowToast: false })
    if (!stored) return error?.code === 404
    if (!isOwnChange(stored)) return true
    const { tags, topics, location, ...before } = loadedMoment.value!
    // The service has deleted the files of removed photos.
    const kept = toSentMoment(stored).media
    if (toSentMoment(before).media.some((url) => !kept.includes(url))) {
      void announce(id, true)
      return false
    }
    const [failure] = await saveMoment({
      id,
      ...{ title: before.title, content: before.content, media: before.media },
      ...{ is_public: before.is_public, is_featured: before.is_featured },
      ...{ is_plain_content: before.is_plain_content, moment_time: before.moment_time },
      ...(location && { location }),
      ...labelsOf(tags, topics),
    })
    await announce(id, true)
    return !failure
  }

  /** The note in the draft outlives the phone's battery. */
  async function sendNew(moment: MomentSaveRequest): Promise<string | undefined> {
    const sent = toSentMoment(moment)
    const stored = form.unanswered ? await findSentMoment(form.unanswered) : false
    if (stored === undefined) return undefined
    const isThisOne =
      stored &&
      (draft.isSentHere.value || hasSameContent(toSentMoment(stored), sent) || (await confirmUpdatingSaved()))
    const id = isThisOne ? stored.id : undefined
    form.unanswered = { ...sent, id }
    // What an earlier visit has saved is never withdrawn.
    draft.isSentHere.value ||= !id
    safetyCopy.write()
    const [error, savedId] = await saveMoment({ ...moment, id })
    if (error && error.code !== 0 && !id) form.unanswered = undefined
    return error ? undefined : savedId
  }

  /** Another phone may have changed or deleted the moment meanwhile. */
  async function askForStored(): Promise<'replace' | 'new' | 'stop'> {
    const [error, stored] = await requestMomentDetail(editedId.value, { isShowToast: true })
    if (stored) {
      const isOwnVersion = versionOf(stored) === versionOf(loadedMoment.value!) || isOwnChange(stored)
      return isOwnVersion || (await confirmOverwriting()) ? 'replace' : 'stop'
    }
    if (error?.code !== 404) return 'stop'
    announceGone(editedId.value)
    if (!(await confirmSavingAsNew())) return 'stop'
    editedId.value = ''
    return 'new'
  }

  /** The pictures of a deleted moment are gone with it. */
  function withoutStored({ image_urls = [], videos = [] }: MomentSaveRequest['media']) {
    const { media } = loadedMoment.value!
    const gone = new Set([...media.image_urls, ...media.videos.map(({ url }) => url)])
    form.selectedMedia = form.selectedMedia.filter(({ url }) => !gone.has(url))
    return {
      image_urls: image_urls.filter((url) => !gone.has(url)),
      videos: videos.filter(({ url = '' }) => !gone.has(url)),
    }
  }

  function refuse(reason: string): false {
    toastHelper.showToast({ title: reason })
    return false
  }

  async function onSave(): Promise<void> {
    if (isSaving.value) return
    keyboard.hide()
    isSaving.value = true
    const isSaved = await page.waitFor('保存中', finishSpeech().then(save))
    if (!isSaved) isSaving.value = false
  }

  /** Returns true if the moment is saved. */
  async function save(): Promise<boolean> {
    if (!page.isOpen()) return false
    if (loadState.value !== 'ready') {
      void loadMoment()
      return false
    }
    if (!hasContent.value) return refuse('请输入内容或添加媒体')
    if (isAnyRunning()) return refuse('媒体正在上传中，请稍候')
    const media = storedMedia()
    if (!media) {
      retryMedia()
      return refuse('部分媒体上传失败，正在重新上传')
    }

    const { title, content, isFeatured, locationInfo, momentTime, selectedTags, selectedTopics } = form
    const wasEdited = editedId.value !== ''
    const id = await send({
      ...(wasEdited && { id: editedId.value }),
      ...{
        title: stripLoneSurrogates(title),
        content: stripLoneSurrogates(content),
        media,
        is_public: isPublic.value,
        is_plain_content: true,
        is_featured: isFeatured,
      },
      ...(locationInfo && !locationInfo.hide_location && { location: locationInfo }),
      ...labelsOf(selectedTags, selectedTopics),
      moment_time: momentTime,
    })
    if (!id) return false

    void announce(id, wasEdited)
    bus.emit('refreshStoryList')
    safetyCopy.end()
    draft.clearDraft()
    toastHelper.showToast({ title: '保存成功', icon: 'success', duration: 500 })
    setTimeout(() => page.leave(navigateBackWithFallback, {}), LEAVE_DELAY)
    return true
  }

  /** Pages that show the moment get what the service has now. Only public moments stand in the feeds. */
  async function announce(id: string, wasEdited: boolean): Promise<void> {
    if (wasEdited && !isPublic.value) bus.emit('storyFeedMomentPatched', { action: 'delete', id })
    const [, moment] = await requestMomentDetail(id, { isShowToast: false })
    if (!moment) return
    if (wasEdited) bus.emit('updateShortNote', moment)
    const action = wasEdited ? 'update' : 'create'
    if (moment.is_public) bus.emit('storyFeedMomentPatched', { action, id, moment })
  }
  return { isSaving, onSave, withdrawChange }
}
