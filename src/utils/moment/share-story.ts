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
export const shareOwnMoment = (moment: Moment): void =>
  openPoster(moment, { date: formatMomentDateTime(moment.created_at) })

/** Opens the poster page with a story, which names its author. */
export const shareStory = (story: Moment): void =>
  openPoster(story, {
    date: story.published_at_text,
    userName: story.user.username,
    userAvatar: story.user.avatar,
  })

function openPoster({ title, content, media }: Moment, details: Partial<ShareStoryData>): void {
  storage.set(KEY, buildShareStoryData({ ...details, title, text: content, images: picturesOf(media) }))
  guardedNavigateTo({ url: '/pages/home/components/storyFeed/ShareStory' })
}
