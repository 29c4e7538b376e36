import { getCurrentScope, onScopeDispose } from 'vue'
import { trace } from './controls'
import { copyOf } from './copy'
import { runAndReport } from './errors'

/**
 * The app-wide events with their payloads. Declare an event beside the code that sends it:
 * `declare module '@/kit/bus' { interface BusEvents { 'auth:success': void } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface BusEvents {}

type Name = keyof BusEvents
type Listener<N extends Name> = (payload: BusEvents[N]) => void
type Payload<N extends Name> = BusEvents[N] extends void ? [] : [payload: BusEvents[N]]

const listeners = new Map<PropertyKey, Set<(payload: never) => void>>()

/** Listens until the current component, hook or store ends, or until the returned function is called. */
function on<N extends Name>(name: N, listener: Listener<N>): () => void {
  const set = listeners.get(name) ?? new Set()
  listeners.set(name, set.add(listener))
  const stop = () => off(name, listener)
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}

function off<N extends Name>(name: N, listener: Listener<N>): void {
  listeners.get(name)?.delete(listener)
}

function once<N extends Name>(name: N, listener: Listener<N>): () => void {
  const stop = on(name, (payload) => {
    stop()
    listener(payload)
  })
  return stop
}

/** Calls all listeners at once, in the order they were added. */
function emit<N extends Name>(name: N, ...[payload]: Payload<N>): void {
  trace('event', String(name), payload)
  for (const listener of [...(listeners.get(name) ?? [])])
    runAndReport(() => listener(copyOf(payload) as never))
}

export const bus = { on, once, off, emit }
