import { KEY_DAY_AI_STATUS, type KeyDayUpdateRequest } from '@contract/key-days'
import { computed, onWatcherCleanup, type Ref, ref, watch } from 'vue'
import { afterTop } from '@/hooks/list/after-top'
import { type Reload, usePagedList } from '@/hooks/list/usePagedList'
import { useTabLifecycle } from '@/hooks/useTabLifecycle'
import { useTodayInChina } from '@/hooks/useToday'
import { onHide, onShow } from '@/kit/pages'
import { useUserStore } from '@/store/modules/user'
import { OWN_DATA } from '@/utils/inheritance'
import { clearKeyDayListCaches, readKeyDayListCache, writeKeyDayListCache } from '@/utils/key-day/cache'
import {
  fetchKeyDayPage,
  fetchKeyDaysWithoutConfirm,
  KEY_DAY_PAGE_SIZE,
  type KeyDayListQuery,
  UNCONFIRMED_KEY_DAYS,
} from '@/utils/key-day/calls'
import type { KeyDay, KeyDayListPage } from '@/utils/key-day/records'
import { countLostAnswers } from '@/utils/request'
import { toastHelper } from '@/utils/toast'

const POLL_INTERVAL = 1500
/** A failed reload is tried again after 5 s, the next one after 10 s, then 15 s, at most 60 s. */
const [RETRY_INTERVAL, LONGEST_RETRY_INTERVAL] = [5000, 60_000]
/** How long a key day that has just been recognised is marked, in ms. */
const MARK_TIME = 3000

const isAnalyzing = ({ ai_status }: KeyDay) => ai_status === KEY_DAY_AI_STATUS.ANALYZING
const toListPage = ({ keyDays, nextCursor }: KeyDayListPage) => ({ items: keyDays, next: nextCursor })
const idsOf = (keyDays: KeyDay[]) => keyDays.map(({ id }) => id)

/**
 * The two lists of the tab: the key days of the chosen category, and above them those that the service has recognised
 * and the user hasn't confirmed. They are loaded together and appear together. While the service is reading a sentence,
 * or rows may be outdated, they are loaded again and again, but only while the tab is in front.
 */
