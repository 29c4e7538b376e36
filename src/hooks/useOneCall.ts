import { useThisPage } from '@/hooks/useThisPage'

/**
 * For a page whose taps call the service: one call at a time, with the loading indicator. With `mask` the page takes no
 * taps meanwhile.
 */
export function useOneCall({ mask = false } = {}) {
  const { waitFor, leave } = useThisPage()
  let isBusy = false

  /** Returns undefined if another call is running or if the page has closed. */
  async function ask<T>(title: string, makeCall: () => Promise<T>): Promise<T | undefined> {
    if (isBusy) return undefined
    isBusy = true
    const answer = await waitFor(title, makeCall(), mask)
    isBusy = false
    return answer
  }

  return { ask, leave }
}
