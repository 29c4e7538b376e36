import { KEY_DAY_AI_STATUS } from '@contract/key-days'
import { useTimeoutFn } from '@vueuse/core'
import { computed, type Ref, ref, watch } from 'vue'
import { type Reload, usePagedList } from '@/hooks/list/usePagedList'
import { useTabLifecycle } from '@/hooks/useTabLifecycle'
import { onHide, onShow } from '@/kit/pages'
import { useUserStore } from '@/store/modules/user'
import { OWN_DATA } from '@/utils/inheritance'
import { readKeyDayListCache, writeKeyDayListCache } from '@/utils/key-day/cache'
import {
  fetchKeyDayPage,
  fetchKeyDaysWithoutConfirm,
  KEY_DAY_PAGE_SIZE,
  type KeyDayListQuery,
} from '@/utils/key-day/calls'
import type { KeyDay } from '@/utils/key-day/records'
import { toastHelper } from '@/utils/toast'

const POLL_INTERVAL = 1500
/** How long a key day that has just been recognised is marked, in ms. */
const MARK_TIME = 3000

const isAnalyzing = ({ ai_status }: KeyDay) => ai_status === KEY_DAY_AI_STATUS.ANALYZING
const idsOf = (keyDays: KeyDay[]) => keyDays.map(({ id }) => id)

/**
 * The two lists of the tab: the key days of the chosen category, and above them those that the service has recognised
 * and the user hasn't confirmed. They are loaded together and appear together. While the service is reading a sentence,
 * they are loaded again and again, but only while the tab is in front.
 */
export function useKeyDayLists(chosen: Ref<string>, isPrivate: Ref<boolean>, isInherit: boolean) {
  const user = useUserStore()
  const userId = () => String(user.userInfo?.id ?? '')

  /** The tab may load while its user reads what somebody has left to him. */
  const whose = isInherit ? {} : OWN_DATA
  const list = usePagedList<KeyDay, KeyDayListQuery>({
    fullPage: KEY_DAY_PAGE_SIZE,
    query: () => (chosen.value ? { categoryId: chosen.value, isPrivate: isPrivate.value } : undefined),
    readCache({ cursor, query }) {
      const page = cursor || isInherit ? undefined : readKeyDayListCache(userId(), query)
      return page && { items: page.keyDays, next: page.nextCursor }
    },
    async fetch({ cursor, query, signal, limit }) {
      const owner = userId()
      const options = { signal, isShowToast: false, retry: true, ...whose }
      const [, page] = await fetchKeyDayPage(query, cursor, options, limit)
      if (page && !cursor && !isInherit && owner === userId()) writeKeyDayListCache(owner, query, page)
      return page && { items: page.keyDays, next: page.nextCursor }
    },
  })

  /** Without pages. */
  const unconfirmed = usePagedList<KeyDay, boolean>({
    query: () => (isInherit ? undefined : isPrivate.value),
    async fetch({ query, signal }) {
      const [, answer] = await fetchKeyDaysWithoutConfirm(query, { signal, isShowToast: false, ...whose })
      return answer && { items: answer.keyDays }
    },
  })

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

  async function refreshAll(reload?: Reload): Promise<void> {
    const analyzing = idsOf(unconfirmed.items.value.filter(isAnalyzing))
    const shows = await Promise.all([list.prepare(reload), unconfirmed.prepare()])
    for (const show of shows) show?.()
    markCompleted(analyzing)
  }

  /** After a switch to another list; its cached page is shown at once. */
  watch([chosen, isPrivate], ([, isPrivateNow], [, wasPrivate]) => {
    list.reset()
    if (isPrivateNow !== wasPrivate) {
      unconfirmed.reset()
      void unconfirmed.renew()
    }
  })
  void unconfirmed.renew()

  const isTabShown = ref(true)
  const isPageShown = ref(true)
  onShow(() => (isPageShown.value = true))
  onHide(() => (isPageShown.value = false))
  const needsPoll = computed(
    () =>
      isTabShown.value &&
      isPageShown.value &&
      [...list.items.value, ...unconfirmed.items.value].some(isAnalyzing),
  )
  const { start: pollLater, stop: stopPolling } = useTimeoutFn(
    async () => {
      await refreshAll()
      if (needsPoll.value) pollLater()
    },
    POLL_INTERVAL,
    { immediate: false },
  )
  watch(needsPoll, (isNeeded) => (isNeeded ? pollLater() : stopPolling()))
  const tab = useTabLifecycle('keyDay')
  tab.onActivated(() => {
    isTabShown.value = true
  })
  tab.onDeactivated(() => {
    isTabShown.value = false
    list.refreshing.value = false
  })

  function remove(id: string): void {
    const without = (keyDays: KeyDay[]) => keyDays.filter((keyDay) => keyDay.id !== id)
    list.change(without)
    unconfirmed.change(without)
  }

  function renewIfFailed(): void {
    const reload = list.missingReload() ?? unconfirmed.missingReload()
    if (reload) void refreshAll(reload)
    else list.renewIfFailed()
  }

  /** Also for a tap on "retry": both lists may have failed. The first page may still be in the cache. */
  function loadMore(): Promise<void> {
    return list.state.value === 'failed' && !list.items.value.length ? refreshAll() : list.loadMore()
  }

  /** For a pull. */
  async function refresh(): Promise<void> {
    const analyzing = idsOf(unconfirmed.items.value.filter(isAnalyzing))
    const showUnconfirmed = unconfirmed.prepare()
    await list.refresh()
    ;(await showUnconfirmed)?.()
    markCompleted(analyzing)
  }

  return {
    list: { ...list, refresh, loadMore, renewIfFailed },
    unconfirmed: unconfirmed.items,
    recentlyCompleted,
    refreshAll,
    remove,
  }
}
