/** Photos, videos and files of vault items. They are stored by their plain address and shown by a signed one. */
import {
  MEDIA_TYPE,
  type SafeBoxAttachment,
  type SafeBoxFile,
  type SafeBoxMedia,
} from '../../../contract/vault'
import type { Backend } from '../../records/backend'
import type { Caller } from '../call'
import { type Form, id, maybe, number, oneOf, record, text } from '../forms'
import { objectAt, plainAddress, signedAddress } from '../objects'
import { refuse } from '../refusal'

/** Bytes or seconds, which travel as text. */
const amount: Form<string | undefined> = (value) => (value ? String(number(value)) : undefined)

export const media = record({
  type: oneOf([MEDIA_TYPE.IMAGE, MEDIA_TYPE.VIDEO] as const),
  url: id,
  cover_thumbnail_url: text,
  cover_url: text,
  duration: amount,
  size: amount,
  width: maybe(number),
  height: maybe(number),
  ext: text,
  mime: text,
})

export const attachment = record({
  url: id,
  name: text,
  size: amount,
  ext: text,
  mime: text,
  icon: text,
  created_at: maybe(number),
})

/** The plain address, when it is one of the user's own objects: only those may be signed for him. */
function ownAddress({ backend, user }: Caller, url = ''): string | undefined {
  return objectAt(backend, url)?.owner === user.id ? plainAddress(url) : undefined
}

const given = <E extends object>(entry: E) =>
  Object.fromEntries(Object.entries(entry).filter(([, value]) => value !== undefined && value !== ''))

/** The entry as it is stored. What the app leaves out stays as `known` holds it under the same address. */
export function keep<E extends SafeBoxMedia | SafeBoxAttachment>(caller: Caller, sent: E, known: E[]): E {
  const url = ownAddress(caller, sent.url) ?? refuse('附件不存在，请重新上传')
  // A path on the phone is no cover, and neither is a picture that the storage makes of the object itself.
  const cover = (address?: string) => {
    const own = ownAddress(caller, address)
    return own === url ? undefined : own
  }
  const covers =
    'cover_url' in sent
      ? { cover_url: cover(sent.cover_url), cover_thumbnail_url: cover(sent.cover_thumbnail_url) }
      : {}
  return { ...known.find((one) => one.url === url), ...given({ ...sent, ...covers }), url } as E
}

const SMALL_PICTURE = {
  [MEDIA_TYPE.UNKNOWN]: '',
  [MEDIA_TYPE.IMAGE]: 'image/auto-orient,1/resize,m_lfit,l_720',
  [MEDIA_TYPE.VIDEO]: 'video/snapshot,t_1000,f_jpg',
}

const sizeOf = (backend: Backend, url = '') => String(objectAt(backend, url)?.size || '') || undefined

export function mediaView(backend: Backend, media: SafeBoxMedia): SafeBoxMedia {
  const { type = MEDIA_TYPE.IMAGE, url = '', cover_url, cover_thumbnail_url } = media
  const signed = signedAddress(backend, url)
  const small = `${signed}${signed.includes('?') ? '&' : '?'}x-tos-process=${SMALL_PICTURE[type]}`
  const cover = cover_url ? signedAddress(backend, cover_url) : small
  return {
    ...media,
    url: signed,
    cover_url: cover,
    cover_thumbnail_url: cover_thumbnail_url ? signedAddress(backend, cover_thumbnail_url) : cover,
    size: media.size ?? sizeOf(backend, url),
  }
}

export const attachmentView = (backend: Backend, file: SafeBoxAttachment): SafeBoxAttachment => ({
  ...file,
  url: signedAddress(backend, file.url!),
  size: file.size ?? sizeOf(backend, file.url),
})

/** The first video stands for an item, else its first picture. */
export function coverOf(medias: SafeBoxMedia[]): SafeBoxFile['cover'] {
  const video = medias.find(({ type }) => type === MEDIA_TYPE.VIDEO)
  const url = (video ?? medias[0])?.cover_url
  return url ? { url, is_video: Boolean(video) } : undefined
}
