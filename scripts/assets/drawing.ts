import * as fontkit from 'fontkit'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** A picture. Sizes are in lu: 750 lu is the width of the phone. `svg` is drawn in a box of width x height. */
export interface Picture {
  width: number
  height: number
  svg: string
  /** Pixels per CSS pixel: 3 by default, less where nobody can see a difference. */
  density?: number
  /** Keeps all colours. Large soft gradients would get visible steps otherwise. */
  lossless?: boolean
}

/** An animation of several pictures, each shown for `delay` ms. */
export interface AnimatedPicture extends Omit<Picture, 'svg' | 'lossless'> {
  frames: string[]
  delay: number
}

/** The exports of a source file: assets by their path in public/static. */
export type Assets = Record<string, Picture | AnimatedPicture | { json: object }>

export const palette = {
  accent: '#19d1ac',
  accentDark: '#0fb394',
  accentDeep: '#08725d',
  accentLight: '#7ff0d6',
  accentTint: '#e6fbf6',
  white: '#ffffff',
  ground: '#f7f9fa',
  line: '#e8edf0',
  ink: '#1f2933',
  text: '#333333',
  grey: '#8a97a3',
  greyLight: '#b8c2cb',
  faint: '#999999',
  vault: '#002c49',
  vaultLight: '#0a4a74',
  glint: '#31d2e7',
  private: '#18cbe2',
  privateBright: '#31d2e7',
  privateDeep: '#0a7483',
  coral: '#ff7d6e',
  amber: '#ffb546',
  violet: '#8b84ff',
  sky: '#5cb8ff',
  danger: '#d62a30',
  love: '#ff4d4f',
} as const

/** A gradient, used by `url(#id)`. Starts at the top left by default. */
export function linearGradient(id: string, colours: string[], [x1, y1, x2, y2] = [0, 0, 1, 1]) {
  return `<linearGradient id="${id}" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}">${stops(colours)}</linearGradient>`
}

export function radialGradient(id: string, colours: string[], [cx, cy, r] = [0.3, 0.25, 0.9]) {
  return `<radialGradient id="${id}" cx="${cx}" cy="${cy}" r="${r}">${stops(colours)}</radialGradient>`
}

/** Colours can include transparency: "#19d1ac80". */
function stops(colours: string[]) {
  return colours
    .map((colour, i) => `<stop offset="${i / (colours.length - 1)}" stop-color="${colour}"/>`)
    .join('')
}

export type IconWeight = 'regular' | 'bold' | 'fill' | 'duotone'

const packages = join(import.meta.dirname, '../../node_modules')

/** The shapes of an icon, drawn in 256 x 256 without a colour. */
export function iconShapes(name: string, weight: IconWeight = 'regular') {
  const file = weight === 'regular' ? name : `${name}-${weight}`
  return readFileSync(join(packages, '@phosphor-icons/core/assets', weight, `${file}.svg`), 'utf8').replace(
    /^<svg[^>]*>|<\/svg>\s*$/g,
    '',
  )
}

const fontFolder = join(packages, '@chinese-fonts/dymh/dist/DouyinSansBold')

/** The font consists of several files, each for some ranges of characters. */
const fontFiles = [
  ...readFileSync(join(fontFolder, 'result.css'), 'latin1').matchAll(
    /url\("\.\/(\w+\.woff2)"\).*?unicode-range:([^;}]+)/g,
  ),
].map(([, file = '', ranges = '']) => ({
  file,
  ranges: ranges.split(',').map((range) => {
    const [first = 0, last = first] = range
      .trim()
      .slice(2)
      .split('-')
      .map((code) => parseInt(code, 16))
    return { first, last }
  }),
}))

const openedFonts = new Map<string, fontkit.Font>()

function fontOf(character: string) {
  const code = character.codePointAt(0) ?? 0
  const part = fontFiles.find(({ ranges }) => ranges.some(({ first, last }) => code >= first && code <= last))
  if (!part) throw new Error(`The app's font has no "${character}"`)
  let font = openedFonts.get(part.file)
  if (!font)
    openedFonts.set(
      part.file,
      (font = fontkit.create(readFileSync(join(fontFolder, part.file))) as fontkit.Font),
    )
  return font
}

export interface TextOptions {
  x: number
  /** The text's baseline. */
  y: number
  size: number
  fill?: string
  anchor?: 'start' | 'middle' | 'end'
  spacing?: number
}

/** A line of text in the app's font, as a path, so that it looks the same everywhere. */
export function text(
  words: string,
  { x, y, size, fill = palette.ink, anchor = 'start', spacing = 0 }: TextOptions,
) {
  const shift = { start: 0, middle: 0.5, end: 1 }[anchor] * textWidth(words, size, spacing)
  let pen = x - shift
  let outline = ''
  for (const character of words) {
    const font = fontOf(character)
    const scale = size / font.unitsPerEm
    const glyph = font.glyphForCodePoint(character.codePointAt(0) ?? 0)
    outline += glyph.path.transform(scale, 0, 0, -scale, pen, y).toSVG()
    pen += glyph.advanceWidth * scale + spacing
  }
  return `<path d="${outline}" fill="${fill}"/>`
}

export function textWidth(words: string, size: number, spacing = 0) {
  const widths = [...words].map((character) => {
    const font = fontOf(character)
    return (font.glyphForCodePoint(character.codePointAt(0) ?? 0).advanceWidth / font.unitsPerEm) * size
  })
  return widths.reduce((sum, width) => sum + width + spacing, -spacing)
}
