import { NOT_FOUND } from '@contract/envelope'
import type { MomentSaveRequest } from '@contract/moments'
import { deleteMoment, fetchMomentsOfMonth, requestMomentDetail } from './calls'
import type { Moment, MomentMedia } from './records'
import { announceGone } from './story-changes'

/** A new moment that was sent, and nobody knows yet whether the service has it. */
export interface SentMoment {
  /** Known since an earlier version was found at the service. */
  id?: string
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

/** Another moment may have the same time or the same words, but none has the same photos. */
function isSent(stored: Moment, sent: SentMoment): boolean {
  const found = toSentMoment(stored)
  const hasSamePhoto = found.media.some((url) => sent.media.includes(url))
  return hasSamePhoto || (found.momentTime === sent.momentTime && hasSameContent(found, sent))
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

/** The user has given up what he had sent. Returns false if it may still be there. */
export async function withdrawSentMoment(sent: SentMoment): Promise<boolean> {
  const stored = await findSentMoment(sent, false)
  if (!stored) return stored === false
  // Another phone has gone on with it.
  if (!hasSameContent(toSentMoment(stored), sent)) return false
  const isGone = await deleteMoment(stored.id)
  // Lists may have loaded it meanwhile.
  if (isGone) announceGone(stored.id)
  return isGone
}
