import { storage } from '@/kit/storage'
import { guardedNavigateTo } from '@/utils/navigation'
import { formatMomentDateTime } from './'
import { picturesOf } from './media-address'
import type { Moment } from './records'

type ShareBlock = { type: 'text'; value: string } | { type: 'image-grid'; value: string[] }

/** Content of the poster page. Without a user name the author is the user. */
export interface ShareStoryData {
  title?: string
  date?: string
  userName?: string
  userAvatar?: string
  content: ShareBlock[]
}

const KEY = 'SHARE_STORY_DATA'

export const stripVideoMarkup = (text: string): string =>
  text.replace(/<video\b[^>]*\/>|<video\b.*?<\/video>|<source\b[^>]*>/gis, '').trim()

export function buildShareStoryData({
  text = '',
  images = [],
  ...details
}: Omit<ShareStoryData, 'content'> & { text?: string; images?: string[] }): ShareStoryData {
  const plainText = stripVideoMarkup(text)
    .replace(/<img\b[^>]*>/gi, '')
    .trim()
  const content: ShareBlock[] = []
  if (plainText) content.push({ type: 'text', value: plainText })
  if (images.length) content.push({ type: 'image-grid', value: [...images] })
  return { ...details, content }
}

/** Opens the poster page with one of the user's moments. */
export function shareOwnMoment({ title, created_at, content, media }: Moment): void {
  const date = formatMomentDateTime(created_at)
  storage.set(KEY, buildShareStoryData({ title, date, text: content, images: picturesOf(media) }))
  guardedNavigateTo({ url: '/pages/home/components/storyFeed/ShareStory' })
}
