import { pause } from './pause'

/**
 * What a phone can do to an app, brought about by a test: every operation of the kit and every method of a
 * plugin can be told to be missing, to throw, to fail, to stay silent, to answer late or to answer a given
 * value. Production builds carry none of this: `__CONTROLS__` is false there and the branches fall away.
 */
export interface Behaviour {
  missing?: boolean
  throws?: string
  fails?: string
  silent?: boolean
  delay?: number
  answer?: unknown
}

export interface TraceEntry {
  kind: 'call' | 'toast' | 'loading' | 'modal' | 'event' | 'log' | 'stored' | 'request'
  name: string
  detail?: unknown
}

/** Why an operation failed, in the words of the platform. */
export class KitFailure extends Error {
  constructor(
    readonly errMsg: string,
    readonly code?: number,
  ) {
    super(errMsg)
    this.name = 'KitFailure'
  }
}

const behaviours = new Map<string, Behaviour>()
const entries: TraceEntry[] = []
const raisers = new Map<string, (payload: unknown) => void>()
const TRACE_LIMIT = 5000

export function behaviourOf(name: string): Behaviour | undefined {
  return __CONTROLS__ ? behaviours.get(name) : undefined
}

export function trace(kind: TraceEntry['kind'], name: string, detail?: unknown): void {
  if (!__CONTROLS__) return
  entries.push({ kind, name, detail })
  if (entries.length > TRACE_LIMIT) entries.splice(0, TRACE_LIMIT / 2)
}

/** Offers tests something to bring about: a key press, a push message, the end of the process. */
export function offerRaise(name: string, raise: (payload: unknown) => void): void {
  if (__CONTROLS__) raisers.set(name, raise)
}

/** An operation that answers at once. */
export function controlled<A extends unknown[], R>(name: string, run: (...args: A) => R): (...args: A) => R {
  if (!__CONTROLS__) return run
  return (...args) => {
    trace('call', name, args)
    const told = behaviours.get(name)
    if (!told) return run(...args)
    const failure = told.throws ?? told.fails ?? (told.missing ? `${name} is missing` : undefined)
    if (failure !== undefined) throw new KitFailure(failure)
    return 'answer' in told ? (told.answer as R) : run(...args)
  }
}

/** An operation that answers later. Its failure, when nobody waits for it, is no unhandled rejection. */
export function controlledAsync<A extends unknown[], R>(
  name: string,
  run: (...args: A) => Promise<R>,
): (...args: A) => Promise<R> {
  return (...args) => {
    const answer = __CONTROLS__ ? answerAsTold(name, run, args) : run(...args)
    answer.catch(() => {})
    return answer
  }
}

async function answerAsTold<A extends unknown[], R>(name: string, run: (...args: A) => Promise<R>, args: A) {
  trace('call', name, args)
  const told = behaviours.get(name)
  if (!told) return run(...args)
  if (told.silent) return new Promise<R>(() => {})
  if (told.delay) await pause(told.delay)
  const failure = told.throws ?? told.fails ?? (told.missing ? `${name}:fail not supported` : undefined)
  if (failure !== undefined) throw new KitFailure(failure)
  return 'answer' in told ? (told.answer as R) : run(...args)
}

export const controls = {
  set(name: string, behaviour: Behaviour) {
    behaviours.set(name, behaviour)
  },
  reset(name?: string) {
    if (name) behaviours.delete(name)
    else behaviours.clear()
  },
  raise(name: string, payload?: unknown) {
    const raise = raisers.get(name)
    if (!raise)
      throw new Error(`Nothing to raise under "${name}". There is: ${[...raisers.keys()].join(', ')}`)
    raise(payload)
  },
  records(kind?: TraceEntry['kind']) {
    return kind ? entries.filter((entry) => entry.kind === kind) : [...entries]
  },
  forget() {
    entries.length = 0
  },
}

declare global {
  const __CONTROLS__: boolean
  interface Window {
    /** Reached by journeys from outside the page. */
    controls?: typeof controls
    /** What a test wants to hold from the first moment of a start. */
    behaviours?: Record<string, Behaviour>
  }
}

if (__CONTROLS__) {
  window.controls = controls
  for (const [name, behaviour] of Object.entries(window.behaviours ?? {})) behaviours.set(name, behaviour)
}
