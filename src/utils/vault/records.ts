import * as Wire from '@contract/vault'
import { type FieldsOf, flag, listOf, number, record, text, time } from '../answers'
import { stopwatch } from '../time-window'
import type { UploadMediaItem } from '../upload-media-item'

const readFolder = record({ id: text, name: text, is_default: flag } satisfies FieldsOf<Wire.SafeBoxFolder>)
export type SafeBoxFolder = ReturnType<typeof readFolder>
export const readFolders = ({ folders }: { folders?: unknown }) => listOf(readFolder)(folders)

/** `url` is signed: it opens the file for an hour. Sizes are in bytes, durations in seconds. */
const readMedia = record({
  ...{ type: number, url: text, cover_thumbnail_url: text, cover_url: text, ext: text, mime: text },
  ...{ duration: number, size: number, width: number, height: number },
} satisfies FieldsOf<Wire.SafeBoxMedia>)
type SafeBoxMedia = ReturnType<typeof readMedia>

const readAttachment = record({
  ...{ url: text, name: text, size: number, ext: text, mime: text, icon: text, created_at: time },
} satisfies FieldsOf<Wire.SafeBoxAttachment>)

/** Pictures and videos that can be shown. */
const isShown = ({ type, url }: SafeBoxMedia) =>
  url !== '' && (type === Wire.MEDIA_TYPE.IMAGE || type === Wire.MEDIA_TYPE.VIDEO)

const readFile = record({
  ...{ id: text, title: text, content: text, template_type: number, created_at: time },
  folder: record({ id: text, name: text }),
  medias: (value) => listOf(readMedia)(value).filter(isShown),
  files: listOf(readAttachment),
  cover: record({ url: text, is_video: flag }),
} satisfies FieldsOf<Wire.SafeBoxFile>)

/** `age` tells the time since it was loaded, in ms: its addresses expire. */
export const readSafeBoxFile = (value?: unknown) => ({ ...readFile(value), age: stopwatch() })
/** An item of the vault. */
export type SafeBoxFile = ReturnType<typeof readSafeBoxFile>

/** The service names this list's next cursor `cursor`. */
export const readFilePage = record({ files: listOf(readSafeBoxFile), cursor: text })

export const readStatus = record({
  ...{ is_set_password: flag, is_lock: flag, unlock_at: time },
} satisfies FieldsOf<Wire.SafeBoxStatus>)

export const readOpenResult = record({
  ...{ safe_box_token: text, is_lock: flag, unlock_at: time },
} satisfies FieldsOf<Wire.SafeBoxOpenResult>)

declare module '@/kit/pages' {
  interface ChannelMessages {
    /** What the user has chosen before the editor of a vault item opened. */
    'vault-edit:init': { initialMedia: UploadMediaItem[] }
  }
}
