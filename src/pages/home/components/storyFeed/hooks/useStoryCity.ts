import { ref } from 'vue'
import { locateCity } from '@/hooks/locateCity'
import { bus } from '@/kit/bus'
import { storage } from '@/kit/storage'
import { reportLocation, shortCityName } from '@/utils/region/city'
import { toastHelper } from '@/utils/toast'

const KEY = 'varnel:story:current_city'
const DEFAULT_CITY = '深圳'

/** The city whose stories are shown: the chosen one, else the phone's, else a default one. */
export function useStoryCity() {
  const city = ref(shortCityName(storage.get(KEY) || ''))
  let isLocating = false

  function choose(name: string): void {
    city.value = shortCityName(name)
    storage.set(KEY, city.value)
  }
  // The next user must not learn where the last one lives.
  bus.on('user:session-ended', () => {
    city.value = ''
    storage.remove(KEY)
  })
  bus.on('story-city-selected', (selected) => choose(selected.city))

  async function ensureCity(): Promise<void> {
    if (city.value || isLocating) return
    isLocating = true
    const found = await locateCity()
    isLocating = false
    if (!('message' in found)) void reportLocation(found)
    // The user may have chosen one meanwhile.
    if (city.value) return
    if ('message' in found) toastHelper.showToast({ title: `${found.message}，已为您切换到${DEFAULT_CITY}` })
    choose('message' in found ? DEFAULT_CITY : found.city)
  }

  return { city, ensureCity }
}
