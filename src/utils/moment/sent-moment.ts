import { NOT_FOUND } from '@contract/envelope'
import type { MomentSaveRequest } from '@contract/moments'
import { fetchMomentsOfMonth, requestMomentDetail } from './calls'
import type { Moment, MomentMedia } from './records'

/** A new moment that was sent, and nobody knows yet whether the service has it. */
export interface SentMoment {
  /** Known since an earlier version was found at the service. */
  id?: string
  title: string
  content: string
  /** In seconds. */
  momentTime: number
  /** Addresses. A moment that was copied from another has the same. */
  media: string[]
}

const addressesOf = ({ image_urls, videos }: Pick<MomentMedia, 'image_urls' | 'videos'>): string[] => [
  ...image_urls,
  ...videos.map(({ url }) => url),
]

type Written = Pick<MomentSaveRequest, 'id' | 'title' | 'content' | 'moment_time' | 'media'>

export const toSentMoment = ({ id, title, content, moment_time, media }: Written): SentMoment => ({
  ...{ id, title, content, momentTime: moment_time, media: addressesOf(media as MomentMedia) },
})

/** The same words and pictures, whatever the time. */
export const hasSameContent = (one: SentMoment, other: SentMoment): boolean =>
  JSON.stringify([one.title, one.content, one.media]) ===
  JSON.stringify([other.title, other.content, other.media])

const CHINA_AHEAD = 8 * 60 * 60
/** The service counts months in China's time: "2026-12". */
const monthOf = (seconds: number) => new Date((seconds + CHINA_AHEAD) * 1000).toISOString().slice(0, 7)

/** Another moment may have the same time, words or photos, but not together. */
function isSent(stored: Moment, sent: SentMoment): boolean {
  const found = toSentMoment(stored)
  const hasSamePhoto = found.media.some((url) => sent.media.includes(url))
  return found.momentTime === sent.momentTime && (hasSamePhoto || hasSameContent(found, sent))
}

/** The moment if the service has it, false if not, undefined if that can't be found out. */
export async function findSentMoment(
  sent: SentMoment,
  isShowToast = true,
): Promise<Moment | false | undefined> {
  if (sent.id) {
    const [error, stored] = await requestMomentDetail(sent.id, { isShowToast })
    return stored ?? (error?.code === NOT_FOUND ? false : undefined)
  }
  const [, found] = await fetchMomentsOfMonth(monthOf(sent.momentTime), { isShowToast })
  return found && (found.find((stored) => isSent(stored, sent)) ?? false)
}
