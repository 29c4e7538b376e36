/** Signed addresses open their files for an hour. This is less, in ms. */
const ADDRESS_LIFE = 50 * 60_000

interface Addressed {
  /** Time since its addresses were loaded, in ms. */
  age: () => number
}

/**
 * Loads vault items again whose addresses have expired, if called before something is opened and when a picture fails:
 *
 *   const renewAddresses = useFreshAddresses(() => [item.value], load)
 *
 *   <main @error.capture="renewAddresses">
 */
export function useFreshAddresses(items: () => (Addressed | undefined)[], load: () => Promise<unknown>) {
  let renewal: Promise<unknown> | undefined

  return async function renewAddresses(): Promise<void> {
    const isNeeded = items().some((item) => item && item.age() > ADDRESS_LIFE)
    if (isNeeded) renewal ??= load().finally(() => (renewal = undefined))
    await renewal
  }
}
