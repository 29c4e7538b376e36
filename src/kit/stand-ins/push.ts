import type { PushPlugin, PushPluginEvent } from '@contract/shell'
import { registerTestEvent } from '../controls'
import { runAndReport } from '../errors'
import { setting } from '../settings'
import { info } from '../system'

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
