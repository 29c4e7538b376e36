import { iconShapes, type IconWeight, linearGradient, palette, type Picture } from './drawing.ts'

/** Width of the icons' own drawing area. */
const BOX = 256

/** One icon in one colour, drawn in 256 x 256. */
export function glyph(name: string, colour: string, weight: IconWeight = 'regular') {
  const stroke = weight === 'regular' ? ` stroke="${colour}"` : ''
  return `<g fill="${colour}"${stroke}>${iconShapes(name, weight)}</g>`
}

/** An outlined icon with a soft gradient as fill. */
export function tinted(name: string, line: string, [light, dark]: [string, string]) {
  const shapes = iconShapes(name, 'duotone').replaceAll('opacity="0.2"', 'fill="url(#tint)" stroke="none"')
  return linearGradient('tint', [light, dark]) + `<g fill="${line}" stroke="${line}">${shapes}</g>`
}

/** Thickens the icons' thin lines, small icons more than large ones. */
const thicker = (size: number) => (size > 48 ? 2 : 5)

/** A picture from shapes drawn in 256 x 256. `zoom` below 1 adds a margin. */
export function icon(size: number, shapes: string, zoom = 1): Picture {
  const scale = (size / BOX) * zoom
  const inset = (size * (1 - zoom)) / 2
  const place = `translate(${inset} ${inset}) scale(${scale})`
  return {
    width: size,
    height: size,
    svg: `<g transform="${place}" stroke-width="${thicker(size)}" stroke-linejoin="round">${shapes}</g>`,
  }
}

export function zoomed(shapes: string, zoom: number, [x, y] = [BOX / 2, BOX / 2]) {
  return `<g transform="translate(${x} ${y}) scale(${zoom}) translate(${-BOX / 2} ${-BOX / 2})">${shapes}</g>`
}

/** An icon on a round background. */
export function disc(shapes: string, colours: string[], zoom = 0.56) {
  return (
    linearGradient('disc', colours) +
    `<circle cx="128" cy="128" r="124" fill="url(#disc)"/>` +
    zoomed(shapes, zoom)
  )
}

/** An icon on a background with round corners. */
export function tile(shapes: string, colours: string[], zoom = 0.6) {
  return (
    linearGradient('tile', colours) +
    `<rect x="8" y="8" width="240" height="240" rx="72" fill="url(#tile)"/>` +
    zoomed(shapes, zoom)
  )
}

/** A small curved line that marks a chosen item. */
export function smile(colours: [string, string]): Picture {
  return {
    width: 48,
    height: 16,
    svg:
      linearGradient('smile', colours, [0, 0, 1, 0]) +
      `<path d="M5 4.5Q24 17 43 4.5" fill="none" stroke="url(#smile)" stroke-width="6" stroke-linecap="round"/>`,
  }
}

export const mint: [string, string] = ['#c4f8ec', '#5fe0c5']
export const cyan: [string, string] = ['#c3f3fa', '#62d8ea']
export const accentGradient = ['#45e0c2', palette.accent, '#10bd9b']
export const privateGradient = ['#6fe3f2', palette.private]
export const vaultGradient = ['#1f7fa8', palette.vaultLight, palette.vault]
