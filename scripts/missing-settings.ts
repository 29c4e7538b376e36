import type { Plugin, ResolvedConfig } from 'vite'

/** The README tells what they are for. */
const NEEDED = [
  'VITE_API_BASE_URL',
  'VITE_WS_URL',
  'VITE_WEB_HOST',
  'VITE_MAP_KEY',
  'VITE_ANALYTICS_URL',
  'VITE_UPDATE_KEY',
  'VITE_ONE_TAP_ANDROID_APP_ID',
]

/** A build for phones without them succeeds, but its app reaches no service: says so at the end. */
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
        `\nNot set: ${missing.join(', ')}. On a phone this app works only if its shell sets them: see "Settings" in README.md.`,
      )
    },
  }
}
