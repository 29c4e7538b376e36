import { behaviourOf, offerRaise, trace } from './controls'
import { attempt, shielded } from './errors'

/**
 * Native plugins by their exact names. The phone's shell puts its plugins into `mivraShell` before the program
 * starts; where it brings none, the stand-in serves. Whoever types a plugin declares it beside its stand-in:
 * `declare module '@/kit/plugins' { interface Plugins { 'Uni-Asr': SpeechPlugin } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface Plugins {}

type NativeListener = (payload: unknown) => void

export interface NativeEvents {
  addEventListener(name: string, listener: NativeListener): void
  removeEventListener(name: string, listener: NativeListener): void
}

declare global {
  interface Window {
    mivraShell?: { plugins: Partial<Record<string, object>>; events?: NativeEvents }
  }
}

const standIns = new Map<string, () => object>()
const made = new Map<string, object>()

export function standIn<N extends keyof Plugins>(name: N, make: () => Plugins[N] & object): void {
  standIns.set(String(name), make)
}

/**
 * The plugin, or nothing where neither the phone nor this build has it, or where it can't be loaded. Its methods can
 * still be missing, throw or stay silent: call them by `askPlugin` and `tellPlugin`.
 */
export const plugin = <N extends keyof Plugins>(name: N): Plugins[N] | undefined => attempt(() => load(name))

function load<N extends keyof Plugins>(name: N): Plugins[N] | undefined {
  const key = String(name)
  const told = behaviourOf(key)
  if (told?.throws) throw new Error(told.throws)
  if (told?.missing) return undefined
  const known = made.get(key)
  if (known) return known as Plugins[N]
  const found = window.mivraShell?.plugins[key] ?? standIns.get(key)?.()
  if (!found) return undefined
  const ready = __CONTROLS__ ? steerable(key, found) : found
  made.set(key, ready)
  return ready as Plugins[N]
}

/** In test builds each method obeys `controls.set('plugin.method', …)`; its callback is its last function argument. */
function steerable(name: string, target: object): object {
  return new Proxy(target, {
    get(object, method, receiver) {
      const value = Reflect.get(object, method, receiver) as unknown
      const path = `${name}.${String(method)}`
      const told = behaviourOf(path)
      if (told?.missing) return undefined
      if (typeof value !== 'function') return value
      return (...args: unknown[]) => {
        trace('call', path, args)
        if (told?.throws) throw new Error(told.throws)
        const callback = args.findLast((argument) => typeof argument === 'function') as
          NativeListener | undefined
        if (told?.silent) return undefined
        const run = () => {
          if (told && 'answer' in told) return callback ? callback(told.answer) : told.answer
          if (told?.fails)
            return callback?.({ success: false, message: told.fails, errorMessage: told.fails })
          return (value as (...args: unknown[]) => unknown).apply(object, args)
        }
        return told?.delay ? void setTimeout(run, told.delay) : run()
      }
    },
  })
}

const listeners = new Map<string, Set<NativeListener>>()

/** Raises a native event from a stand-in, or from a test. */
export function raiseNativeEvent(name: string, payload: unknown): void {
  for (const listener of [...(listeners.get(name) ?? [])]) shielded(listener, payload)
}

offerRaise('nativeEvent', (event) => {
  const { name, payload } = event as { name: string; payload: unknown }
  raiseNativeEvent(name, payload)
})

const ownEvents: NativeEvents = {
  addEventListener: (name, listener) =>
    void listeners.set(name, (listeners.get(name) ?? new Set()).add(listener)),
  removeEventListener: (name, listener) => void listeners.get(name)?.delete(listener),
}

/** The channel on which plugins tell what happens; it, or one of its two operations, may be missing. */
export function nativeEvents(): Partial<NativeEvents> | undefined {
  if (behaviourOf('nativeEvents')?.missing) return undefined
  return window.mivraShell?.events ?? ownEvents
}
