import { clipSize, drawClip } from './pictures-clip'
import { documents } from './pictures-documents'
import { landscape } from './pictures-landscape'
import { shuffle } from './pictures-parts'
import { drawAvatar } from './pictures-people'
import { square } from './pictures-square'
import { drawTopic } from './pictures-topics'
import { upright } from './pictures-upright'
import { wide } from './pictures-wide'

type Size = [width: number, height: number]

const photos = new Map<string, { size: Size; draw: () => string }>()
const albums: [Size, Record<string, () => string>][] = [
  [[1200, 675], wide],
  [[1200, 900], landscape],
  [[1200, 900], documents],
  [[900, 1200], upright],
  [[1000, 1000], square],
]
for (const [size, album] of albums)
  for (const [name, draw] of Object.entries(album)) photos.set(name, { size, draw })

/**
 * A picture as SVG, the same one each time. Besides the photos there are "avatar:1" and on, "topic:1" and on, and
 * "clip", a film's beginning.
 */
export function drawPicture(name: string): string {
  const [kind, number] = name.split(':')
  if (kind === 'avatar') return svg([400, 400], drawAvatar(Number(number)))
  if (kind === 'topic') return svg([600, 600], drawTopic(Number(number)))
  if (kind === 'clip') return drawClipFrame(0)
  const photo = photos.get(name)
  if (!photo) throw new Error(`There is no picture "${name}"`)
  shuffle(name)
  return svg(photo.size, photo.draw())
}

/** A moment of the film `clip.mp4`, whose time runs from 0 to 1. */
export const drawClipFrame = (time: number) => svg([clipSize.width, clipSize.height], drawClip(time))

const svg = ([width, height]: Size, shapes: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${shapes}</svg>`
