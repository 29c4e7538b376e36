import type { Moment } from '@contract/moments'
import type { Topic } from '@contract/topics'
import { computed, ref, shallowRef } from 'vue'
import { bus } from '@/kit/bus'
import { showLoading } from '@/kit/dialogs'
import { useUserStore } from '@/store/modules/user'
import { atOnce } from '@/utils/at-once'
import { holds } from '@/utils/moment'
import { call } from '@/utils/request'
import { toastHelper } from '@/utils/toast'

interface Host {
  /** Changes the moment wherever the host shows it. */
  patch: (id: string, change: Partial<Moment>) => void
  edit: (moment: Moment) => void
  share: (moment: Moment) => void
  /** Asks first. */
  remove: (moment: Moment) => void
}

type Action = [text: string, act: () => unknown]

/** What the owner of a moment can do with it, in the menu that a long press on its card opens. */
export function useMomentActions(host: Host) {
  const user = useUserStore()
  /** The moment that the menu is about. */
  const currentItem = shallowRef<Moment>({})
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
      ['编辑', () => host.edit(currentItem.value)],
      ...(user.isVisibleForChannel ? [visibility] : []),
      [moment.is_featured ? '取消精华标记' : '标记为精华', toggleFeatured],
      ['分享', () => host.share(currentItem.value)],
      ['删除', () => host.remove(currentItem.value)],
    ]
    showActionSheet.value = true
  }

  const handleActionSheetSelect = (index: number) => actions.value[index]?.[1]()

  /** Shows a change of the current moment while the service is being asked for it. */
  async function change(wanted: Partial<Moment>, ask: (id: string) => Promise<boolean>): Promise<boolean> {
    const moment = currentItem.value
    const id = moment.id!
    const former = Object.fromEntries(
      Object.keys(wanted).map((field) => [field, moment[field as keyof Moment]]),
    )
    const show = (isOn: boolean) => {
      const shown = isOn ? wanted : former
      host.patch(id, shown)
      if (currentItem.value.id === id) currentItem.value = { ...currentItem.value, ...shown }
    }
    const isDone = await atOnce(`${Object.keys(wanted)} ${id}`, show, () => ask(id))
    if (isDone) bus.emit('refreshFeaturedList')
    return isDone === true
  }

  const makePrivate = () =>
    change({ is_public: false, topics: [] }, (id) => handlePublishTopics(id, false, []))

  function toggleFeatured() {
    const is_featured = !currentItem.value.is_featured
    return change({ is_featured }, (id) => markAsFeatured(id, is_featured))
  }

  /** The sheet with the topics stays open until the moment is published. */
  async function onClickPublish(topics: Topic[]): Promise<void> {
    const isDone = await change({ is_public: true, topics }, (id) => handlePublishTopics(id, true, topics))
    if (!isDone) return
    showPublishModal.value = false
    const moment = currentItem.value
    bus.emit('storyFeedMomentPatched', { action: 'create', id: moment.id!, moment, targets: ['all'] })
  }

  return {
    currentItem,
    actionSheetActions: computed(() => actions.value.map(([text]) => text)),
    showActionSheet,
    showPublishModal,
    onMoreIconClick,
    handleActionSheetSelect,
    onClickPublish,
  }
}

/** Answers whether the moment is now as visible as wanted, and tells the person. */
export async function handlePublishTopics(id: string, is_public: boolean, topics: Topic[]): Promise<boolean> {
  toastHelper.showLoading(is_public ? '发布中...' : '修改中...')
  const topic_ids = topics.flatMap((topic) => topic.id || [])
  const answer = await call('moment/is_public/update', { id, is_public, topic_ids }, { isShowToast: true })
  const isDone = await holds(answer, id, (moment) => moment?.is_public === is_public)
  return conclude(isDone, is_public ? '已发布到故事圈' : '已标记为私密')
}

/** The same for the featured mark. */
export async function markAsFeatured(id: string, is_featured: boolean): Promise<boolean> {
  showLoading({ title: '处理中...' })
  const answer = await call('moment/is_featured/update', { id, is_featured }, { isShowToast: true })
  const isDone = await holds(answer, id, (moment) => moment?.is_featured === is_featured)
  return conclude(isDone, is_featured ? '已设为精华' : '已取消精华标记')
}

function conclude(isDone: boolean, title: string): boolean {
  toastHelper.hideLoading()
  if (isDone) toastHelper.showToast({ title, icon: 'success' })
  return isDone
}
