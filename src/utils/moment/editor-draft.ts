import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import type { Topic } from '../topic'
import type { EditorMediaItem } from './index'
import type { Moment, MomentTag } from './records'
import { hasSameContent, labelsOf, type SentMoment, toSentMoment } from './sent-moment'

/** An unfinished moment. One is kept for each visibility, for each user of the phone. */
export interface MomentEditorDraft {
  /** Missing in drafts of older versions: they belong to whoever reads them. */
  userId?: string
  title: string
  content: string
  selectedTags: MomentTag[]
  selectedTopics: Topic[]
  locationInfo: Moment['location'] | null
  isFeatured: boolean
  /** In the order of the grid. */
  selectedMedia: EditorMediaItem[]
  /** In seconds; missing if the user has not chosen a time. */
  momentTime?: number
  /** Missing in drafts of older versions. */
  unanswered?: SentMoment
  /** A draft that was there before, and that the user hasn't seen while he wrote this one. */
  earlier?: MomentEditorDraft
  /** In ms. */
  updatedAt: number
}

type DraftKey = 'MOMENT_EDITOR_DRAFT_PUBLIC' | 'MOMENT_EDITOR_DRAFT_PRIVATE'
type Key = DraftKey | `${DraftKey}:${string}`

const log = logger('[MomentDraft]')

export const getMomentEditorDraftKey = (isPublic: boolean): DraftKey =>
  isPublic ? 'MOMENT_EDITOR_DRAFT_PUBLIC' : 'MOMENT_EDITOR_DRAFT_PRIVATE'

export const hasMomentEditorDraftMedia = (draft?: MomentEditorDraft): boolean =>
  Array.isArray(draft?.selectedMedia) && draft.selectedMedia.length > 0

/** A title alone isn't worth a draft. */
export const hasMomentEditorDraftContent = (draft?: MomentEditorDraft): boolean =>
  Boolean(draft?.content?.trim() || draft?.earlier) || hasMomentEditorDraftMedia(draft)

function read(key: Key): MomentEditorDraft | undefined {
  const stored = runAndLog(() => storage.get(key), log.error, 'not read:', key)
  return typeof stored === 'object' ? stored : undefined
}

/** Undefined if this user has no draft worth keeping. */
export function readMomentEditorDraft(isPublic: boolean, userId: string): MomentEditorDraft | undefined {
  const key = getMomentEditorDraftKey(isPublic)
  const draft = [read(key), read(`${key}:${userId}`)].find(
    (found) => found && (found.userId ?? userId) === userId,
  )
  return hasMomentEditorDraftContent(draft) ? draft : undefined
}

export function removeMomentEditorDraft(isPublic: boolean, userId: string): void {
  const key = getMomentEditorDraftKey(isPublic)
  if ((read(key)?.userId ?? userId) === userId) storage.remove(key)
  storage.remove(`${key}:${userId}`)
}

/** The draft of another user of this phone is put aside first. */
export function writeMomentEditorDraft(isPublic: boolean, userId: string, draft: MomentEditorDraft): void {
  removeMomentEditorDraft(isPublic, userId)
  if (!hasMomentEditorDraftContent(draft)) return
  const key = getMomentEditorDraftKey(isPublic)
  const other = read(key)
  if (other?.userId) storage.set(`${key}:${other.userId}`, other)
  storage.set(key, { ...draft, userId })
}

/** The draft as one text with the one that was there before. */
export function withEarlier({ earlier, ...draft }: MomentEditorDraft): MomentEditorDraft {
  if (!earlier) return draft
  const before = withEarlier(earlier)
  const joinTexts = (...texts: string[]) => texts.filter((text) => text.trim()).join('\n')
  const joinItems = <Item extends { id: string }>(...items: Item[]) => [
    ...new Map(items.map((item) => [item.id, item])).values(),
  ]
  return {
    ...draft,
    title: joinTexts(before.title, draft.title),
    content: joinTexts(before.content, draft.content),
    selectedTags: joinItems(...before.selectedTags, ...draft.selectedTags),
    selectedTopics: joinItems(...before.selectedTopics, ...draft.selectedTopics),
    locationInfo: draft.locationInfo ?? before.locationInfo,
    isFeatured: draft.isFeatured || before.isFeatured,
    momentTime: draft.momentTime ?? before.momentTime,
    unanswered: draft.unanswered ?? before.unanswered,
  }
}

/** Whether the service has all that the draft holds. */
export function isWhollySaved(draft: MomentEditorDraft, stored: Moment): boolean {
  const { title, content, selectedMedia, selectedTags, selectedTopics, locationInfo, isFeatured } = draft
  const momentTime = draft.momentTime ?? stored.moment_time
  const media = selectedMedia.map(({ url }) => url)
  const labels = ({ tag_ids, topic_ids }: ReturnType<typeof labelsOf>) =>
    JSON.stringify([tag_ids.sort(), topic_ids.sort()])
  const place = locationInfo?.hide_location ? '' : (locationInfo?.name ?? '')
  return (
    hasSameContent(toSentMoment(stored), { title, content, media, momentTime }) &&
    momentTime === stored.moment_time &&
    isFeatured === stored.is_featured &&
    labels(labelsOf(selectedTags, selectedTopics)) === labels(labelsOf(stored.tags, stored.topics)) &&
    place === (stored.location?.name ?? '')
  )
}
