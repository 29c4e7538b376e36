/**
 * Build settings (`VITE_…` in the environment). In development, in tests and in a phone's shell the page can override
 * them in `mivraSettings`, so that one build runs on any port.
 */
export function setting(name: string, fallback = ''): string {
  const buildValue = (import.meta.env as Record<string, unknown>)[`VITE_${name}`]
  return window.mivraSettings?.[name] ?? (typeof buildValue === 'string' ? buildValue : fallback)
}
