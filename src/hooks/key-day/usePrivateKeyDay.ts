import { ref, watch } from 'vue'
import { useNoScreenshots } from '@/hooks/useNoScreenshots'
import { bus } from '@/kit/bus'
import { closeLayers } from '@/kit/layers'

/**
 * For a page with a key day that may be private. Calls `protect` when the user has left an app without start lock:
 * nothing else would ask the next person for a proof. While `isPrivate` returns undefined that isn't known yet.
 */
export function usePrivateKeyDay(isPrivate: () => boolean | undefined, protect: () => void): void {
  useNoScreenshots(isPrivate)
  const isLeft = ref(false)
  bus.on('app:left-open', () => (isLeft.value = true))
  watch([isLeft, isPrivate], ([wasLeft, isNowPrivate]) => {
    if (!wasLeft || isNowPrivate === undefined) return
    isLeft.value = false
    if (!isNowPrivate) return
    // Its photos lie above the page.
    closeLayers()
    protect()
  })
}
