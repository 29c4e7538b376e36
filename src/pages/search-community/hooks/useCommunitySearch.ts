import { MOMENT_BIZ } from '@contract/moments'
import { type CommunitySearchRequest, EVENT_TYPE } from '@contract/search'
import { ref, shallowRef, watch } from 'vue'
import { usePagedList } from '@/hooks/list/usePagedList'
import { bus } from '@/kit/bus'
import { fetchMoments } from '@/utils/moment/calls'
import type { Moment } from '@/utils/moment/records'
import { followStoryChanges } from '@/utils/moment/story-changes'
import { withFollow } from '@/utils/people'
import { type FoundPerson, searchCommunity } from '@/utils/search'
import { fetchTopics, type Topic } from '@/utils/topic'

const LIMIT = '10'
export type PeopleFilter = Pick<CommunitySearchRequest, 'gender' | 'relation_type'>
export const ANY_PERSON: PeopleFilter = {
  gender: 'GENDER_UNKNOWN',
  relation_type: 'USER_RELATION_TYPE_UNKNOWN',
}

/**
 * Four lists that search the community for one word: of everything, of people, of topics and of stories. Calls
 * `onFound` after each new search: the service has put the word into the history.
 */
export function useCommunitySearch(onFound: () => void) {
  /** The word that is searched; '' for none. */
  const wanted = ref('')
  const filter = ref(ANY_PERSON)
  /** Found together with the stories. */
  const firstPeople = shallowRef<FoundPerson[]>([])
  const firstTopics = shallowRef<Topic[]>([])
  const query = () => wanted.value || undefined
  /** Whom and what the user has followed since, or not any more: answers that are on their way don't know of it. */
  const follows = new Map<string, { isFollowed: boolean; at: number }>()
  const followSince = (id: string, start: number) => {
    const follow = follows.get(id)
    return follow && follow.at > start ? follow.isFollowed : undefined
  }
  const all = usePagedList<Moment, string>({
    query,
    async fetch({ cursor, query: keyword, signal }) {
      const start = performance.now()
      const [, found] = await searchCommunity(
        { keyword, cursor, limit: LIMIT },
        { signal, isShowToast: false },
      )
      if (!found) return undefined
      if (!cursor) {
        firstPeople.value = found.users.map((person) =>
          withFollow(person, followSince(person.id, start) ?? person.is_follow),
        )
        firstTopics.value = found.topics.map((found) => ({
          ...found,
          is_follow: followSince(found.id, start) ?? found.is_follow,
        }))
        onFound()
      }
      return { items: found.moments?.moments, next: found.moments?.next_cursor }
    },
  })
  const story = usePagedList<Moment, string>({
    query,
    async fetch({ cursor, query: keyword, signal }) {
      const [, page] = await fetchMoments(
        { biz: MOMENT_BIZ.COMMUNITY, keyword, cursor, limit: LIMIT },
        { signal, isShowToast: false },
      )
      if (page && !cursor) onFound()
      return page && { items: page.moments, next: page.next_cursor }
    },
  })
  const topic = usePagedList<Topic, string>({
    query,
    async fetch({ cursor, query: keyword, signal }) {
      const [, page] = await fetchTopics({ keyword, cursor, limit: LIMIT }, { signal, isShowToast: false })
      if (page && !cursor) onFound()
      return page && { items: page.topics, next: page.next_cursor }
    },
  })
  const user = usePagedList<FoundPerson, { keyword: string } & PeopleFilter>({
    query: () => (wanted.value ? { keyword: wanted.value, ...filter.value } : undefined),
    async fetch({ cursor, query: filtered, signal }) {
      const [, found] = await searchCommunity(
        { ...filtered, event_type: EVENT_TYPE.USER, cursor, limit: LIMIT },
        { signal, isShowToast: false },
      )
      if (found && !cursor) onFound()
      return found && { items: found.users, next: found.next_cursor }
    },
  })

  for (const list of [all, story]) followStoryChanges({ change: list.change })
  bus.on('userFollowChanged', ({ userId, isFollowed }) => {
    follows.set(userId, { isFollowed, at: performance.now() })
    const follow = (people: FoundPerson[]) =>
      people.map((person) => (person.id === userId ? withFollow(person, isFollowed) : person))
    firstPeople.value = follow(firstPeople.value)
    user.change(follow)
  })

  bus.on('topicFollowChanged', ({ topicId, isFollowed: is_follow }) => {
    follows.set(topicId, { isFollowed: is_follow, at: performance.now() })
    const follow = (topics: Topic[]) =>
      topics.map((found) => (found.id === topicId ? { ...found, is_follow } : found))
    firstTopics.value = follow(firstTopics.value)
    topic.change(follow)
  })

  const lists = { all, user, topic, story }
  watch(wanted, () => {
    firstPeople.value = []
    firstTopics.value = []
    for (const list of Object.values(lists)) list.reset()
  })
  /** A tab begins anew. */
  function begin(tab: keyof typeof lists): void {
    filter.value = ANY_PERSON
    void lists[tab].renew()
  }

  watch(filter, () => {
    user.reset()
    void user.loadMore()
  })

  return { wanted, filter, firstPeople, firstTopics, begin, ...lists }
}
