/** Resolves with the answer, or with `fallback` after `timeout` ms. A later answer is ignored. */
export function withTimeout<T>(answer: Promise<T>, timeout: number): Promise<T | undefined>
export function withTimeout<T>(answer: Promise<T>, timeout: number, fallback: T): Promise<T>
export function withTimeout<T>(answer: Promise<T>, timeout: number, fallback?: T): Promise<T | undefined> {
  if (timeout === Infinity) return answer
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, timeout, fallback)
    answer.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
