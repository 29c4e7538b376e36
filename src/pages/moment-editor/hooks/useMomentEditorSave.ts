import { type MomentSaveRequest, PSEUDO_TAG } from '@contract/moments'
import { ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import * as keyboard from '@/kit/keyboard'
import { requestMomentDetail, saveMoment } from '@/utils/moment/calls'
import type { Moment } from '@/utils/moment/records'
import { findSentMoment, toSentMoment } from '@/utils/moment/sent-moment'
import { navigateBackWithFallback } from '@/utils/navigation'
import { confirmOverwriting, confirmSavingAsNew } from '@/utils/save-questions'
import { stripLoneSurrogates } from '@/utils/text'
import { toastHelper } from '@/utils/toast'
import type { MomentForm } from './useMomentForm'
import type { useMomentMedia } from './useMomentMedia'
import type { useSafetyCopy } from './useSafetyCopy'

declare module '@/kit/pages' {
  interface ChannelMessages {
    /** The opened page has changed what its opener shows. */
    REFRESH_DATA: void
  }
}

const LEAVE_DELAY = 600
const PSEUDO_TAGS: string[] = ['', ...Object.values(PSEUDO_TAG)]

const isSameContent = (one: Moment, other: Moment) =>
  JSON.stringify([one.title, one.content, one.media]) ===
  JSON.stringify([other.title, other.content, other.media])

/** Saves the moment, tells the pages that show it, and leaves. */
export function useMomentEditorSave(
  { form, isPublic, editedId, moment: loadedMoment, hasContent, loadState, loadMoment, ...draft }: MomentForm,
  { storedMedia, isAnyRunning, retryMedia }: ReturnType<typeof useMomentMedia>,
  safetyCopy: ReturnType<typeof useSafetyCopy>,
) {
  const page = useThisPage()
  /** Also after a save, until the page has closed. */
  const isSaving = ref(false)

  /** Returns the id, or undefined after an error. The note in the draft outlives the phone's battery. */
  async function send(moment: MomentSaveRequest): Promise<string | undefined> {
    if (moment.id && !(await mayReplaceStored())) return undefined
    const knownId = editedId.value || (form.unanswered ? await findSentMoment(form.unanswered) : '')
    if (knownId === undefined) return undefined
    if (!knownId) {
      form.unanswered = toSentMoment(moment)
      safetyCopy.write()
    }
    const [error, id] = await saveMoment({ ...moment, id: knownId || undefined })
    if (error && error.code !== 0 && !knownId) form.unanswered = undefined
    return error ? undefined : id
  }

  /** Another phone may have changed or deleted the moment meanwhile. */
  async function mayReplaceStored(): Promise<boolean> {
    const [error, stored] = await requestMomentDetail(editedId.value, { isShowToast: true })
    if (stored) return isSameContent(stored, loadedMoment.value!) || confirmOverwriting()
    if (error?.code !== 404 || !(await confirmSavingAsNew())) return false
    editedId.value = ''
    return true
  }

  async function onSave(): Promise<void> {
    if (isSaving.value) return
    keyboard.hide()
    if (loadState.value !== 'ready') return loadMoment()
    if (!hasContent.value) return toastHelper.showToast({ title: '请输入内容或添加媒体' })
    if (isAnyRunning()) return toastHelper.showToast({ title: '媒体正在上传中，请稍候' })
    const media = storedMedia()
    if (!media) {
      retryMedia()
      return toastHelper.showToast({ title: '部分媒体上传失败，请重试' })
    }

    isSaving.value = true
    const { title, content, isFeatured, locationInfo, momentTime, selectedTags, selectedTopics } = form
    const id = await page.waitFor(
      '保存中',
      send({
        ...(editedId.value && { id: editedId.value }),
        ...{
          title: stripLoneSurrogates(title),
          content: stripLoneSurrogates(content),
          media,
          is_public: isPublic.value,
          is_plain_content: true,
          is_featured: isFeatured,
        },
        ...(locationInfo && !locationInfo.hide_location && { location: locationInfo }),
        tag_ids: selectedTags.map(({ id }) => id).filter((id) => !PSEUDO_TAGS.includes(id)),
        topic_ids: selectedTopics.map(({ id }) => id),
        moment_time: momentTime,
      }),
    )
    if (!id) return void (isSaving.value = false)

    void tellFeeds(id)
    bus.emit('refreshStoryList')
    safetyCopy.end()
    draft.clearDraft()
    toastHelper.showToast({ title: '保存成功', icon: 'success', duration: 500 })
    draft.opener.emit('REFRESH_DATA')
    setTimeout(() => page.leave(navigateBackWithFallback, {}), LEAVE_DELAY)
  }

  /** Only public moments stand in the feeds. */
  async function tellFeeds(id: string): Promise<void> {
    const wasEdited = editedId.value !== ''
    if (!isPublic.value) {
      if (wasEdited) bus.emit('storyFeedMomentPatched', { action: 'delete', id })
      return
    }
    const [, moment] = await requestMomentDetail(id, { isShowToast: false })
    const action = wasEdited ? 'update' : 'create'
    if (moment) bus.emit('storyFeedMomentPatched', { action, id, moment })
  }

  return { isSaving, onSave }
}
