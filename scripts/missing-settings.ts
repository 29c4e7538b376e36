import type { Plugin, ResolvedConfig } from 'vite'

/** The README tells what they are for. */
const NEEDED = ['API_BASE_URL', 'WS_URL', 'WEB_HOST', 'MAP_KEY', 'ANALYTICS_URL', 'UPDATE_KEY']

/** A build for phones without them succeeds, but its app reaches no service: says so at the end. */
export function missingSettings(): Plugin {
  let config: ResolvedConfig
  return {
    name: 'missing-settings',
    apply: (_, { mode }) => mode === 'production',
    configResolved: (resolved) => void (config = resolved),
    closeBundle() {
      const missing = NEEDED.map((name) => `VITE_${name}`).filter((name) => !config.env[name])
      if (!missing.length) return
      config.logger.warn(
        `\nNot set: ${missing.join(', ')}. On a phone this app works only if its shell sets them: see "Settings" in README.md.`,
      )
    },
  }
}
