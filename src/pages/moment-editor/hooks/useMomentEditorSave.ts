import { type MomentSaveRequest, PSEUDO_TAG } from '@contract/moments'
import dayjs from 'dayjs'
import { ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import * as keyboard from '@/kit/keyboard'
import { fetchMomentsOfMonth, requestMomentDetail, saveMoment } from '@/utils/moment/calls'
import type { SentMoment } from '@/utils/moment/editor-draft'
import type { Moment } from '@/utils/moment/records'
import { navigateBackWithFallback } from '@/utils/navigation'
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

/** Saves the moment, tells the pages that show it, and leaves. */
export function useMomentEditorSave(
  { form, isPublic, editedId, hasContent, loadState, loadMoment, clearDraft, opener }: MomentForm,
  { storedMedia, isAnyRunning }: ReturnType<typeof useMomentMedia>,
  safetyCopy: ReturnType<typeof useSafetyCopy>,
) {
  const page = useThisPage()
  /** Also after a save, until the page has closed. */
  const isSaving = ref(false)

  /** The id of the moment that a save without an answer has left; '' if there is none, undefined after an error. */
  async function findUnanswered({ momentTime, content }: SentMoment): Promise<string | undefined> {
    const month = dayjs.unix(momentTime).format('YYYY-MM')
    const [, found] = await fetchMomentsOfMonth(month, { isShowToast: true })
    if (!found) return undefined
    const isSame = (moment: Moment) => moment.moment_time === momentTime && moment.content === content
    return found.find(isSame)?.id ?? ''
  }

  /** Returns the id, or undefined after an error. The note in the draft outlives the phone's battery. */
  async function send(moment: MomentSaveRequest): Promise<string | undefined> {
    const knownId = moment.id || (form.unanswered ? await findUnanswered(form.unanswered) : '')
    if (knownId === undefined) return undefined
    if (!knownId) {
      form.unanswered = { momentTime: moment.moment_time, content: moment.content }
      safetyCopy.write()
    }
    const [error, id] = await saveMoment({ ...moment, ...(knownId && { id: knownId }) })
    if (error && error.code !== 0 && !knownId) form.unanswered = undefined
    return error ? undefined : id
  }

  async function onSave(): Promise<void> {
    if (isSaving.value) return
    keyboard.hide()
    if (loadState.value !== 'ready') return loadMoment()
    if (!hasContent.value) return toastHelper.showToast({ title: '请输入内容或添加媒体' })
    if (isAnyRunning()) return toastHelper.showToast({ title: '媒体正在上传中，请稍候' })
    const media = storedMedia()
    if (!media) return toastHelper.showToast({ title: '部分媒体上传失败，请重试' })

    isSaving.value = true
    const { title, content, isFeatured, locationInfo, momentTime, selectedTags, selectedTopics } = form
    const id = await page.waitFor(
      '保存中',
      send({
        ...(editedId.value && { id: editedId.value }),
        ...{
          title,
          content,
          media,
          is_public: isPublic.value,
          is_plain_content: true,
          is_featured: isFeatured,
        },
        ...(locationInfo?.id && { location: locationInfo }),
        tag_ids: selectedTags.map(({ id }) => id).filter((id) => !PSEUDO_TAGS.includes(id)),
        topic_ids: selectedTopics.map(({ id }) => id),
        moment_time: momentTime,
      }),
    )
    if (!id) return void (isSaving.value = false)

    void tellFeeds(id)
    bus.emit('refreshStoryList')
    safetyCopy.end()
    clearDraft()
    toastHelper.showToast({ title: '保存成功', icon: 'success', duration: 500 })
    opener.emit('REFRESH_DATA')
    setTimeout(() => page.leave(navigateBackWithFallback, {}), LEAVE_DELAY)
  }

  /** Only public moments stand in the feeds. */
  async function tellFeeds(id: string): Promise<void> {
    const wasEdited = editedId.value !== ''
    if (!isPublic.value) {
      if (wasEdited) bus.emit('storyFeedMomentPatched', { action: 'delete', id, targets: ['all', 'city'] })
      return
    }
    const [, moment] = await requestMomentDetail(id, { isShowToast: false })
    const action = wasEdited ? 'update' : 'create'
    if (moment) bus.emit('storyFeedMomentPatched', { action, id, moment, targets: ['all'] })
  }

  return { isSaving, onSave }
}
