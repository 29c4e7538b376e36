import { attempt } from './errors'
import { logger } from './log'
import { plugin, type Plugins } from './plugins'

const LIMIT = 10_000
const log = logger('[Plugin]')

type MethodOf<N extends keyof Plugins, M extends keyof Plugins[N]> = Extract<
  Plugins[N][M],
  (...args: never[]) => unknown
>
/** What a method takes before its callback, which comes last. */
type Given<Method> = Method extends (...args: [...infer Before, infer _Callback]) => unknown ? Before : never
type Answer<Method> = Method extends (...args: [...infer _Before, (answer: infer A) => void]) => unknown
  ? A
  : never

/**
 * Asks a plugin that answers by a callback: `await askPlugin('Umeng-Push', 'setBadge', [3])`. Nothing comes back when
 * the plugin or its method is missing, throws, answers nothing, or is silent for `limit` ms; a second or late answer
 * changes nothing. Give `Infinity` as limit where a person answers.
 */
export function askPlugin<N extends keyof Plugins, M extends keyof Plugins[N] & string>(
  name: N,
  method: M,
  args: Given<MethodOf<N, M>>,
  limit = LIMIT,
): Promise<Answer<MethodOf<N, M>> | undefined> {
  return firstAnswer((answer) => {
    const run = find(name, method)
    return run ? run(...(args as unknown[]), answer) : answer()
  }, limit)
}

/** Tells a plugin something that it doesn't answer: `tellPlugin('Umeng-Push', 'onAppStart')`. True when it took it. */
export function tellPlugin<N extends keyof Plugins, M extends keyof Plugins[N] & string>(
  name: N,
  method: M,
  ...args: Parameters<MethodOf<N, M>>
): boolean {
  const tell = () => {
    const run = find(name, method)
    run?.(...args)
    return run !== undefined
  }
  return attempt(tell, log.warn) ?? false
}

function find(name: keyof Plugins, method: string) {
  const found = plugin(name) as Record<string, (...args: unknown[]) => unknown> | undefined
  return found?.[method]?.bind(found)
}

/** `askPlugin` for a method with several callbacks: `ask` decides which of them answers. */
export function firstAnswer<A>(
  ask: (answer: (value?: A | null) => void) => unknown,
  limit = LIMIT,
): Promise<A | undefined> {
  return new Promise((resolve) => {
    const timer = limit === Infinity ? undefined : setTimeout(resolve, limit)
    const answer = (value?: A | null) => {
      clearTimeout(timer)
      resolve(value ?? undefined)
    }
    // As an async function it also turns a promise that fails into an answer.
    const asking = async () => void (await ask(answer))
    asking().catch((error) => {
      log.warn(error)
      answer()
    })
  })
}
