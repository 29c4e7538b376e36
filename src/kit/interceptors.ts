import { shielded } from './errors'

export interface Callbacks<Answer = void> {
  success?: (answer: Answer) => void
  fail?: (failure: { errMsg: string }) => void
  /** Once, after either of the two; for navigations when the transition has ended. */
  complete?: () => void
}

/** Watches an operation of the kit: `invoke` runs before it and may refuse it by answering false. */
export interface Interceptor<Options = never> extends Callbacks<unknown> {
  invoke?: (options: Options) => boolean | void
}

const interceptors = new Map<string, Interceptor[]>()

export function intercept<Options>(operation: string, interceptor: Interceptor<Options>): void {
  interceptors.set(operation, [...(interceptors.get(operation) ?? []), interceptor as Interceptor])
}

/** Runs an operation between its interceptors and its caller: they hear each outcome first. */
export function runIntercepted<Answer>(
  operation: string,
  options: unknown,
  caller: Callbacks<Answer>,
  run: (callbacks: Callbacks<Answer>) => void,
): void {
  const watching = interceptors.get(operation) ?? []
  const tell = <K extends 'success' | 'fail' | 'complete'>(when: K, value?: unknown) => {
    for (const one of watching) shielded(() => (one[when] as ((value: unknown) => void) | undefined)?.(value))
  }
  if (watching.some((one) => shielded(() => one.invoke?.(options as never)) === false)) {
    queueMicrotask(() => {
      shielded(() => caller.fail?.({ errMsg: `${operation}:fail refused` }))
      shielded(() => caller.complete?.())
    })
    return
  }
  run({
    success: (answer) => (tell('success', answer), caller.success?.(answer)),
    fail: (failure) => (tell('fail', failure), caller.fail?.(failure)),
    complete: () => (tell('complete'), caller.complete?.()),
  })
}

/** The same for an operation that answers a promise. */
export function interceptedAsync<A extends unknown[], R>(operation: string, run: (...args: A) => Promise<R>) {
  return (...args: A): Promise<R> =>
    new Promise<R>((resolve, reject) => {
      runIntercepted<R>(operation, args[0], { success: resolve, fail: reject }, (told) => {
        void run(...args)
          .then(told.success, told.fail)
          .finally(told.complete)
      })
    })
}
