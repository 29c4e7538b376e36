/** So many UTF-16 units of a longer text, without half an emoji at their end. */
export const shorten = (text = '', length: number, mark: string): string =>
  text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, '') + mark : text
