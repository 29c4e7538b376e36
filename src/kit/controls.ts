import { pause } from './pause'

/**
 * Lets tests bring about what a phone can do to an app: every operation of the kit and every method of a plugin can
 * be set to be missing, to throw, to fail, to stay silent, to answer late or to return a given value. Production
 * builds carry none of this: `__CONTROLS__` is false there and the branches are removed.
 */
export interface Behaviour {
  missing?: boolean
  throws?: string
  fails?: string
  silent?: boolean
  delay?: number
  answer?: unknown
}

interface TraceEntry {
  kind: 'call' | 'toast' | 'loading' | 'modal' | 'event' | 'log' | 'stored'
  name: string
  detail?: unknown
}

/** A failed operation, with the platform's error message. */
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
const testEvents = new Map<string, (payload: unknown) => void>()
const TRACE_LIMIT = 5000

export function behaviourOf(name: string): Behaviour | undefined {
  return __CONTROLS__ ? behaviours.get(name) : undefined
}

export function trace(kind: TraceEntry['kind'], name: string, detail?: unknown): void {
  if (!__CONTROLS__) return
  entries.push({ kind, name, detail })
  if (entries.length > TRACE_LIMIT) entries.splice(0, TRACE_LIMIT / 2)
}

/** Registers an event that tests can raise: a key press, a push message, the end of the process. */
export function registerTestEvent(name: string, raise: (payload: unknown) => void): void {
  if (__CONTROLS__) testEvents.set(name, raise)
}

/** Lets tests control a synchronous function. */
export function controlled<A extends unknown[], R>(name: string, run: (...args: A) => R): (...args: A) => R {
  if (!__CONTROLS__) return run
  return (...args) => {
    trace('call', name, args)
    const behaviour = behaviours.get(name)
    if (!behaviour) return run(...args)
    const failure =
      behaviour.throws ?? behaviour.fails ?? (behaviour.missing ? `${name} is missing` : undefined)
    if (failure !== undefined) throw new KitFailure(failure)
    return 'answer' in behaviour ? (behaviour.answer as R) : run(...args)
  }
}

/** The same for an async function. If nobody awaits it, its failure is no unhandled rejection. */
export function controlledAsync<A extends unknown[], R>(
  name: string,
  run: (...args: A) => Promise<R>,
): (...args: A) => Promise<R> {
  return (...args) => {
    const answer = __CONTROLS__ ? runControlled(name, run, args) : run(...args)
    answer.catch(() => {})
    return answer
  }
}

async function runControlled<A extends unknown[], R>(name: string, run: (...args: A) => Promise<R>, args: A) {
  trace('call', name, args)
  const behaviour = behaviours.get(name)
  if (!behaviour) return run(...args)
  if (behaviour.silent) return new Promise<R>(() => {})
  if (behaviour.delay) await pause(behaviour.delay)
  const failure =
    behaviour.throws ?? behaviour.fails ?? (behaviour.missing ? `${name}:fail not supported` : undefined)
  if (failure !== undefined) throw new KitFailure(failure)
  return 'answer' in behaviour ? (behaviour.answer as R) : run(...args)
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
    const raise = testEvents.get(name)
    if (!raise)
      throw new Error(`Nothing to raise under "${name}". Known: ${[...testEvents.keys()].join(', ')}`)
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
    /** Called by the journeys, from outside the page. */
    controls?: typeof controls
    /** Behaviours set before the app starts. */
    behaviours?: Record<string, Behaviour>
  }
}

if (__CONTROLS__) {
  window.controls = controls
  for (const [name, behaviour] of Object.entries(window.behaviours ?? {})) behaviours.set(name, behaviour)
}
