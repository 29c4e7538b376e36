import dayjs from 'dayjs'
import { chinaTimeText } from '../china-time'
import { shorten } from '../text'
import type { UploadMediaItem } from '../upload-media-item'
import { htmlToPlainText } from './plain-text'
import type { Moment } from './records'

declare module '@/kit/pages' {
  interface ChannelMessages {
    /** Photos or a video with which a new moment begins. */
    'moment-editor:init': MomentEditorInit
  }
}

export type EditorMediaItem = UploadMediaItem & {
  type: 'image' | 'video'
  /** Of a stored video, in pixels. */
  width?: number
  height?: number
}

interface MomentEditorInit {
  initialMedia: EditorMediaItem[]
}

/** Formats a time in seconds as local time; '' if it is missing. */
export const formatTime = (time: number, pattern: string): string =>
  time ? dayjs.unix(time).format(pattern) : ''

/** The dates of a story that is published right now, as the service will give them. */
export const publishedNow = () => ({
  published_at: dayjs().unix(),
  published_at_text: chinaTimeText().slice(5, 16).replace('T', ' '),
})

export const formatMomentDateTime = (time: number): string => formatTime(time, 'YYYY.MM.DD HH:mm')

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** "刚刚", "5分钟前", "3小时前", "2天前", then the date. The time is in seconds. */
export function formatRelativeTime(time: number): string {
  if (!time) return ''
  const elapsed = Date.now() / 1000 - time
  if (elapsed < MINUTE) return '刚刚'
  if (elapsed < HOUR) return `${Math.floor(elapsed / MINUTE)}分钟前`
  if (elapsed < DAY) return `${Math.floor(elapsed / HOUR)}小时前`
  if (elapsed < 7 * DAY) return `${Math.floor(elapsed / DAY)}天前`
  return formatTime(time, dayjs.unix(time).isSame(dayjs(), 'year') ? 'MM-DD' : 'YYYY-MM-DD')
}

/** For replies: like `formatRelativeTime`, but after one day the month and the day. */
export const formatReplyTime = (time: number): string =>
  Date.now() / 1000 - time < DAY ? formatRelativeTime(time) : formatTime(time, 'MM-DD')

/** 999, 1.2k, 12w. `toFixed` rounds by the exact value of the quotient, so that 1950 stays 1.9k. */
export function formatCount(count: number): string {
  if (count < 1000) return String(Math.max(count, 0))
  if (count >= 100_000) return `${Math.round(count / 10_000)}w`
  const [unit, size] = count < 10_000 ? ['k', 1000] : ['w', 10_000]
  return `${count % size ? (count / size).toFixed(1) : count / size}${unit}`
}

/** Chinese punctuation includes its space: drop blanks after it. */
const BLANKS_AFTER_PUNCTUATION = /([，。、；：？！…”’」』）》】])\s+/g

/**
 * The content as plain text: in one line, or as it was written. Only old moments contain HTML; in all others "<b>" was
 * typed by the user.
 */
export function plainContent(
  { content, is_plain_content }: Pick<Moment, 'content' | 'is_plain_content'>,
  keepBreaks = false,
): string {
  const text = is_plain_content ? content : htmlToPlainText(content, keepBreaks)
  return keepBreaks ? text : text.replace(BLANKS_AFTER_PUNCTUATION, '$1').replace(/\s+/g, ' ').trim()
}

/** Enough for the three lines that cards show. */
const START_LENGTH = 150

/** A moment without a text has only its title. */
export const textOrTitle = (moment: Moment): string => (moment.content ? plainContent(moment) : moment.title)

/** The start of the text, for a card: laying out a whole one takes long. */
export const startOfText = (moment: Moment): string => shorten(textOrTitle(moment), START_LENGTH, '…')

/** Whether the editor opens with the pictures first. */
export const getInitialHasMedia = ({ init_has_media, media }: Moment): boolean =>
  init_has_media ?? Boolean(media.image_urls.length || media.videos.length)

const newItemId = () => `att_${Date.now()}_${Math.random().toString(36).slice(2, 9)}`

/** The media of an existing moment, for the editor. */
export const momentMediaToEditorMedia = ({ media }: Moment): EditorMediaItem[] => [
  ...media.image_urls.map((url) => ({ id: newItemId(), type: 'image' as const, url })),
  ...media.videos.map(({ url, cover_url, width, height }) => ({
    id: newItemId(),
    type: 'video' as const,
    url,
    thumbUrl: cover_url,
    ...(width && height && { width, height }),
  })),
]
