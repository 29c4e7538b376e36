import type { MomentSaveRequest } from '@contract/moments'
import { deleteMoment, fetchMomentsOfMonth } from './calls'
import type { MomentMedia } from './records'

/** A new moment that was sent, and nobody knows yet whether the service has it. */
export interface SentMoment {
  title: string
  content: string
  /** In seconds. */
  momentTime: number
  /** Addresses, which no other moment has. */
  media: string[]
}

const addressesOf = ({ image_urls, videos }: Pick<MomentMedia, 'image_urls' | 'videos'>): string[] => [
  ...image_urls,
  ...videos.map(({ url }) => url),
]

type Written = Pick<MomentSaveRequest, 'title' | 'content' | 'moment_time' | 'media'>

export const toSentMoment = ({ title, content, moment_time, media }: Written): SentMoment => ({
  ...{ title, content, momentTime: moment_time, media: addressesOf(media as MomentMedia) },
})

/** The same words and pictures, whatever the time. */
export const hasSameContent = (one: SentMoment, other: SentMoment): boolean =>
  JSON.stringify([one.title, one.content, one.media]) ===
  JSON.stringify([other.title, other.content, other.media])

const CHINA_AHEAD = 8 * 60 * 60
/** The service counts months in China's time: "2026-12". */
const monthOf = (seconds: number) => new Date((seconds + CHINA_AHEAD) * 1000).toISOString().slice(0, 7)

/**
 * The id of the moment if the service has it, '' if not, undefined if that can't be found out. All that the user wrote
 * must be the same: another moment may have the same time, or no text either.
 */
export async function findSentMoment(sent: SentMoment, isShowToast = true): Promise<string | undefined> {
  const [, found] = await fetchMomentsOfMonth(monthOf(sent.momentTime), { isShowToast })
  if (!found) return undefined
  const isSame = ({ title, content, moment_time, media }: (typeof found)[number]) =>
    JSON.stringify([title, content, moment_time, addressesOf(media)]) ===
    JSON.stringify([sent.title, sent.content, sent.momentTime, sent.media])
  return found.find(isSame)?.id ?? ''
}

/** The user has given up what he had sent. Returns false if it may still be there. */
export async function withdrawSentMoment(sent: SentMoment): Promise<boolean> {
  const id = await findSentMoment(sent, false)
  return id === '' || (id !== undefined && !(await deleteMoment(id))[0])
}
