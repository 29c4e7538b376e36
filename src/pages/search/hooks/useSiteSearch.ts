import type { SiteFilter } from '@contract/search'
import { computed, ref, shallowRef } from 'vue'
import { bus } from '@/kit/bus'
import type { KeyDay } from '@/utils/key-day/records'
import type { Moment } from '@/utils/moment/records'
import { searchSiteKeyword, searchSiteMoments } from '@/utils/search'

/** Finds the user's own moments and key days by a word, and moments by filters. The newest search wins. */
export function useSiteSearch(onFound: () => void) {
  const moments = shallowRef<Moment[]>([])
  const keyDays = shallowRef<KeyDay[]>([])
  const state = ref<'idle' | 'loading' | 'failed' | 'ended'>('idle')
  let latest = 0
  let repeat = () => {}
  const isSearching = computed(() => state.value !== 'idle')

  async function run(
    ask: () => Promise<{ moments: Moment[]; keyDays: KeyDay[] } | undefined>,
  ): Promise<boolean> {
    const order = ++latest
    repeat = () => void run(ask)
    state.value = 'loading'
    const found = await ask()
    if (order !== latest) return false
    state.value = found ? 'ended' : 'failed'
    moments.value = found?.moments ?? []
    keyDays.value = found?.keyDays ?? []
    return found !== undefined
  }

  async function searchKeyword(keyword: string): Promise<void> {
    if (await run(async () => (await searchSiteKeyword(keyword))[1])) onFound()
  }

  const searchMoments = (filter: SiteFilter) =>
    run(async () => {
      const [, found] = await searchSiteMoments(filter)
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
  bus.on('refresh-key-day-v3', () => keyDays.value.length && repeat())

  return { moments, keyDays, state, isSearching, searchKeyword, searchMoments, reset, repeat: () => repeat() }
}
