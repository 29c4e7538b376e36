/*
 * Turns a draft into a stored moment: names become ids, pictures and the clip go into storage, and
 * the date text becomes Unix seconds. The tags and topics must be in the state beforehand, because
 * an unknown name stops the seed.
 */
import { putPicture } from '../calls/objects'
import { blankMoment } from '../records/blanks'
import type { StoredMoment } from '../records/records'
import type { State } from '../records/state'
import { putClip } from './clip'
import type { SeedContext } from './context'
import { dateOf } from './dates'
import { spots } from './places'

/** A moment as the seed tells it: tags and topics by their names, photos by those of the painted pictures. */
export interface Draft {
  at: string
  title?: string
  text?: string
  photos?: string[]
  /** The clip, with this picture as its cover or without any. */
  video?: { cover?: string }
  tags?: string[]
  topics?: string[]
  /**
   * A key of spots. An unknown one raises no error and leaves the moment without a location.
   */
  spot?: string
  isPublic?: boolean
  isFeatured?: boolean
}

/**
 * Searches by name alone, whoever owns the record, and takes the first match. No names give an
 * empty list.
 */
const idsOf = (table: State['tags'] | State['topics'], names: string[] = []) =>
  names.map((name) => {
    const found = [...table.values()].find((record) => record.name === name)
    if (!found) throw new Error(`The seed has no ${name}`)
    return found.id
  })

export function addMoment(
  state: State,
  context: SeedContext,
  owner: string,
  id: string,
  draft: Draft,
): StoredMoment {
  // The empty title counts below: init_has_media is true only for an untitled draft with a photo
  // or a video.
  const { title = '', text = '', photos = [], video, spot } = draft
  const store = (picture: string) => putPicture(state, context, owner, picture)
  const at = dateOf(draft.at, context.now)
  const cover_url = video?.cover ? store(video.cover) : ''
  return state.moments.add({
    ...blankMoment,
    id,
    owner,
    title,
    content: text.trim(),
    init_has_media: !title && photos.length + (video ? 1 : 0) > 0,
    media: {
      image_urls: photos.map(store),
      videos: video ? [{ url: putClip(state, context, owner), cover_url, width: 720, height: 960 }] : [],
    },
    location: spot ? spots.get(spot) : undefined,
    tags: idsOf(state.tags, draft.tags),
    topics: idsOf(state.topics, draft.topics),
    is_public: draft.isPublic ?? false,
    is_featured: draft.isFeatured ?? false,
    created_at: at,
    published_at: at,
    moment_time: at,
  })
}