export function useKeyDayLists(chosen: Ref<string>, isPrivate: Ref<boolean>, isInherit: boolean) {
  const user = useUserStore()
  const userId = () => String(user.userInfo?.id ?? '')

  /** The tab may load while its user reads what somebody has left to him. */
  const whose = isInherit ? {} : OWN_DATA

  /** Both lists are stored, so that nothing moves at the next start; but not what an heir sees. */
  function readCache({ cursor, query }: { cursor: string; query: KeyDayListQuery }) {
    const page = cursor || isInherit ? undefined : readKeyDayListCache(userId(), query)
    return page && toListPage(page)
  }

  let lostAnswersBefore = 0
  function writeCache(owner: string, query: KeyDayListQuery, page: KeyDayListPage): void {
    if (isInherit || owner !== userId()) return
    // What had no answer may have moved key days between the lists.
    if (countLostAnswers() > lostAnswersBefore) clearKeyDayListCaches(owner)
    lostAnswersBefore = countLostAnswers()
    writeKeyDayListCache(owner, query, page)
  }

  const list = usePagedList<KeyDay, KeyDayListQuery>({
    fullPage: KEY_DAY_PAGE_SIZE,
    query: () => (chosen.value ? { categoryId: chosen.value, isPrivate: isPrivate.value } : undefined),
    readCache,
    async fetch({ cursor, query, signal, limit }) {
      const owner = userId()
      const options = { signal, isShowToast: false, retry: true, ...whose }
      const [, page] = await fetchKeyDayPage(query, cursor, options, limit)
      if (page && !cursor) writeCache(owner, query, page)
      return page && toListPage(page)
    },
  })

  /** Without pages. */
  const unconfirmed = usePagedList<KeyDay, KeyDayListQuery>({
    query: () => (isInherit ? undefined : { categoryId: UNCONFIRMED_KEY_DAYS, isPrivate: isPrivate.value }),
    readCache,
    async fetch({ query, signal }) {
      const owner = userId()
      const options = { signal, isShowToast: false, ...whose }
      const [, page] = await fetchKeyDaysWithoutConfirm(query.isPrivate, options)
      if (page) writeCache(owner, query, page)
      return page && toListPage(page)
    },
  })
  const isTopKnown = () => isInherit || ['ended', 'failed'].includes(unconfirmed.state.value)

  const recentlyCompleted = ref<string[]>([])

  /** Tells of sentences that have become key days of the shown list. */
  function markCompleted(analyzing: string[]): void {
    const waiting = idsOf(unconfirmed.items.value)
    const shown = idsOf(list.items.value)
    const completed = analyzing.filter((id) => !waiting.includes(id) && shown.includes(id))
    if (!completed.length) return
    toastHelper.showToast({ title: '已识别成功' })
    recentlyCompleted.value = completed
    setTimeout(() => (recentlyCompleted.value = []), MARK_TIME)
  }

  /** Reloads on their way. */
  let running = 0
  /** Reloads that have failed in a row: what was just saved may be missing. */
  const failures = ref(0)
  async function reloadBoth(reload: () => Promise<void>): Promise<void> {
    const analyzing = idsOf(unconfirmed.items.value.filter(isAnalyzing))
    running++
    await reload()
    running--
    const isOutdated = list.missingReload() || unconfirmed.missingReload()
    // Where nothing but the failure stands, a tap on it tries again.
    const isOnlyFailure = list.state.value === 'failed' && !list.items.value.length
    failures.value = isOutdated && !isOnlyFailure ? failures.value + 1 : 0
    markCompleted(analyzing)
  }

  const refreshAll = (reload?: Reload) =>
    reloadBoth(async () => {
      const shows = await Promise.all([list.prepare(reload), unconfirmed.prepare()])
      for (const show of shows) show?.()
    })

  // On a new day the service counts anew, and what has passed leaves the list.
  watch(useTodayInChina(), () => void refreshAll('shown'))

  /** After a switch to another list; its cached page is shown at once. */
  watch([chosen, isPrivate], ([, isPrivateNow], [, wasPrivate]) => {
    list.reset()
    if (isPrivateNow !== wasPrivate) {
      unconfirmed.reset()
      void unconfirmed.loadMore()
    }
  })
  void unconfirmed.loadMore()

  const { isShown: isTabShown, onDeactivated } = useTabLifecycle('keyDay')
  onDeactivated(() => (list.refreshing.value = false))
  const isPageShown = ref(true)
  onShow(() => (isPageShown.value = true))
  onHide(() => (isPageShown.value = false))
  /** Time until the next reload, in ms; 0 if none is needed. */
  const pollInterval = computed(() => {
    if (!isTabShown.value || !isPageShown.value) return 0
    if ([...list.items.value, ...unconfirmed.items.value].some(isAnalyzing)) return POLL_INTERVAL
    return Math.min(failures.value * RETRY_INTERVAL, LONGEST_RETRY_INTERVAL)
  })
  /** Raised after each reload, to plan the next one. The watcher ends with its page, also while a reload is running. */
  const polls = ref(0)
  watch([pollInterval, polls], ([interval]) => {
    if (!interval) return
    const timer = setTimeout(async () => {
      // A long list takes longer than the interval.
      if (!running) await refreshAll(failures.value ? 'shown' : undefined)
      polls.value++
    }, interval)
    onWatcherCleanup(() => clearTimeout(timer))
  })

  function change(apply: (keyDays: KeyDay[]) => KeyDay[]): void {
    list.change(apply)
    unconfirmed.change(apply)
  }

  const remove = (id: string) => change((keyDays) => keyDays.filter((keyDay) => keyDay.id !== id))

  /** Shows what was saved at once. Its place and its countdown come with the reload. */
  function showSaved({ id, title, content = '', image_urls = [], is_private }: KeyDayUpdateRequest): void {
    if ((is_private === 1) !== isPrivate.value) return remove(id)
    change((keyDays) =>
      keyDays.map((keyDay) => (keyDay.id === id ? { ...keyDay, title, content, image_urls } : keyDay)),
    )
    // It isn't known any more that there is none.
    if (!list.items.value.length) list.reset()
  }

  function renewIfFailed(): void {
    // A key day may have come, gone or moved anywhere.
    if (list.missingReload() || unconfirmed.missingReload()) void refreshAll('shown')
    else list.renewIfFailed()
  }

  /** Also for a tap on "retry": both lists may have failed. The first page may still be in the cache. */
  function loadMore(): Promise<void> {
    return list.state.value === 'failed' && !list.items.value.length ? refreshAll() : list.loadMore()
  }

  /** For a pull. */
  const refresh = () =>
    reloadBoth(async () => {
      const showUnconfirmed = unconfirmed.prepare()
      await list.refresh()
      ;(await showUnconfirmed)?.()
    })

  return {
    list: { ...afterTop(list, isTopKnown), refresh, loadMore, renewIfFailed },
    unconfirmed: unconfirmed.items,
    recentlyCompleted,
    refreshAll,
    remove,
    showSaved,
  }
}
