import type * as Wire from '@contract/moments'
import type { SelectedLocation } from '@contract/places'
import { type FieldsOf, flag, listOf, number, optional, record, text, time } from '../answers'
import { readAuthor, relationFlags } from '../people'
import { readTopic } from '../topic'

const readTag = record({ id: text, name: text, is_inherit: flag } satisfies FieldsOf<Wire.MomentTag>)
export const readTags = listOf(readTag)

/** A place. Coordinates are GCJ-02, as text. */
export const readLocation = record({
  ...{ id: text, name: text, address: text, lat: text, lng: text, adcode: text, is_ip: flag },
  ...{ country: text, province: text, city: text, district: text, street: text, hide_location: flag },
} satisfies FieldsOf<SelectedLocation>)

/** Some services name the size of a video after the video, its cover or its poster. In pixels; 0 if unknown. */
function readVideo(value: unknown) {
  const video = value as Wire.MomentVideo
  const side = (name: 'width' | 'height') =>
    [video[name], video[`video_${name}`], video[`cover_${name}`], video[`poster_${name}`]]
      .map(number)
      .find((length) => length > 0) ?? 0
  return {
    url: text(video.url),
    cover_url: text(video.cover_url),
    width: side('width'),
    height: side('height'),
  }
}

const readMedia = record({
  image_urls: listOf(text),
  videos: listOf(readVideo),
} satisfies FieldsOf<Wire.MomentMedia>)

export const readMoment = record({
  ...{ id: text, title: text, content: text, is_plain_content: flag, ai_summary: text },
  ...{ media: readMedia, tags: readTags, topics: listOf(readTopic), user: readAuthor, ...relationFlags },
  /** Missing if the user has hidden the place. */
  location: optional(readLocation),
  /** Missing in old moments: then the media decide how the editor opens. */
  init_has_media: optional(flag),
  ...{ is_public: flag, is_featured: flag, is_like: flag, is_collect: flag },
  ...{ like_count: number, comment_count: number, collect_count: number, read_count: number },
  ...{ created_at: time, published_at: time, published_at_text: text, moment_time: time },
} satisfies FieldsOf<Wire.Moment>)

export const readMomentPage = record({
  moments: listOf(readMoment),
  next_cursor: text,
} satisfies FieldsOf<Wire.MomentPage>)

/** Older services name the featured moments `moments`. */
export function readHomePage(value: unknown) {
  const { featured_moments, moments, moment_tags, personal_moments } = value as Wire.HomePage
  return {
    featured_moments: listOf(readMoment)(featured_moments ?? moments),
    moment_tags: readTags(moment_tags),
    personal_moments: readMomentPage(personal_moments),
  }
}

export type MomentTag = ReturnType<typeof readTag>
export type MomentVideo = ReturnType<typeof readVideo>
export type MomentMedia = ReturnType<typeof readMedia>
export type Moment = ReturnType<typeof readMoment>
export type MomentPage = ReturnType<typeof readMomentPage>
export type HomePage = ReturnType<typeof readHomePage>
