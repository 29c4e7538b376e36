import type { Size } from '@/kit/media'
import { pictureOfSize } from '@/utils/moment/media-address'
import type { MomentMedia } from '@/utils/moment/records'

/** A photo, or a video with its cover. */
export interface StoryMedia {
  url: string
  poster?: string
  isVideo?: boolean
}

/**
 * `constrained` is for cards: all pictures have one height, so that nothing below moves when they arrive. `original`
 * shows the whole picture.
 */
export type AspectMode = 'constrained' | 'original'

/** The shorter side of a picture that stands alone, on a card or in the viewer: it is loaded once for both. In pixels. */
export const WHOLE_PICTURE_SIZE = 960

/**
 * What a card shows of a moment. Pictures are wide enough for the sharpest screens, alone or with two or three side by
 * side.
 */
export function mediaOfCard({ videos, image_urls }: MomentMedia): StoryMedia[] {
  const count = videos.length + image_urls.length
  const pixels = count === 1 ? WHOLE_PICTURE_SIZE : count === 2 || count === 4 ? 540 : 360
  return [
    ...videos.map(({ url, cover_url }) => ({ url, poster: cover_url, isVideo: true })),
    ...image_urls.map((url) => ({ url: pictureOfSize(url, pixels) })),
  ]
}

/** All lengths are layout units. */
const PORTRAIT_WIDTH = 300
const LONG_PHOTO_SIZE: Size = { width: 338, height: 600 }
/** Height by width. A screenshot of one screen is no long photo. */
const LONG_PHOTO_SHAPE = 3

/** Whether a photo is so long and narrow that only its top is shown. */
export const isLongPhoto = ({ width, height }: Size, media: StoryMedia): boolean =>
  !media.isVideo && height / width >= LONG_PHOTO_SHAPE

/** The place of a single picture until its size is known. */
export const frameSize = (fullWidth: number): Size => ({
  width: fullWidth,
  height: Math.floor((fullWidth * 9) / 16),
})

/** The display size of a single picture, from its size in pixels. */
export function displaySize(size: Size, media: StoryMedia, fullWidth: number, mode: AspectMode): Size {
  const isWide = size.width > size.height
  if (mode === 'constrained') {
    const { height } = frameSize(fullWidth)
    const proportion = Math.max(size.width / size.height, 9 / 16)
    return { width: isWide ? fullWidth : Math.floor(proportion * height), height }
  }
  if (isLongPhoto(size, media)) return LONG_PHOTO_SIZE
  const width = isWide || media.isVideo ? fullWidth : PORTRAIT_WIDTH
  const maxHeight = media.isVideo && !isWide ? (width * 16) / 9 : Infinity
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
