/** A span of time that something opens and that closes by itself. */
export function timeWindow(length: number) {
  let until = 0
  return {
    open: () => void (until = Date.now() + length),
    close: () => void (until = 0),
    isOpen: () => Date.now() <= until,
  }
}
