import { until } from '@vueuse/core'
import { useNoScreenshots } from '@/hooks/useNoScreenshots'
import { bus } from '@/kit/bus'
import { closeLayers } from '@/kit/layers'

/**
 * For a page with a key day that may be private. Calls `protect` when the user has left an app without start lock:
 * nothing else would ask the next person for a proof. `isPrivate` returns undefined while that isn't known yet.
 */
export function usePrivateKeyDay(isPrivate: () => boolean | undefined, protect: () => void): void {
  useNoScreenshots(isPrivate)
  bus.on('app:left-open', async () => {
    if (!(await until(isPrivate).toMatch((known) => known !== undefined))) return
    // Its photos lie above the page.
    closeLayers()
    protect()
  })
}
