import { MOMENT_BIZ, type MomentSaveRequest, PSEUDO_TAG } from '@contract/moments'
import { ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import * as keyboard from '@/kit/keyboard'
import { fetchMoments, requestMomentDetail, saveMoment } from '@/utils/moment/calls'
import { navigateBackWithFallback } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import type { MomentForm } from './useMomentForm'
import type { useMomentMedia } from './useMomentMedia'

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
) {
  const page = useThisPage()
  /** Also after a save, until the page has closed. */
  const isSaving = ref(false)
  /** A new moment whose save had no answer: the service may have it already. */
  let unanswered: MomentSaveRequest | undefined

  async function findUnanswered(): Promise<string | undefined> {
    if (!unanswered) return undefined
    const { moment_time, content } = unanswered
    const request = { biz: MOMENT_BIZ.PERSONAL, limit: '20' }
    const [, found] = await fetchMoments(request, { isShowToast: false })
    return found?.moments.find((moment) => moment.moment_time === moment_time && moment.content === content)
      ?.id
  }

  async function send(moment: MomentSaveRequest) {
    const id = moment.id || (await findUnanswered())
    const answer = await saveMoment({ ...moment, ...(id && { id }) })
    const [error] = answer
    unanswered = !id && error?.code === 0 ? moment : undefined
    return answer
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
    const answer = await page.waitFor(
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
    const id = answer?.[1]
    if (!id) return void (isSaving.value = false)

    void tellFeeds(id)
    bus.emit('refreshStoryList')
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
