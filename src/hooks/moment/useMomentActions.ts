import { NOT_FOUND } from '@contract/envelope'
import { computed, ref, shallowRef } from 'vue'
import { bus } from '@/kit/bus'
import { useUserStore } from '@/store/modules/user'
import { publishedNow } from '@/utils/moment'
import { isChangeSaved, updateMomentFeatured, updateMomentPublic } from '@/utils/moment/calls'
import { type Moment, readMoment } from '@/utils/moment/records'
import { announceGone } from '@/utils/moment/story-changes'
import { optimisticUpdate } from '@/utils/optimistic-update'
import { toastHelper } from '@/utils/toast'
import type { Topic } from '@/utils/topic'

interface PageActions {
  /** Changes the moment everywhere on the page. */
  patch: (id: string, change: Partial<Moment>) => void
  edit: (moment: Moment) => void
  share: (moment: Moment) => void
  /** Asks before it deletes. */
  remove: (moment: Moment) => void
}

type Action = [text: string, act: () => unknown]

/** The menu for a long press on the user's own moment. */
export function useMomentActions(page: PageActions) {
  const user = useUserStore()
  /** The moment of the open menu. */
  const currentItem = shallowRef(readMoment())
  const actions = shallowRef<Action[]>([])
  const showActionSheet = ref(false)
  const showPublishModal = ref(false)

  function onMoreIconClick(moment: Moment): void {
    if (!moment.id) return
    currentItem.value = moment
    const visibility: Action = moment.is_public
      ? ['标记为私密', makePrivate]
      : ['发布到故事圈', () => (showPublishModal.value = true)]
    actions.value = [
      ['编辑', () => page.edit(currentItem.value)],
      ...(user.isVisibleForChannel ? [visibility] : []),
      [moment.is_featured ? '取消精华标记' : '标记为精华', toggleFeatured],
      ['分享', () => page.share(currentItem.value)],
      ['删除', () => page.remove(currentItem.value)],
    ]
    showActionSheet.value = true
  }

  const handleActionSheetSelect = (index: number) => actions.value[index]?.[1]()

  /** Shows a change of the current moment before the service has answered. */
  async function change(newValues: Partial<Moment>, ask: (id: string) => Promise<boolean>): Promise<boolean> {
    const moment = currentItem.value
    const { id } = moment
    const oldValues = Object.fromEntries(
      Object.keys(newValues).map((field) => [field, moment[field as keyof Moment]]),
    )
    const show = (isOn: boolean) => {
      const shown = isOn ? newValues : oldValues
      page.patch(id, shown)
      if (currentItem.value.id === id) currentItem.value = { ...currentItem.value, ...shown }
    }
    const isDone = await optimisticUpdate(`${Object.keys(newValues)} ${id}`, show, () => ask(id))
    if (isDone) bus.emit('refreshFeaturedList')
    return isDone === true
  }

  async function makePrivate(): Promise<boolean> {
    const { id } = currentItem.value
    const isDone = await change({ is_public: false, topics: [] }, () => handlePublishTopics(id, false, []))
    if (isDone) bus.emit('storyFeedMomentPatched', { action: 'delete', id })
    return isDone
  }

  function toggleFeatured() {
    const is_featured = !currentItem.value.is_featured
    return change({ is_featured }, (id) => markAsFeatured(id, is_featured))
  }

  /** The topic sheet stays open until the moment is published. */
  async function onClickPublish(topics: Topic[]): Promise<void> {
    const isDone = await change({ is_public: true, topics }, (id) => handlePublishTopics(id, true, topics))
    if (!isDone) return
    showPublishModal.value = false
    const moment = currentItem.value
    // A newcomer is asked for his name on the way.
    const author = { ...moment.user, username: user.userInfo?.real_name || moment.user.username }
    const published = { ...moment, ...publishedNow(), user: author }
    bus.emit('storyFeedMomentPatched', { action: 'create', id: moment.id, moment: published })
  }

  return {
    currentItem,
    actionSheetActions: computed(() => actions.value.map(([text]) => text)),
    showActionSheet,
    showPublishModal,
    onMoreIconClick,
    handleActionSheetSelect,
    onClickPublish,
    makePrivate,
  }
}

/** Returns whether the change was saved; shows a toast. */
async function handlePublishTopics(id: string, is_public: boolean, topics: Topic[]): Promise<boolean> {
  const endLoading = toastHelper.showLoading(is_public ? '发布中...' : '修改中...')
  const topicIds = topics.map((topic) => topic.id)
  const answer = await updateMomentPublic(id, is_public, topicIds)
  if (answer[0]?.code === NOT_FOUND) announceGone(id)
  const isDone = await isChangeSaved(answer, id, (moment) => moment.is_public === is_public)
  endLoading()
  return showResult(isDone, is_public ? '已发布到故事圈' : '已标记为私密')
}

/** Sets or removes the featured mark. Returns whether it was saved; shows a toast. */
async function markAsFeatured(id: string, is_featured: boolean): Promise<boolean> {
  const endLoading = toastHelper.showLoading('处理中...', false)
  const answer = await updateMomentFeatured(id, is_featured)
  if (answer[0]?.code === NOT_FOUND) announceGone(id)
  const isDone = await isChangeSaved(answer, id, (moment) => moment.is_featured === is_featured)
  endLoading()
  return showResult(isDone, is_featured ? '已设为精华' : '已取消精华标记')
}

function showResult(isDone: boolean, title: string): boolean {
  if (isDone) toastHelper.showToast({ title, icon: 'success' })
  return isDone
}
