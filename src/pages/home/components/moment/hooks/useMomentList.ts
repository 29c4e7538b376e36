import { MOMENT_BIZ, PSEUDO_TAG } from '@contract/moments'
import { storeToRefs } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { distinct, type ListPage, usePagedList } from '@/hooks/list/usePagedList'
import { useMomentTagStore } from '@/store/modules/moment-tag'
import { useUserStore } from '@/store/modules/user'
import { fetchHomePage, fetchMoments, fetchMomentTags } from '@/utils/moment/calls'
import {
  changeHomeMomentListCaches,
  readHomeMomentListCache,
  readHomePageCache,
  writeHomeMomentListCache,
  writeHomePageCache,
} from '@/utils/moment/home-page-cache'
import type { HomePage, Moment, MomentPage, MomentTag } from '@/utils/moment/records'

/** Also told the tag of these moments, '' for all, and whether no older ones follow. */
type Change = (moments: Moment[], tagId: string, isEnd: boolean) => Moment[]

const PAGE_SIZE = 10
const newestFirst = (one: Moment, other: Moment) => other.moment_time - one.moment_time

/** The user's moments with one tag, the user's tags, and the featured moments. */
export function useMomentList() {
  const user = useUserStore()
  const tagStore = useMomentTagStore()
  const { tags } = storeToRefs(tagStore)
  const userId = computed(() => user.userInfo?.id ?? '')
  const tagId = ref('')
  const featuredMoments = shallowRef<Moment[]>([])

  /** Whether the next first page is loaded together with the tags and the featured moments. */
  let isHome = true
  const isFirstTag = () => !tagId.value || tagId.value === tags.value[0]?.id
  const requestedTag = () => (tagId.value === PSEUDO_TAG.ALL ? '' : tagId.value)

  const list = usePagedList<Moment, { owner: string; tagId: string }>({
    query: () => (userId.value ? { owner: userId.value, tagId: requestedTag() } : undefined),
    fullPage: PAGE_SIZE,
    order: newestFirst,
    readCache({ cursor, query: { owner, tagId } }) {
      if (!cursor && isHome) return showHome(readHomePageCache(owner))
      return pageOf(readHomeMomentListCache(owner, { tagId, cursor }))
    },
    async fetch({ cursor, query: { owner, tagId }, signal }) {
      const home = !cursor && isHome && (await fetchHome(signal))
      if (home) return home
      const changesBefore = changes.length
      const [, page] = await fetchMoments(
        { biz: MOMENT_BIZ.PERSONAL, cursor, tag_id: tagId, limit: String(PAGE_SIZE) },
        { signal, isShowToast: false },
      )
      writeHomeMomentListCache(owner, page && upToDate(page, tagId, changesBefore), { tagId, cursor })
      return pageOf(page)
    },
  })

  /** All that was changed here. */
  const changes: Change[] = []
  /** What is stored of an answer has the changes since its call: the next start may show it without a line. */
  function upToDate({ moments, next_cursor }: MomentPage, tagId: string, changesBefore: number): MomentPage {
    const later = changes.slice(changesBefore)
    return { moments: later.reduce((rows, apply) => apply(rows, tagId, !next_cursor), moments), next_cursor }
  }

  const pageOf = (page: MomentPage | undefined): ListPage<Moment> | undefined =>
    page && { items: page.moments, next: page.next_cursor }

  function showHome(home: HomePage | undefined): ListPage<Moment> | undefined {
    if (!home) return undefined
    featuredMoments.value = home.featured_moments
    showTags(home.moment_tags)
    return pageOf(home.personal_moments)
  }

  let lastHomeCall = 0
  /** Until then tags and featured moments may be old ones from the cache. */
  let isHomeLoaded = false
  async function fetchHome(signal?: AbortSignal): Promise<ListPage<Moment> | undefined> {
    const [callNumber, owner, changesBefore] = [++lastHomeCall, userId.value, changes.length]
    const [, answer] = await fetchHomePage({ signal, isShowToast: false })
    if (!answer || callNumber !== lastHomeCall) return pageOf(answer?.personal_moments)
    const featured = upToDate({ moments: answer.featured_moments, next_cursor: '' }, '', changesBefore)
    const home = {
      ...answer,
      featured_moments: featured.moments.filter(({ is_featured }) => is_featured),
      personal_moments: upToDate(answer.personal_moments, '', changesBefore),
    }
    isHomeLoaded = true
    writeHomePageCache(owner, home)
    writeHomeMomentListCache(owner, home.personal_moments)
    return showHome(home)
  }

  function showTags(newTags: MomentTag[]): void {
    tagStore.setTags(newTags)
    if (newTags.some(({ id }) => id === tagId.value)) return
    const firstId = newTags[0]?.id ?? ''
    if (tagId.value) chooseTag(firstId)
    else tagId.value = firstId
  }

  async function fetchTags(): Promise<void> {
    const [, newTags] = await fetchMomentTags()
    if (newTags) showTags(newTags)
  }

  function chooseTag(id: string): void {
    tagId.value = id
    isHome = !id
    list.reset()
    void list.loadMore()
    if (!isHome && !isHomeLoaded) void fetchHome()
  }

  function refresh(): Promise<void> {
    isHome = isFirstTag()
    return list.refresh()
  }

  /** Reloads the top without the refresh header, after a change on another page. `put` brings the changed moment. */
  function renew(): Promise<void> {
    isHome = isFirstTag()
    return list.renew()
  }

  /** Repeats a reload that is missing, with the tags and the featured moments. */
  function renewIfFailed(): void {
    if (list.missingReload()) isHome = isFirstTag()
    list.renewIfFailed()
  }

  /** Changes moments in all lists of this page and in the caches. */
  function change(apply: Change): void {
    changes.push(apply)
    list.change((moments) => apply(moments, requestedTag(), list.state.value === 'ended'))
    const allMoments = distinct([...apply(featuredMoments.value, '', true), ...list.items.value], list.keyOf)
    const featured = allMoments
      .filter(({ is_featured }) => is_featured)
      .sort(newestFirst)
      .slice(0, PAGE_SIZE)
    featuredMoments.value = featured

    changeHomeMomentListCaches(userId.value, apply)
    const home = readHomePageCache(userId.value)
    if (!home) return
    const { moments, next_cursor } = home.personal_moments
    writeHomePageCache(userId.value, {
      ...home,
      featured_moments: featured,
      personal_moments: { moments: apply(moments, '', !next_cursor), next_cursor },
    })
  }

  /** Also called for each like of a story in the feeds. */
  function patch(id: string, values: Partial<Moment>): void {
    if (![...featuredMoments.value, ...list.items.value].some((moment) => moment.id === id)) return
    change((moments) => moments.map((moment) => (moment.id === id ? { ...moment, ...values } : moment)))
  }

  const remove = (id: string) => change((moments) => moments.filter((moment) => moment.id !== id))

  function hasTag({ tags: own }: Moment, id: string): boolean {
    if (!id || id === tags.value[0]?.id) return true
    return id === PSEUDO_TAG.UNTAGGED ? !own.length : own.some((tag) => tag.id === id)
  }

  /** Shows a moment that was changed on another page where a reload would show it. */
  function put(moment: Moment): void {
    change((moments, tagId, isEnd) => {
      const oldest = moments.at(-1)
      const isInTime = isEnd || !oldest || moment.moment_time >= oldest.moment_time
      if (!isInTime || !hasTag(moment, tagId)) return moments.filter(({ id }) => id !== moment.id)
      const changed = moments.map((old) => (old.id === moment.id ? moment : old))
      return (changed.includes(moment) ? changed : [moment, ...changed]).sort(newestFirst)
    })
  }

  watch(
    userId,
    (id) => {
      list.reset()
      featuredMoments.value = []
      tagId.value = ''
      isHome = true
      isHomeLoaded = false
      if (id) void list.loadMore()
    },
    { immediate: true },
  )

  return {
    ...list,
    ...{ tags, tagId, featuredMoments },
    ...{ chooseTag, fetchTags, fetchHome, refresh, renew, renewIfFailed, patch, remove, put },
  }
}
