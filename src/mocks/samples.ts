import clip from '../../backend/seed/clip.mp4?url'

/** Pictures and a video that are part of the app: testers may have no internet. */
const address = (path: string): string => new URL(path, import.meta.url).href

const PICTURES = [
  'share/share_top_bg',
  'me/me_top_bg',
  'inherit/bg_enter_inherit',
  'keyday-v3/keyday_card_SR_bg',
]
export const picture = (index: number): string =>
  address(`/static/${PICTURES[index % PICTURES.length]!}.png?sample=${index}`)
export const avatar = (index: number): string =>
  address(`/static/${index % 2 ? 'userhead' : 'default_avatar'}.png`)
export const sampleClip = address(clip)

/** Unix time as text, some seconds ago. */
export const ago = (seconds: number): string => String(Math.floor(Date.now() / 1000) - seconds)

export const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** The items after the one with the id `cursor`; an unknown cursor starts again. */
export function pageByCursor<Item extends { id: string }>(items: Item[], cursor: unknown, limit: unknown) {
  const start = cursor ? items.findIndex(({ id }) => id === cursor) + 1 : 0
  const size = Number(limit) || 10
  const page = items.slice(start, start + size)
  return { page, next_cursor: page.length === size ? page.at(-1)!.id : '' }
}
