import { registerTestEvent } from '../controls'
import { runAndReport } from '../errors'
import { setting } from '../settings'
import { info } from '../system'

export interface PushPluginEvent {
  type: 'token' | 'message' | 'click'
  /** {`deviceToken`} for "token", otherwise the message with its `custom` {`action`, `params`}. */
  data: unknown
}

type Done = (answer: { success: boolean }) => void

export interface PushPlugin {
  initSdk(answer: Done): void
  onAppStart?(): void
  getDeviceToken(answer: (answer: { success: boolean; deviceToken?: string }) => void): void
  addListener?(listener: (event: PushPluginEvent) => void): void
  setBadge(count: number, answer: Done): void
  getAppChannel?(answer: (channel: string) => void): void
}

declare module '../plugins' {
  interface Plugins {
    'Umeng-Push': PushPlugin
  }
}

/** Sends no messages by itself. Tests send one with `controls.raise('push', { type: 'click', data })`. */
export function push(): PushPlugin {
  const listeners = new Set<(event: PushPluginEvent) => void>()
  registerTestEvent('push', (event) =>
    listeners.forEach((listener) => runAndReport(listener, event as PushPluginEvent)),
  )
  return {
    initSdk: (answer) => answer({ success: true }),
    getDeviceToken: (answer) =>
      answer({ success: true, deviceToken: `desk${info().deviceId.replaceAll('-', '')}` }),
    addListener: (listener) => void listeners.add(listener),
    setBadge(count, answer) {
      void navigator.setAppBadge?.(count).catch(() => {})
      answer({ success: true })
    },
    getAppChannel: (answer) => answer(setting('APP_CHANNEL')),
  }
}
