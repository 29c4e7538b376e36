import type { SiteFilter } from '@contract/search'
import { computed, ref, shallowRef } from 'vue'
import { bus } from '@/kit/bus'
import type { KeyDay } from '@/utils/key-day/records'
import type { Moment } from '@/utils/moment/records'
import type { CallOptions } from '@/utils/request'
import { searchSiteKeyword, searchSiteMoments } from '@/utils/search'

/** Finds the user's own moments and key days by a word, and moments by filters. The newest search wins. */
export function useSiteSearch(onFound: () => void) {
  const moments = shallowRef<Moment[]>([])
  const keyDays = shallowRef<KeyDay[]>([])
  const state = ref<'idle' | 'loading' | 'failed' | 'ended'>('idle')
  let latest = 0
  let repeat: (options?: { isQuiet: boolean }) => void = () => {}
  const isSearching = computed(() => state.value !== 'idle')

  async function run(
    ask: (options: CallOptions) => Promise<{ moments: Moment[]; keyDays: KeyDay[] } | undefined>,
    { isQuiet = false } = {},
  ): Promise<boolean> {
    const order = ++latest
    repeat = (options) => void run(ask, options)
    if (!isQuiet) state.value = 'loading'
    const found = await ask({ isShowToast: false })
    // What nobody has asked for changes nothing when it fails.
    if (order !== latest || (isQuiet && !found)) return false
    state.value = found ? 'ended' : 'failed'
    moments.value = found?.moments ?? []
    keyDays.value = found?.keyDays ?? []
    return found !== undefined
  }

  async function searchKeyword(keyword: string): Promise<void> {
    if (await run(async (options) => (await searchSiteKeyword(keyword, options))[1])) onFound()
  }

  const searchMoments = (filter: SiteFilter) =>
    run(async (options) => {
      const [, found] = await searchSiteMoments(filter, options)
      return found && { moments: found, keyDays: [] }
    })

  function reset(): void {
    latest++
    state.value = 'idle'
    moments.value = []
    keyDays.value = []
  }

  bus.on('momentDeleted', ({ id }) => (moments.value = moments.value.filter((moment) => moment.id !== id)))
  bus.on('updateShortNote', (changed) => {
    moments.value = moments.value.map((moment) => (moment.id === changed.id ? changed : moment))
  })
  bus.on('key-day-deleted', ({ id }) => (keyDays.value = keyDays.value.filter((keyDay) => keyDay.id !== id)))
  bus.on('refresh-key-day-v3', () => {
    if (keyDays.value.length) repeat({ isQuiet: true })
  })

  return { moments, keyDays, state, isSearching, searchKeyword, searchMoments, reset, repeat: () => repeat() }
}
