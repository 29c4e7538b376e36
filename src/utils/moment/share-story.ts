import { storage } from '@/kit/storage'
import { textMarkup } from '@/kit/views/sanitize'
import { guardedNavigateTo } from '@/utils/navigation'
import { formatMomentDateTime } from './'
import { picturesOf } from './media-address'
import type { Moment } from './records'

/** `isPlain`: "<" and "&" in the text are meant as they stand. */
export type ShareBlock =
  { type: 'text'; value: string; isPlain?: boolean } | { type: 'image-grid'; value: string[] }

/** Content of the poster page. Without a user name the author is the user. */
export interface ShareStoryData {
  title?: string
  date?: string
  userName?: string
  userAvatar?: string
  content: ShareBlock[]
}

const KEY = 'SHARE_STORY_DATA'

/** Some editors close a video as XML does; HTML would take all that follows for its content. */
const CLOSED_VIDEO = /<video\b[^>]*\/>/gi

export function buildShareStoryData({
  text = '',
  isPlain = false,
  images = [],
  ...details
}: Omit<ShareStoryData, 'content'> & {
  text?: string
  isPlain?: boolean
  images?: string[]
}): ShareStoryData {
  const value = (isPlain ? text : textMarkup(text.replace(CLOSED_VIDEO, ''))).trim()
  const content: ShareBlock[] = []
  if (value) content.push({ type: 'text', value, ...(isPlain && { isPlain }) })
  if (images.length) content.push({ type: 'image-grid', value: [...images] })
  return { ...details, content }
}

export const readShareStoryData = (): ShareStoryData => storage.get(KEY) || { content: [] }

/** Opens the poster page with one of the user's moments. */
export const shareOwnMoment = (moment: Moment): void =>
  openPoster(moment, { date: formatMomentDateTime(moment.moment_time || moment.created_at) })

/** Opens the poster page with a story, which names its author. */
export const shareStory = (story: Moment): void =>
  openPoster(story, {
    date: story.published_at_text,
    userName: story.user.username,
    userAvatar: story.user.avatar,
  })

function openPoster(moment: Moment, details: Partial<ShareStoryData>): void {
  const { title, content: text, is_plain_content: isPlain, media } = moment
  storage.set(KEY, buildShareStoryData({ ...details, title, text, isPlain, images: picturesOf(media) }))
  guardedNavigateTo({ url: '/pages/home/components/storyFeed/ShareStory' })
}
