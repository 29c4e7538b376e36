import type { SiteFilter } from '@contract/search'
import { computed, ref, shallowRef } from 'vue'
import { bus } from '@/kit/bus'
import type { KeyDay } from '@/utils/key-day/records'
import type { Moment } from '@/utils/moment/records'
import type { CallOptions } from '@/utils/request'
import { searchSiteKeyword, searchSiteMoments } from '@/utils/search'

const NOTHING = { moments: [], keyDays: [] }

/** Finds the user's own moments and key days by a word, and moments by filters. The newest search wins. */
export function useSiteSearch(onFound: () => void) {
  const moments = shallowRef<Moment[]>([])
  const keyDays = shallowRef<KeyDay[]>([])
  const state = ref<'idle' | 'loading' | 'failed' | 'ended'>('idle')
  /** Raised by each search of the user's own: its results begin at the top. */
  const round = ref(0)
  /** Deleted since the page was opened: a late answer may still have them. */
  const goneIds = new Set<string>()
  const isThere = ({ id }: { id: string }) => !goneIds.has(id)
  let latest = 0
  let repeat: (options?: { isQuiet: boolean }) => void = () => {}
  const isSearching = computed(() => state.value !== 'idle')

  async function run(
    ask: (options: CallOptions) => Promise<{ moments: Moment[]; keyDays: KeyDay[] } | undefined>,
    { isQuiet = false } = {},
  ): Promise<boolean> {
    const order = ++latest
    repeat = (options) => void run(ask, options)
    if (!isQuiet) {
      state.value = 'loading'
      round.value++
    }

    const found = await ask({ isShowToast: false })
    // What nobody has asked for changes nothing when it fails.
    if (order !== latest || (isQuiet && !found)) return false
    state.value = found ? 'ended' : 'failed'
    moments.value = found?.moments.filter(isThere) ?? []
    keyDays.value = found?.keyDays.filter(isThere) ?? []
    return found !== undefined
  }

  async function searchKeyword(keyword: string): Promise<void> {
    if (await run(async (options) => (await searchSiteKeyword(keyword, options))[1])) onFound()
  }

  /** The filters are for moments alone: the word finds its key days as before. */
  const searchMoments = (filter: SiteFilter) =>
    run(async (options) => {
      const [[, found], byWord] = await Promise.all([
        searchSiteMoments(filter, options),
        filter.keyword ? searchSiteKeyword(filter.keyword, options).then(([, answer]) => answer) : NOTHING,
      ])
      return found && byWord && { moments: found, keyDays: byWord.keyDays }
    })

  function reset(): void {
    latest++
    state.value = 'idle'
    moments.value = []
    keyDays.value = []
  }

  function forget({ id }: { id: string }): void {
    goneIds.add(id)
    moments.value = moments.value.filter(isThere)
    keyDays.value = keyDays.value.filter(isThere)
  }
  bus.on('momentDeleted', forget)
  bus.on('key-day-deleted', forget)
  const patch = (id: string, values: Partial<Moment>) =>
    (moments.value = moments.value.map((moment) => (moment.id === id ? { ...moment, ...values } : moment)))
  bus.on('updateShortNote', (moment) => patch(moment.id, moment))
  bus.on('storyValuesChanged', ({ id, values }) => patch(id, values))
  bus.on('refresh-key-day-v3', () => {
    if (keyDays.value.length) repeat({ isQuiet: true })
  })

  return {
    moments,
    keyDays,
    state,
    round,
    isSearching,
    searchKeyword,
    searchMoments,
    reset,
    repeat: () => repeat(),
  }
}
