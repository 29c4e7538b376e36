/** Cuts to `length` and adds `mark`; never halves an emoji. */
export const shorten = (text = '', length: number, mark: string): string =>
  text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, '') + mark : text

/** Removes halves of emoji, which `maxlength` and some keyboards leave and services refuse. */
export const stripLoneSurrogates = (text: string): string => text.replace(/\p{Surrogate}/gu, '')
