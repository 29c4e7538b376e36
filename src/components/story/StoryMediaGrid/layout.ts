import type { Size } from '@/kit/media'

/** A photo, or a video with its cover. */
export interface StoryMedia {
  url: string
  poster?: string
  isVideo?: boolean
}

/** `constrained` limits the height for cards, `original` shows the whole picture. */
export type AspectMode = 'constrained' | 'original'

/** All lengths are layout units. */
const PORTRAIT_WIDTH = 300
const LONG_PHOTO_SIZE: Size = { width: 338, height: 600 }

/** Whether a photo is so long and narrow that only its top is shown. */
export const isLongPhoto = ({ width, height }: Size, media: StoryMedia): boolean =>
  !media.isVideo && height > LONG_PHOTO_SIZE.height && width < LONG_PHOTO_SIZE.width

/** The display size of a single picture, from its size in pixels. */
export function displaySize(size: Size, media: StoryMedia, fullWidth: number, mode: AspectMode): Size {
  if (isLongPhoto(size, media)) return LONG_PHOTO_SIZE
  const isWide = size.width > size.height
  const fillsWidth = isWide || (mode === 'original' && media.isVideo)
  const width = fillsWidth ? fullWidth : PORTRAIT_WIDTH
  const isUnlimited = mode === 'original' && (isWide || !media.isVideo)
  const maxHeight = isUnlimited ? Infinity : isWide ? (width * 9) / 16 : (width * 16) / 9
  return { width, height: Math.floor(Math.min((size.height / size.width) * width, maxHeight)) }
}

/** Which corners of a cell are corners of the whole grid, in the order of `border-radius`. */
export function outerCorners(index: number, count: number, columns: number): boolean[] {
  const inLastRow = count % columns || columns
  const column = index % columns
  const isTop = index < columns
  // Cells above the empty part of the last row also lie at the bottom edge.
  const isBottom = index >= count - (column < inLastRow ? inLastRow : inLastRow + columns)
  const isEnd = column === columns - 1 || index === count - 1
  return [isTop && column === 0, isTop && isEnd, isBottom && isEnd, isBottom && column === 0]
}
