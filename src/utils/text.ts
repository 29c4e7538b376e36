/** Cuts to `length` and adds `mark`; never halves an emoji. */
export const shorten = (text = '', length: number, mark: string): string =>
  text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, '') + mark : text

/** Removes halves of emoji, which `maxlength` and some keyboards leave and services refuse. */
export const stripLoneSurrogates = (text: string): string => text.replace(/\p{Surrogate}/gu, '')

/** "01:05" or "01:02:05". */
export function formatDuration(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  const parts = [Math.floor(whole / 60) % 60, whole % 60]
  if (whole >= 3600) parts.unshift(Math.floor(whole / 3600))
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
