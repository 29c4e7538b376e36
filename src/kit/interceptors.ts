import { runAndReport } from './errors'

export interface Callbacks<Answer = void> {
  success?: (answer: Answer) => void
  fail?: (failure: { errMsg: string }) => void
  /** Called once after `success` or `fail`; for navigations when the transition has ended. */
  complete?: () => void
}

/** Watches an operation of the kit. `invoke` runs before it and can refuse it by returning false. */
interface Interceptor<Options = never> extends Callbacks<unknown> {
  invoke?: (options: Options) => boolean | void
}

const interceptors = new Map<string, Interceptor[]>()

export function intercept<Options>(operation: string, interceptor: Interceptor<Options>): void {
  interceptors.set(operation, [...(interceptors.get(operation) ?? []), interceptor as Interceptor])
}

/** Runs an operation with its interceptors, which get each result before the caller. */
export function runIntercepted<Answer>(
  operation: string,
  options: unknown,
  caller: Callbacks<Answer>,
  run: (callbacks: Callbacks<Answer>) => void,
): void {
  const active = interceptors.get(operation) ?? []
  const notify = <K extends 'success' | 'fail' | 'complete'>(when: K, value?: unknown) => {
    for (const one of active)
      runAndReport(() => (one[when] as ((value: unknown) => void) | undefined)?.(value))
  }
  if (active.some((one) => runAndReport(() => one.invoke?.(options as never)) === false)) {
    queueMicrotask(() => {
      runAndReport(() => caller.fail?.({ errMsg: `${operation}:fail refused` }))
      runAndReport(() => caller.complete?.())
    })
    return
  }
  run({
    success: (answer) => (notify('success', answer), caller.success?.(answer)),
    fail: (failure) => (notify('fail', failure), caller.fail?.(failure)),
    complete: () => (notify('complete'), caller.complete?.()),
  })
}
