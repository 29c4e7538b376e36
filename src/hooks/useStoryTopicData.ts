import { type Moment, MOMENT_BIZ } from '@contract/moments'
import { type Topic, TOPIC_BIZ, TOPIC_ORDER_BY, type TopicBiz, type TopicOrderBy } from '@contract/topics'
import { shallowRef } from 'vue'
import { bus } from '@/kit/bus'
import { pageState } from '@/kit/pages'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import { optimisticUpdate } from '@/utils/optimistic-update'
import { call } from '@/utils/request'
import { toastHelper } from '@/utils/toast'
import { usePagedList } from './list/usePagedList'

declare module '@/kit/bus' {
  interface BusEvents {
    topicFollowChanged: { topicId: string; isFollowed: boolean }
  }
}

/** All topics, filtered by a search text and sorted. */
function useAllTopics() {
  let filter: { keyword: string; order_by: TopicOrderBy } = { keyword: '', order_by: TOPIC_ORDER_BY.UNKNOWN }
  const list = usePagedList<Topic, typeof filter>({
    query: () => filter,
    async fetch({ cursor, query, signal }) {
      const request = { ...query, limit: '20', cursor }
      const [, data] = await call('topics', request, { signal, isShowToast: false })
      return data && { items: data.topics, next: data.next_cursor }
    },
  })
  const search = (keyword: string, order_by: TopicOrderBy) => {
    filter = { keyword, order_by }
    return list.renew()
  }
  return { ...list, search }
}

/** The stories of one topic. */
function useTopicMoments() {
  let topic_id = ''
  const list = usePagedList<Moment>({
    async fetch({ cursor, signal }) {
      const request = { topic_id, biz: MOMENT_BIZ.COMMUNITY, limit: '10', cursor }
      const [, data] = await call('moments', request, { signal, isShowToast: false })
      if (data) return { items: data.moments, next: data.next_cursor }
      // A further page that fails ends the list until the next refresh.
      return cursor ? {} : undefined
    },
  })
  const open = (topicId: string) => {
    topic_id = topicId
    list.reset()
    return list.loadMore()
  }
  return { ...list, open }
}

/** Shared by all components of a page. */
const createLists = () => ({
  hotTopicList: shallowRef<Topic[]>([]),
  followedTopicList: shallowRef<Topic[]>([]),
  /** Ids of the first twenty followed topics. */
  followedTopicIds: shallowRef<string[]>([]),
  allTopics: useAllTopics(),
})

/** Topics of stories, and which of them the user follows. */
export function useStoryTopicData() {
  const lists = pageState('story-topics', createLists)
  const { hotTopicList, followedTopicList, followedTopicIds, allTopics } = lists
  const topicMoments = useTopicMoments()

  async function fetchTopics(biz: TopicBiz, limit: string): Promise<Topic[] | undefined> {
    const [, data] = await call('topics', { biz, limit }, { isShowToast: true })
    return data && (data.topics ?? [])
  }

  async function fetchHotTopics(): Promise<void> {
    hotTopicList.value = (await fetchTopics(TOPIC_BIZ.HOT, '3')) ?? hotTopicList.value
  }

  async function fetchFollowedTopics(): Promise<void> {
    const topics = await fetchTopics(TOPIC_BIZ.FOLLOW, '20')
    if (!topics) return
    followedTopicList.value = topics
    followedTopicIds.value = topics.flatMap(({ id }) => id || [])
  }

  /** Searches only the loaded topics. */
  function filterTopics(keyword: string): Topic[] {
    const wanted = keyword.toLowerCase()
    const isMatch = (text = '') => text.toLowerCase().includes(wanted)
    return allTopics.items.value.filter(({ name, desc }) => !wanted || isMatch(name) || isMatch(desc))
  }

  function showFollowed(topicId: string, is_follow: boolean): void {
    const others = followedTopicIds.value.filter((id) => id !== topicId)
    followedTopicIds.value = is_follow ? [...others, topicId] : others
    const marked = (topics: Topic[] = []) =>
      topics.map((topic) => (topic.id === topicId ? { ...topic, is_follow } : topic))
    for (const list of [hotTopicList, followedTopicList]) list.value = marked(list.value)
    allTopics.change(marked)
    topicMoments.change((moments) => moments.map((moment) => ({ ...moment, topics: marked(moment.topics) })))
  }

  async function toggleFollow(topicId: string): Promise<void> {
    if (!topicId) return
    const isFollowed = !followedTopicIds.value.includes(topicId)
    const isDone = await optimisticUpdate(
      `topic ${topicId}`,
      (isOn) => showFollowed(topicId, isOn === isFollowed),
      async () =>
        !(await call('topic/follow', { id: topicId, is_follow: isFollowed }, { isShowToast: true }))[0],
    )
    if (isDone) bus.emit('topicFollowChanged', { topicId, isFollowed })
    else if (isDone === false) toastHelper.showToast({ title: '操作失败' })
  }

  /** Local only: the service clears its mark when the stories are loaded. */
  function clearTopicHasNew(topicId: string): void {
    followedTopicList.value = followedTopicList.value.map((topic) =>
      topic.id === topicId ? { ...topic, has_new: false } : topic,
    )
  }

  return {
    ...lists,
    topicMoments,
    fetchHotTopics,
    fetchFollowedTopics,
    filterTopics,
    toggleFollow,
    clearTopicHasNew,
  }
}

export function openTopicPage(topic: Topic): void {
  if (!topic.id) return
  const query = { topicId: topic.id, isFollowed: topic.is_follow === true, topic: JSON.stringify(topic) }
  guardedNavigateTo({ url: pageUrl('pages/story-topic-list/index', query) })
}
