import { MOMENT_BIZ } from '@contract/moments'
import { TOPIC_BIZ, TOPIC_ORDER_BY, type TopicOrderBy } from '@contract/topics'
import { shallowRef, watch } from 'vue'
import { bus } from '@/kit/bus'
import { pageState } from '@/kit/pages'
import { retries } from '@/kit/views/retry'
import { fetchMoments } from '@/utils/moment/calls'
import type { Moment } from '@/utils/moment/records'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import { optimisticUpdate } from '@/utils/optimistic-update'
import { toastHelper } from '@/utils/toast'
import { fetchTopics, followTopic, type Topic } from '@/utils/topic'
import { usePagedList } from '../list/usePagedList'

declare module '@/kit/bus' {
  interface BusEvents {
    topicFollowChanged: { topicId: string; isFollowed: boolean }
  }
}

/** Of the followed topics only the first ones are loaded. */
export const MOST_FOLLOWED_TOPICS = 20

/** All topics, filtered by a search text and sorted. */
function useAllTopics() {
  let filter: { keyword: string; order_by: TopicOrderBy } = { keyword: '', order_by: TOPIC_ORDER_BY.UNKNOWN }
  const list = usePagedList<Topic, typeof filter>({
    query: () => filter,
    async fetch({ cursor, query, signal }) {
      const [, data] = await fetchTopics({ ...query, limit: '20', cursor }, { signal, isShowToast: false })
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
      const [, data] = await fetchMoments(
        { topic_id, biz: MOMENT_BIZ.COMMUNITY, limit: '10', cursor },
        { signal, isShowToast: false },
      )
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
  /** Undefined until they have loaded or failed. */
  hotTopicList: shallowRef<Topic[]>(),
  followedTopicList: shallowRef<Topic[]>([]),
  /** Ids of the first followed topics. */
  followedTopicIds: shallowRef<string[]>([]),
  /** What the user has followed or not since the topics were loaded, by topic; and since the last load was begun. */
  followChanges: shallowRef<Record<string, boolean>>({}),
  recentChanges: shallowRef<Record<string, boolean>>({}),
  allTopics: useAllTopics(),
})

/** Topics of stories, and which of them the user follows. */
export function useStoryTopicData() {
  const lists = pageState('story-topics', createLists)
  const { hotTopicList, followedTopicList, followedTopicIds, followChanges, recentChanges, allTopics } = lists
  const topicMoments = useTopicMoments()

  /** These have had no answer, and are called again with the network. */
  const failedLoads = new Set<() => Promise<void>>()
  function noteAnswer(load: () => Promise<void>, answer: unknown): void {
    if (answer) failedLoads.delete(load)
    else failedLoads.add(load)
  }
  watch(retries, () => failedLoads.forEach((load) => void load()))

  async function fetchHotTopics(): Promise<void> {
    const [, data] = await fetchTopics({ biz: TOPIC_BIZ.HOT, limit: '3' }, { isShowToast: false })
    hotTopicList.value = data?.topics ?? hotTopicList.value ?? []
    noteAnswer(fetchHotTopics, data)
  }

  async function fetchFollowedTopics(): Promise<void> {
    recentChanges.value = {}
    const [, data] = await fetchTopics(
      { biz: TOPIC_BIZ.FOLLOW, limit: String(MOST_FOLLOWED_TOPICS) },
      { isShowToast: false },
    )
    noteAnswer(fetchFollowedTopics, data)
    if (!data) return
    followedTopicList.value = data.topics
    followedTopicIds.value = data.topics.map(({ id }) => id)
    followChanges.value = recentChanges.value
  }

  /** Searches only the loaded topics. */
  function filterTopics(keyword: string): Topic[] {
    const wanted = keyword.toLowerCase()
    const isMatch = (text: string) => text.toLowerCase().includes(wanted)
    return allTopics.items.value.filter(({ name, desc }) => !wanted || isMatch(name) || isMatch(desc))
  }

  /** `is_follow` is what the service has said of the topic: only the first followed ones are known here. */
  const isFollowed = (topicId: string, is_follow = false): boolean =>
    followChanges.value[topicId] ?? (is_follow || followedTopicIds.value.includes(topicId))

  function showFollowed(topicId: string, is_follow: boolean): void {
    for (const changes of [followChanges, recentChanges])
      changes.value = { ...changes.value, [topicId]: is_follow }
    const others = followedTopicIds.value.filter((id) => id !== topicId)
    followedTopicIds.value = is_follow ? [...others, topicId] : others
    const marked = (topics: Topic[]) =>
      topics.map((topic) => (topic.id === topicId ? { ...topic, is_follow } : topic))
    followedTopicList.value = marked(followedTopicList.value)
    hotTopicList.value = hotTopicList.value && marked(hotTopicList.value)
    allTopics.change(marked)
    topicMoments.change((moments) => moments.map((moment) => ({ ...moment, topics: marked(moment.topics) })))
  }

  // On another page.
  bus.on('topicFollowChanged', ({ topicId, isFollowed: is_follow }) => showFollowed(topicId, is_follow))

  async function toggleFollow(topicId: string, was_follow?: boolean): Promise<void> {
    if (!topicId) return
    const is_follow = !isFollowed(topicId, was_follow)
    const isDone = await optimisticUpdate(
      `topic ${topicId}`,
      (isOn) => showFollowed(topicId, isOn === is_follow),
      async () => !(await followTopic(topicId, is_follow))[0],
    )
    if (isDone) bus.emit('topicFollowChanged', { topicId, isFollowed: is_follow })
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
    isFollowed,
    toggleFollow,
    clearTopicHasNew,
  }
}

export function openTopicPage(topic: Topic): void {
  if (!topic.id) return
  const query = { topicId: topic.id, isFollowed: topic.is_follow, topic: JSON.stringify(topic) }
  guardedNavigateTo({ url: pageUrl('pages/story-topic-list/index', query) })
}
