import { type MomentSaveRequest, type MomentVideo, PSEUDO_TAG } from '@contract/moments'
import { stripLoneSurrogates } from '../text'
import type { Topic } from '../topic'
import { type EditorMediaItem, momentMediaToEditorMedia, plainContent } from './index'
import { coverOf } from './media-address'
import { type Moment, type MomentTag, readMoment } from './records'

/** What a user writes of a moment. */
export interface MomentFields {
  title: string
  content: string
  isFeatured: boolean
  locationInfo: Moment['location'] | null
  /** In seconds. */
  momentTime: number
  selectedTags: MomentTag[]
  selectedTopics: Topic[]
  /** In the order of the grid. */
  selectedMedia: EditorMediaItem[]
}

export const fieldsOf = (moment: Moment): MomentFields => ({
  title: moment.title,
  content: plainContent(moment, true),
  isFeatured: moment.is_featured,
  locationInfo: moment.location ?? null,
  momentTime: moment.moment_time || moment.created_at,
  selectedTags: moment.tags,
  selectedTopics: moment.topics,
  selectedMedia: momentMediaToEditorMedia(moment),
})

const PSEUDO_TAGS: string[] = ['', ...Object.values(PSEUDO_TAG)]
/** Not one that stands for all moments, or for those without a tag. */
export const isRealTag = ({ id }: { id: string }): boolean => !PSEUDO_TAGS.includes(id)
const idsOf = (items: { id: string }[]) => items.filter(isRealTag).map(({ id }) => id)
const shownPlace = ({ locationInfo }: MomentFields) => (locationInfo?.hide_location ? null : locationInfo)

/** All that is stored of each field, as a value that can be compared. */
export const versionOf = (fields: MomentFields) => ({
  title: fields.title,
  content: fields.content,
  isFeatured: fields.isFeatured,
  locationInfo: [shownPlace(fields)?.name, shownPlace(fields)?.address].join(),
  momentTime: fields.momentTime,
  selectedTags: idsOf(fields.selectedTags).sort().join(),
  selectedTopics: idsOf(fields.selectedTopics).sort().join(),
  selectedMedia: fields.selectedMedia.map(({ url }) => url).join(),
})

export const isSameVersion = (one: MomentFields, other: MomentFields): boolean =>
  JSON.stringify(versionOf(one)) === JSON.stringify(versionOf(other))

/** All photos and videos must be stored. */
export function toSaveRequest(fields: MomentFields): Omit<MomentSaveRequest, 'id' | 'is_public'> {
  return {
    title: stripLoneSurrogates(fields.title),
    content: stripLoneSurrogates(fields.content),
    is_plain_content: true,
    is_featured: fields.isFeatured,
    moment_time: fields.momentTime,
    location: shownPlace(fields) ?? undefined,
    tag_ids: idsOf(fields.selectedTags),
    topic_ids: idsOf(fields.selectedTopics),
    media: {
      image_urls: fields.selectedMedia.filter(({ type }) => type !== 'video').map(({ url }) => url),
      videos: fields.selectedMedia
        .filter(({ type }) => type === 'video')
        .map(({ url, thumbUrl = '', width, height }): MomentVideo => ({
          url,
          width,
          height,
          cover_url: coverOf({ url, cover_url: thumbUrl.startsWith('http') ? thumbUrl : '' }),
        })),
    },
  }
}

/** The moment after a save, as the service has it. `before` is what was known of it. */
export const toMoment = (fields: MomentFields, before: Partial<Moment>): Moment =>
  readMoment({
    ...before,
    ...toSaveRequest(fields),
    tags: fields.selectedTags.filter(isRealTag),
    topics: fields.selectedTopics,
    // The service writes a new summary for a new text.
    ai_summary: fields.content === before.content ? before.ai_summary : '',
  })
