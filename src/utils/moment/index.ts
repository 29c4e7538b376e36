import type { Moment } from '@contract/moments'
import type { Count, Time } from '@contract/wire'
import dayjs from 'dayjs'
import { call, type RequestResult } from '@/utils/request'
import { htmlToPlainText } from '@/utils/storyFeedMoment'

declare module '@/kit/pages' {
  interface ChannelMessages {
    /** Initial content of the moment editor. */
    'moment-editor:init': MomentEditorInit
  }
}

export interface EditorMediaItem {
  id: string
  type: 'image' | 'video'
  url: string
  thumbUrl?: string
}

export interface MomentEditorInit {
  entryMode?: 'text' | 'album' | 'camera'
  initialHasMedia: boolean
  initialMedia: EditorMediaItem[]
}

/** Smaller times are in seconds, others in milliseconds. */
const MILLISECONDS_FROM = 10_000_000_000

/** Formats in local time; '' if the time is missing or unreadable. */
export function formatTime(time: Time | undefined, pattern: string): string {
  if (!time) return ''
  const number = /^\d+$/.test(String(time)) ? Number(time) : undefined
  const date = dayjs(number === undefined ? time : number < MILLISECONDS_FROM ? number * 1000 : number)
  return date.isValid() ? date.format(pattern) : ''
}

export const formatMomentDateTime = (time?: Time): string => formatTime(time, 'YYYY.MM.DD HH:mm')

/** 999, 1.2k, 12w. `toFixed` rounds by the exact value of the quotient, so that 1950 stays 1.9k. */
export function formatCount(count?: Count): string {
  const number = Number(count)
  if (!(number > 0)) return '0'
  if (number < 1000) return String(number)
  if (number >= 100_000) return `${Math.round(number / 10_000)}w`
  const [unit, size] = number < 10_000 ? ['k', 1000] : ['w', 10_000]
  return `${number % size ? (number / size).toFixed(1) : number / size}${unit}`
}

/** The counts of topics look different: 999, 1.2K, 12.0W. */
export function formatTopicCount(count?: Count): string {
  const number = parseInt(String(count)) || 0
  if (number >= 10_000) return `${(number / 10_000).toFixed(1)}W`
  return number >= 1000 ? `${(number / 1000).toFixed(1)}K` : String(number)
}

/** Chinese punctuation includes its space: drop blanks after it. */
const BLANKS_AFTER_PUNCTUATION = /([，。、；：？！…”’」』）》】])\s+/g

/** The content as plain text. Only old moments contain HTML; in all others "<b>" was typed by the user. */
export function plainContent({ content = '', is_plain_content }: Moment, keepBreaks = false): string {
  const text = is_plain_content ? content.trim() : htmlToPlainText(content, keepBreaks)
  return keepBreaks ? text : text.replace(BLANKS_AFTER_PUNCTUATION, '$1').replace(/\s+/g, ' ')
}

/** Whether the editor opens with the pictures first. */
export const getInitialHasMedia = ({ init_has_media, media }: Moment): boolean =>
  init_has_media ?? Boolean(media?.image_urls?.length || media?.videos?.length)

const newItemId = () => `att_${Date.now()}_${Math.random().toString(36).slice(2, 9)}`

/** The media of an existing moment, for the editor. */
export const momentMediaToEditorMedia = ({ media }: Moment): EditorMediaItem[] => [
  ...(media?.image_urls ?? []).map((url) => ({ id: newItemId(), type: 'image' as const, url })),
  ...(media?.videos ?? []).map(({ url = '', cover_url }) => ({
    id: newItemId(),
    type: 'video' as const,
    url,
    thumbUrl: cover_url || url,
  })),
]

/**
 * After an error, asks whether the change was saved: only the answer may be lost. `isChanged` gets undefined if the
 * moment was deleted.
 */
export async function isChangeSaved(
  [error]: RequestResult,
  id: string,
  isChanged: (moment?: Moment) => boolean,
): Promise<boolean> {
  if (!error) return true
  const [refusal, data] = await call('moment', { id }, { isShowToast: false })
  return refusal ? refusal.code === 404 && isChanged() : isChanged(data?.moment)
}
