/** A photo, or a film with its still. Whatever else a host puts in comes back with a tap. */
export interface StoryMedia {
  type?: 'image' | 'video'
  isVideo?: boolean
  url?: string
  poster?: string
  cover?: string
}

export interface Size {
  width: number
  height: number
}

/** `constrained` keeps a card low, `original` shows the whole picture. */
export type AspectMode = 'constrained' | 'original'

/** All lengths are layout units. */
const UPRIGHT_WIDTH = 300
const LONG: Size = { width: 338, height: 600 }

export const isFilm = ({ type, isVideo }: StoryMedia): boolean => isVideo === true || type === 'video'

/** A photo so long and narrow that only its beginning is shown. */
export const isLong = ({ width, height }: Size, media: StoryMedia): boolean =>
  !isFilm(media) && height > LONG.height && width < LONG.width

/** The room of the only picture of a story, from its size in pixels. */
export function roomOf(size: Size, media: StoryMedia, full: number, mode: AspectMode): Size {
  if (isLong(size, media)) return LONG
  const isWide = size.width > size.height
  const fillsWidth = isWide || (mode === 'original' && isFilm(media))
  const width = fillsWidth ? full : UPRIGHT_WIDTH
  const isFree = mode === 'original' && (isWide || !isFilm(media))
  const highest = isFree ? Infinity : isWide ? (width * 9) / 16 : (width * 16) / 9
  return { width, height: Math.floor(Math.min((size.height / size.width) * width, highest)) }
}

/** Which corners of a cell are corners of the whole block, in the order of `border-radius`. */
export function outerCorners(index: number, count: number, columns: number): boolean[] {
  const inLastRow = count % columns || columns
  const column = index % columns
  const isTop = index < columns
  // Above the gap of a short last row the block ends one row earlier.
  const isBottom = index >= count - (column < inLastRow ? inLastRow : inLastRow + columns)
  const isEnd = column === columns - 1 || index === count - 1
  return [isTop && column === 0, isTop && isEnd, isBottom && isEnd, isBottom && column === 0]
}
