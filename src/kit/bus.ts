import { getCurrentScope, onScopeDispose } from 'vue'
import { trace } from './controls'
import { copyOf } from './copy'
import { attempt, shielded } from './errors'

/**
 * The app-wide events with their payloads. Whoever owns an event declares it beside its code:
 * `declare module '@/kit/bus' { interface BusEvents { 'auth:success': void } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface BusEvents {}

type Name = keyof BusEvents
type Listener<N extends Name> = (payload: BusEvents[N]) => void
type Payload<N extends Name> = BusEvents[N] extends void ? [] : [payload: BusEvents[N]]

const listeners = new Map<PropertyKey, Set<(payload: never) => void>>()

/** Listens until the component, hook or store that asked for it ends, or until the answered function is called. */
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

/** Everybody has heard it, in the order of listening, before the next statement of the sender. */
function emit<N extends Name>(name: N, ...[payload]: Payload<N>): void {
  trace('event', String(name), payload)
  const hear: (run: () => void) => void = String(name) === 'app:global-error-reported' ? attempt : shielded
  for (const listener of [...(listeners.get(name) ?? [])]) hear(() => listener(copyOf(payload) as never))
}

export const bus = { on, once, off, emit }
