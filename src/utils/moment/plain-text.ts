const ENTITIES: Record<string, string> = {
  ...{ '&nbsp;': ' ', '&amp;': '&', '&lt;': '<', '&gt;': '>' },
  ...{ '&quot;': '"', '&#39;': "'" },
}
const decodeEntities = (text: string): string =>
  text.replace(/&(?:nbsp|amp|lt|gt|quot|#39);/g, (entity) => ENTITIES[entity]!)

/** A "<" that begins no tag was typed by a person. */
const TAGS = /<[a-z/!][^>]*>/gi
const LINE_ENDS = /<br\s*\/?>|<\/(?:h[1-6]|p|li|div)>/gi

/** Removes HTML from a text. Returns one line unless `keepBreaks` is set. */
export function htmlToPlainText(html: string, keepBreaks = false): string {
  const text = html
    .replace(/<video\b[^>]*>.*?<\/video>|<(?:img|source)\b[^>]*>/gis, ' ')
    .replace(LINE_ENDS, keepBreaks ? '\n' : '')
    .replace(TAGS, '')
  // Some editors escape text twice.
  const plainText = decodeEntities(decodeEntities(text))
  if (!keepBreaks) return plainText.replace(/\s+/g, ' ').trim()
  return plainText
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]*\n[ \t]*/g, '\n')
    .replace(/[ \t]+/g, ' ')
    .trim()
}
