/** The answer, or `fallback` when none has come within `limit` ms; a later one changes nothing. */
export const within = <T>(limit: number, answer: Promise<T>, fallback: T): Promise<T> =>
  Promise.race([answer, new Promise<T>((resolve) => setTimeout(resolve, limit, fallback))])
