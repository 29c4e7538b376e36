import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { fieldsOf, isSameVersion, type MomentFields } from './fields'
import type { Moment } from './records'
import type { SentMoment } from './sent-moment'

/** An unfinished moment. */
export interface MomentEditorDraft extends Omit<MomentFields, 'momentTime'> {
  /** Missing in drafts of older versions: they belong to whoever reads them. */
  userId?: string
  /** In seconds; missing if the user has not chosen a time. */
  momentTime?: number
  /** A save that had no answer. */
  unanswered?: SentMoment
  /** In ms. */
  updatedAt: number
}

/** Older versions kept a text draft within the one that was begun with photos after it. */
type OldDraft = MomentEditorDraft & { earlier?: OldDraft }

type Visibility = 'PUBLIC' | 'PRIVATE'
/** A draft that was begun with photos or a video has a place of its own beside the text draft. */
export type DraftKey = `MOMENT_EDITOR_DRAFT_${Visibility}${'' | '_MEDIA'}`

const log = logger('[MomentDraft]')

export const getMomentEditorDraftKey = (isPublic: boolean, isMediaFirst = false): DraftKey =>
  `MOMENT_EDITOR_DRAFT_${isPublic ? 'PUBLIC' : 'PRIVATE'}${isMediaFirst ? '_MEDIA' : ''}`

const hasMomentEditorDraftMedia = (draft?: MomentEditorDraft): boolean =>
  Array.isArray(draft?.selectedMedia) && draft.selectedMedia.length > 0

/** A title alone isn't worth a draft. */
const hasMomentEditorDraftContent = (draft?: MomentEditorDraft): boolean =>
  Boolean(draft?.content?.trim()) || hasMomentEditorDraftMedia(draft)

function read(key: DraftKey | `${DraftKey}:${string}`): OldDraft | undefined {
  const stored = runAndLog(() => storage.get(key), log.error, 'not read:', key)
  return typeof stored === 'object' ? stored : undefined
}

const readOwn = (key: DraftKey, userId: string) =>
  [read(key), read(`${key}:${userId}`)].find((found) => found && (found.userId ?? userId) === userId)

/** Undefined if this user has no draft worth keeping. */
export function readMomentEditorDraft(key: DraftKey, userId: string): MomentEditorDraft | undefined {
  const draft = readOwn(key, userId)
  return hasMomentEditorDraftContent(draft) ? draft : undefined
}

export function removeMomentEditorDraft(key: DraftKey, userId: string): void {
  if ((read(key)?.userId ?? userId) === userId) storage.remove(key)
  storage.remove(`${key}:${userId}`)
}

/** The draft of another user of this phone is put aside first. */
export function writeMomentEditorDraft(key: DraftKey, userId: string, draft: MomentEditorDraft): void {
  removeMomentEditorDraft(key, userId)
  if (!hasMomentEditorDraftContent(draft)) return
  const other = read(key)
  if (other?.userId) storage.set(`${key}:${other.userId}`, other)
  storage.set(key, { ...draft, userId })
}

/** The newest one was begun with photos. If there are more than two, all older ones become one text. */
function separateOldDrafts(textKey: DraftKey, mediaKey: DraftKey, userId: string): void {
  const old = readOwn(textKey, userId)
  if (!old?.earlier) return
  const { earlier: text, ...newest } = old
  for (let older = text.earlier; older; older = older.earlier) {
    text.content = [older.title, older.content, text.content].filter(Boolean).join('\n')
    text.selectedMedia = [...older.selectedMedia, ...text.selectedMedia]
  }
  delete text.earlier
  writeMomentEditorDraft(mediaKey, userId, newest)
  writeMomentEditorDraft(textKey, userId, text)
}

interface DraftPlace {
  key: DraftKey
  draft?: MomentEditorDraft
}

export function readMomentEditorDrafts(isPublic: boolean, userId: string) {
  const [textKey, mediaKey] = [getMomentEditorDraftKey(isPublic), getMomentEditorDraftKey(isPublic, true)]
  separateOldDrafts(textKey, mediaKey, userId)
  const placeOf = (key: DraftKey): DraftPlace => ({ key, draft: readMomentEditorDraft(key, userId) })
  return { text: placeOf(textKey), media: placeOf(mediaKey) }
}

/** The draft with which the user goes on, or a free place for a new one. */
export function findMomentEditorDraft(isPublic: boolean, isMediaFirst: boolean, userId: string): DraftPlace {
  const { text, media } = readMomentEditorDrafts(isPublic, userId)
  if (isMediaFirst) return media.draft || !hasMomentEditorDraftMedia(text.draft) ? media : text
  return text.draft || !media.draft ? text : media
}

/** Whether the service has all that the draft holds. */
export function isWhollySaved(draft: MomentEditorDraft, stored: Moment): boolean {
  const saved = fieldsOf(stored)
  return isSameVersion({ ...draft, momentTime: draft.momentTime ?? saved.momentTime }, saved)
}
