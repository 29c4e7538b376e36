import type { NativeEvents, NativeEventTarget, Plugins } from '@contract/shell'
import { behaviourOf, registerTestEvent, trace } from './controls'
import { runAndLog, runAndReport } from './errors'

type NativeListener = (payload: unknown) => void

const standIns = new Map<string, () => object>()
const loadedPlugins = new Map<string, object>()

export function standIn<N extends keyof Plugins>(name: N, make: () => Plugins[N] & object): void {
  standIns.set(String(name), make)
}

/**
 * The shell's native plugin, else its stand-in. Returns undefined if neither the phone nor this build has it, or if it
 * can't be loaded. Its methods can still be missing, throw or never answer: call them by `askPlugin` and `tellPlugin`.
 */
export const plugin = <N extends keyof Plugins>(name: N): Plugins[N] | undefined =>
  runAndLog(() => load(name))

/** Whether the shell has brought this plugin, so that it can't read the app's own files. */
export const isOfShell = (name: keyof Plugins): boolean => window.mivraShell?.plugins?.[name] !== undefined

function load<N extends keyof Plugins>(name: N): Plugins[N] | undefined {
  const key = String(name)
  const behaviour = behaviourOf(key)
  if (behaviour?.throws) throw new Error(behaviour.throws)
  if (behaviour?.missing) return undefined
  const known = loadedPlugins.get(key)
  if (known) return known as Plugins[N]
  const found = window.mivraShell?.plugins?.[name] ?? standIns.get(key)?.()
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
export function raiseNativeEvent<N extends keyof NativeEvents>(name: N, payload: NativeEvents[N]): void {
  for (const listener of [...(listeners.get(name) ?? [])]) runAndReport(listener, payload)
}

registerTestEvent('nativeEvent', (event) => {
  const { name, payload } = event as { name: keyof NativeEvents; payload: never }
  raiseNativeEvent(name, payload)
})

const localEvents: NativeEventTarget = {
  addEventListener: (name, listener) =>
    void listeners.set(name, (listeners.get(name) ?? new Set()).add(listener as NativeListener)),
  removeEventListener: (name, listener) => void listeners.get(name)?.delete(listener as NativeListener),
}

/** The events of the shell's plugins, and of those that this build has itself. */
const allEvents: NativeEventTarget = {
  addEventListener(name, listener) {
    localEvents.addEventListener(name, listener)
    window.mivraShell?.events?.addEventListener?.(name, listener)
  },
  removeEventListener(name, listener) {
    localEvents.removeEventListener(name, listener)
    window.mivraShell?.events?.removeEventListener?.(name, listener)
  },
}

/** A test can take it away, and a phone's events never come if its shell has none. */
export function nativeEvents(): Partial<NativeEventTarget> | undefined {
  return behaviourOf('nativeEvents')?.missing ? undefined : allEvents
}
