/**
 * Settings of the build (`VITE_…` of the environment). Where the app is served for development or tests, and in
 * a phone's shell, the page may bring other values, so that one build serves on any port.
 */
declare global {
  interface Window {
    mivraSettings?: Record<string, string>
  }
}

export function setting(name: string, fallback = ''): string {
  const built = (import.meta.env as Record<string, unknown>)[`VITE_${name}`]
  return window.mivraSettings?.[name] ?? (typeof built === 'string' ? built : fallback)
}
