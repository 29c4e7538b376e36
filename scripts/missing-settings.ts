import type { Plugin, ResolvedConfig } from 'vite'

/** The README tells what they are for. */
const NEEDED = [
  'VITE_API_BASE_URL',
  'VITE_WS_URL',
  'VITE_WEB_HOST',
  'VITE_MAP_KEY',
  'VITE_ANALYTICS_URL',
  'VITE_ANALYTICS_APP_ID',
  'VITE_UPDATE_KEY',
  'VITE_ONE_TAP_ANDROID_APP_ID',
  'VITE_ONE_TAP_IOS_APP_ID',
  'VITE_PUSH_APP_KEY_ANDROID',
  'VITE_PUSH_APP_KEY_IOS',
  'VITE_CRASH_APP_ID_ANDROID',
  'VITE_CRASH_APP_ID_IOS',
]

/** A build for phones succeeds without them, but its app doesn't reach the services: says so at the end. */
export function missingSettings(): Plugin {
  let config: ResolvedConfig
  return {
    name: 'missing-settings',
    apply: (_, { mode }) => mode === 'production',
    configResolved: (resolved) => void (config = resolved),
    closeBundle() {
      const missing = NEEDED.filter((name) => !config.env[name])
      if (!missing.length) return
      config.logger.warn(
        `\nNot set: ${missing.join(', ')}.\nOn a phone the app needs them, from this build or from its shell: see "Settings" in README.md.`,
      )
    },
  }
}
