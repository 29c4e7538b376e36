import type { ShareBlock } from '@/utils/moment/share-story'

/** One blank between words, no blanks around lines, and at most one empty line between paragraphs. */
const tidy = (text: string): string =>
  text
    .replace(/\r/g, '')
    .split('\n')
    .map((line) => line.replace(/\s+/g, ' ').trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

const htmlToPosterText = (html: string): string =>
  tidy(
    html
      .replace(/<br\s*\/?>|<\/li>/gi, '\n')
      .replace(/<\/(?:p|div)>/gi, '\n\n')
      .replace(/<li\b[^>]*>/gi, '• ')
      .replace(/<[^>]*>/g, '')
      .replaceAll('&nbsp;', ' ')
      .replaceAll('&amp;', '&')
      .replaceAll('&lt;', '<')
      .replaceAll('&gt;', '>'),
  )

/** The text of a block, without its markup. */
export const posterText = ({ value, isPlain }: ShareBlock & { type: 'text' }): string =>
  isPlain ? tidy(value) : htmlToPosterText(value)

/** An emoji may be made of several code points. */
const characters = new Intl.Segmenter('zh')

type Measure = Pick<CanvasRenderingContext2D, 'measureText'>

/**
 * Breaks a text into lines of at most `maxWidth`, between any two characters. Only an empty line begins a new
 * paragraph; a single line break becomes a blank.
 */
export function wrapPosterText(context: Measure, text: string, maxWidth: number): string[] {
  const paragraphs = text.split(/\n{2,}/).map((paragraph) => paragraph.replace(/\s+/g, ' ').trim())
  return paragraphs.filter(Boolean).flatMap((paragraph) => {
    const lines = ['']
    for (const { segment: character } of characters.segment(paragraph)) {
      const line = lines.at(-1)!
      if (line && context.measureText(line + character).width > maxWidth) lines.push(character)
      else lines[lines.length - 1] = line + character
    }
    return lines
  })
}
