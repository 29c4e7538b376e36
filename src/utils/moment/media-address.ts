import type { MomentMedia, MomentVideo } from './records'

/** Parameter that makes the object storage convert a picture or video. */
const PROCESS = 'x-tos-process='
const AUTO_ORIENT = 'auto-orient,1'

/** Removes blanks and quotes that some sources add around an address. */
export const cleanAddress = (address: string): string => address.replace(/^[\s'"`]+|[\s'"`]+$/g, '')

/** The address of the stored object, without conversion. */
export const originalAddress = (address: string): string =>
  cleanAddress(address)
    .replace(/[?&]?x-tos-process=.*$/, '')
    .trim()

const withProcess = (address: string, process: string): string =>
  `${address}${address.includes('?') ? '&' : '?'}${PROCESS}${process}`

/** Without this parameter the address is that of the video. */
const VIDEO_FRAME = /[?&]x-tos-process=video\/snapshot/i

/** Adds rotation by the camera's data. */
export function uprightPicture(address: string): string {
  const cleaned = cleanAddress(address)
  if (!cleaned || cleaned.includes(`image/${AUTO_ORIENT}`)) return cleaned
  if (!cleaned.includes(PROCESS)) return withProcess(cleaned, `image/${AUTO_ORIENT}`)
  return cleaned.replace(`${PROCESS}image/`, `${PROCESS}image/${AUTO_ORIENT}/`)
}

/**
 * A smaller picture; the frame of a video stays as it is. `shorterSide` is in pixels: by the longer side a long
 * screenshot would be too narrow to read.
 */
export function pictureOfSize(address: string, shorterSide: number): string {
  if (VIDEO_FRAME.test(address)) return cleanAddress(address)
  const original = originalAddress(address)
  return original && withProcess(original, `image/${AUTO_ORIENT}/resize,m_lfit,s_${shorterSide}`)
}

/** A picture of the video after one second; '' if the video isn't on the web. */
export function buildVideoSnapshotUrl(address: string): string {
  const stored = address.trim()
  if (!/^https?:\/\//.test(stored)) return ''
  return VIDEO_FRAME.test(stored) ? stored : withProcess(stored, 'video/snapshot,t_1000,f_jpg')
}

export const coverOf = ({ cover_url, url }: Pick<MomentVideo, 'cover_url' | 'url'>): string =>
  cleanAddress(cover_url) || buildVideoSnapshotUrl(cleanAddress(url))

/** All pictures of a moment, with the covers of its videos. */
export const picturesOf = ({ image_urls, videos }: MomentMedia): string[] =>
  [...image_urls, ...videos.map(coverOf)].filter(Boolean)
