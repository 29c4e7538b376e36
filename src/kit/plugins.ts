import { behaviourOf, registerTestEvent, trace } from './controls'
import { runAndLog, runAndReport } from './errors'

/**
 * Native plugins by their exact names. The phone's shell sets its plugins in `mivraShell` before the program starts;
 * without them a stand-in is used. Declare a plugin's type beside its stand-in:
 * `declare module '@/kit/plugins' { interface Plugins { 'Uni-Asr': SpeechPlugin } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface Plugins {}

export type { AnimationStyles } from './stand-ins/animation'
export type { Carrier, CarrierAnswer, CarrierLoginPlugin, CarrierStep } from './stand-ins/carrier-login'
export type * from './stand-ins/upload-engine/records'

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
const loadedPlugins = new Map<string, object>()

export function standIn<N extends keyof Plugins>(name: N, make: () => Plugins[N] & object): void {
  standIns.set(String(name), make)
}

/**
 * Returns undefined if neither the phone nor this build has the plugin, or if it can't be loaded. Its methods can
 * still be missing, throw or never answer: call them by `askPlugin` and `tellPlugin`.
 */
export const plugin = <N extends keyof Plugins>(name: N): Plugins[N] | undefined =>
  runAndLog(() => load(name))

function load<N extends keyof Plugins>(name: N): Plugins[N] | undefined {
  const key = String(name)
  const behaviour = behaviourOf(key)
  if (behaviour?.throws) throw new Error(behaviour.throws)
  if (behaviour?.missing) return undefined
  const known = loadedPlugins.get(key)
  if (known) return known as Plugins[N]
  const found = window.mivraShell?.plugins[key] ?? standIns.get(key)?.()
  if (!found) return undefined
  const ready = __CONTROLS__ ? controllable(key, found) : found
  loadedPlugins.set(key, ready)
  return ready as Plugins[N]
}

/**
 * In test builds `controls.set('plugin.method', …)` controls each method. Its callback is its last function argument.
 */
function controllable(name: string, target: object): object {
  return new Proxy(target, {
    get(object, method, receiver) {
      const value = Reflect.get(object, method, receiver) as unknown
      const path = `${name}.${String(method)}`
      const behaviour = behaviourOf(path)
      if (behaviour?.missing) return undefined
      if (typeof value !== 'function') return value
      return (...args: unknown[]) => {
        trace('call', path, args)
        if (behaviour?.throws) throw new Error(behaviour.throws)
        const callback = args.findLast((argument) => typeof argument === 'function') as
          NativeListener | undefined
        if (behaviour?.silent) return undefined
        const run = () => {
          if (behaviour && 'answer' in behaviour)
            return callback ? callback(behaviour.answer) : behaviour.answer
          if (behaviour?.fails)
            return callback?.({ success: false, message: behaviour.fails, errorMessage: behaviour.fails })
          return (value as (...args: unknown[]) => unknown).apply(object, args)
        }
        return behaviour?.delay ? void setTimeout(run, behaviour.delay) : run()
      }
    },
  })
}

const listeners = new Map<string, Set<NativeListener>>()

/** Sends a native event, from a stand-in or from a test. */
export function raiseNativeEvent(name: string, payload: unknown): void {
  for (const listener of [...(listeners.get(name) ?? [])]) runAndReport(listener, payload)
}

registerTestEvent('nativeEvent', (event) => {
  const { name, payload } = event as { name: string; payload: unknown }
  raiseNativeEvent(name, payload)
})

const localEvents: NativeEvents = {
  addEventListener: (name, listener) =>
    void listeners.set(name, (listeners.get(name) ?? new Set()).add(listener)),
  removeEventListener: (name, listener) => void listeners.get(name)?.delete(listener),
}

/** The events of native plugins. On some phones this object or one of its methods is missing. */
export function nativeEvents(): Partial<NativeEvents> | undefined {
  if (behaviourOf('nativeEvents')?.missing) return undefined
  return window.mivraShell?.events ?? localEvents
}
