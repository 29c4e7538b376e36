import type { Plugins } from '@contract/shell'
import { runAndLog } from './errors'
import { logger } from './log'
import { plugin } from './plugins'
import { withTimeout } from './with-timeout'

const ANSWER_TIMEOUT = 10_000
const log = logger('[Plugin]')

type MethodOf<N extends keyof Plugins, M extends keyof Plugins[N]> = Extract<
  Plugins[N][M],
  (...args: never[]) => unknown
>
/** The arguments of a method before its callback, which comes last. */
type ArgsBeforeCallback<Method> = Method extends (...args: [...infer Before, infer _Callback]) => unknown
  ? Before
  : never
type Answer<Method> = Method extends (...args: [...infer _Before, (answer: infer A) => void]) => unknown
  ? A
  : never

/**
 * Calls a plugin method that answers by a callback: `await askPlugin('Umeng-Push', 'setBadge', [3])`. Returns
 * undefined if the plugin or the method is missing, throws, answers nothing or doesn't answer within `timeout` ms.
 * Only the first answer counts. Use `Infinity` where the user answers.
 */
export function askPlugin<N extends keyof Plugins, M extends keyof Plugins[N] & string>(
  name: N,
  method: M,
  args: ArgsBeforeCallback<MethodOf<N, M>>,
  timeout = ANSWER_TIMEOUT,
): Promise<Answer<MethodOf<N, M>> | undefined> {
  return firstAnswer((answer) => {
    const run = find(name, method)
    return run ? run(...(args as unknown[]), answer) : answer()
  }, timeout)
}

/** Calls a plugin method without an answer: `tellPlugin('Umeng-Push', 'onAppStart')`. Returns true if it ran. */
export function tellPlugin<N extends keyof Plugins, M extends keyof Plugins[N] & string>(
  name: N,
  method: M,
  ...args: Parameters<MethodOf<N, M>>
): boolean {
  const call = () => {
    const run = find(name, method)
    run?.(...args)
    return run !== undefined
  }
  return runAndLog(call, log.warn) ?? false
}

function find(name: keyof Plugins, method: string) {
  const found = plugin(name) as Record<string, (...args: unknown[]) => unknown> | undefined
  return found?.[method]?.bind(found)
}

/** Like `askPlugin`, for a method with several callbacks: `ask` decides which of them answers. */
export function firstAnswer<A>(
  ask: (answer: (value?: A | null) => void) => unknown,
  timeout = ANSWER_TIMEOUT,
): Promise<A | undefined> {
  const answered = new Promise<A | undefined>((resolve) => {
    // async, so that a rejected promise is caught too.
    const run = async () => {
      await ask((value) => resolve(value ?? undefined))
    }
    run().catch((error) => {
      log.warn(error)
      resolve(undefined)
    })
  })
  return withTimeout(answered, timeout)
}
