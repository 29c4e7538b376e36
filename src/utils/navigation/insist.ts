/**
 * Repeats a navigation that the guard dropped until it is accepted or no longer wanted.
 * Answers a function that gives up.
 */
export function insist(
  navigate: () => boolean,
  isWanted: () => boolean = () => true,
  interval = 200,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const attempt = () => {
    if (isWanted() && !navigate()) timer = setTimeout(attempt, interval)
  }
  attempt()
  return () => clearTimeout(timer)
}
