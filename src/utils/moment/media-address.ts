import type { MomentMedia, MomentVideo } from '@contract/moments'

/** Asks the object storage for another form of a stored picture or film. */
const PROCESS = 'x-tos-process='
const UPRIGHT = 'auto-orient,1'

/** Without the blanks and quotes that some sources leave around an address. */
export const cleanAddress = (address = ''): string => address.replace(/^[\s'"`]+|[\s'"`]+$/g, '')

/** The stored object itself. */
export const originalAddress = (address = ''): string =>
  cleanAddress(address)
    .replace(/[?&]?x-tos-process=.*$/, '')
    .trim()

const asking = (address: string, process: string): string =>
  `${address}${address.includes('?') ? '&' : '?'}${PROCESS}${process}`

/** The picture as it was held when it was taken. */
export function uprightPicture(address: string): string {
  const cleaned = cleanAddress(address)
  if (!cleaned || cleaned.includes(`image/${UPRIGHT}`)) return cleaned
  if (!cleaned.includes(PROCESS)) return asking(cleaned, `image/${UPRIGHT}`)
  return cleaned.replace(`${PROCESS}image/`, `${PROCESS}image/${UPRIGHT}/`)
}

/** The same with its longer side cut down to so many pixels. */
export function pictureOfSize(address: string, longerSide: number): string {
  const original = originalAddress(address)
  return original && asking(original, `image/${UPRIGHT}/resize,m_lfit,l_${longerSide}`)
}

/** The frame after the first second; only stored films have one. */
export function buildVideoSnapshotUrl(address = ''): string {
  const stored = address.trim()
  if (!/^https?:\/\//.test(stored)) return ''
  return /[?&]x-tos-process=video\/snapshot/i.test(stored)
    ? stored
    : asking(stored, 'video/snapshot,t_1000,f_jpg')
}

export const stillOf = ({ cover_url, url }: MomentVideo): string =>
  cleanAddress(cover_url) || buildVideoSnapshotUrl(cleanAddress(url))

/** Every picture of a moment, a film by its still. */
export const picturesOf = ({ image_urls = [], videos = [] }: MomentMedia = {}): string[] =>
  [...image_urls, ...videos.map(stillOf)].filter(Boolean)
