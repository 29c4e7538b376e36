import { NOT_FOUND } from '@contract/envelope'
import type { MomentSaveRequest, MomentsRequest } from '@contract/moments'
import { bus } from '@/kit/bus'
import { pause } from '@/kit/pause'
import { flag, listOf, number, optional, record, text } from '../answers'
import { OWN_DATA } from '../inheritance'
import { call, type CallOptions, callToDelete, NO_ANSWER, type RequestResult, showError } from '../request'
import { type Moment, readHomePage, readMoment, readMomentPage, readTags } from './records'

export const fetchHomePage = (options: CallOptions) => call('home_page', {}, options, readHomePage)

export const fetchMoments = (request: MomentsRequest, options: CallOptions) =>
  call('moments', request, options, readMomentPage)

/** Without a moment the call has failed, even if there is no error. */
export const requestMomentDetail = (id: string, options: CallOptions) =>
  call('moment', { id }, options, ({ moment }) => optional(readMoment)(moment))

/** Returns whether it is gone. */
export const deleteMoment = (id: string) => callToDelete('moment/delete', { id })

export const updateMomentFeatured = (id: string, is_featured: boolean) =>
  call('moment/is_featured/update', { id, is_featured }, { isShowToast: false, retry: true })

export const updateMomentPublic = (id: string, is_public: boolean, topic_ids: string[] = []) =>
  call('moment/is_public/update', { id, is_public, topic_ids }, { isShowToast: false, retry: true })

const readLike = record({ is_like: optional(flag), like_count: optional(number) })
const readCollect = record({ is_collect: optional(flag), collect_count: optional(number) })

export const likeMoment = (moment_id: string, is_like: boolean) =>
  call('moment/like', { moment_id, is_like }, { isShowToast: true, retry: true }, readLike)

export const collectMoment = (moment_id: string, is_collect: boolean) =>
  call('moment/collect', { moment_id, is_collect }, { isShowToast: true, retry: true }, readCollect)

/** With `include_untag` the list also has an entry for the moments without a tag. */
export const fetchMomentTags = (include_untag = false) =>
  call('moment/tags', { include_untag }, { isShowToast: false }, ({ tags }) => optional(readTags)(tags))

/** With an id the tag is renamed. */
export const saveMomentTag = (name: string, id?: string) =>
  call('moment/tag/save', { id, name }, { isShowToast: true })

/** Returns whether it is gone. */
export const deleteMomentTag = (id: string) => callToDelete('moment/tag/delete', { id })

/** All own moments of a month: "2026-12". */
export const fetchMomentsOfMonth = (date: string, options: CallOptions) =>
  call('search/site/moments', { date }, options, ({ moments }) => listOf(readMoment)(moments))

/** Returns the id of the saved moment. */
export const saveMoment = (moment: MomentSaveRequest) =>
  call('moment/save', moment, { isShowToast: true }, ({ id }) => text(id) || text(moment.id))

export const generateMomentTitle = (content: string) =>
  call('ai/title/generate', { content }, { isShowToast: true }, ({ title }) => text(title))

/** The text of a web page, which may hold markup; '' if there is none. */
export const importFromLink = (link: string) =>
  call('import_link', { link }, { isShowToast: true }, ({ content }) => text(content))

/** The text in a stored picture; '' if there is none. */
export const recognizeImageText = (image_url: string) =>
  call('ocr', { image_url }, { isShowToast: true }, ({ content }) => text(content))

/** The page shows the error. */
export const sortMomentTags = (tag_ids: string[]) =>
  call('moment/tags/sort', { tag_ids }, { isShowToast: false })

/** The connection often comes back after some seconds. */
const RETRY_DELAYS = [0, 2000, 4000]

/** Whether a change was saved, even if its answer was lost. The user is told if it wasn't. */
export async function isChangeSaved(
  [error]: RequestResult,
  id: string,
  isChanged: (moment: Moment) => boolean,
): Promise<boolean> {
  const isSaved = !error || (error.code === NO_ANSWER && (await isFoundChanged(id, isChanged)))
  if (!isSaved) showError(error)
  return isSaved
}

async function isFoundChanged(id: string, isChanged: (moment: Moment) => boolean): Promise<boolean> {
  for (const delay of RETRY_DELAYS) {
    await pause(delay)
    const [refusal, moment] = await requestMomentDetail(id, { isShowToast: false, ...OWN_DATA })
    // Canned answers bring another moment.
    if (moment?.id === id) return isChanged(moment)
    if (refusal?.code === NOT_FOUND) return false
  }
  void tellLater(id)
  return false
}

const LATE_DELAYS = [10_000, 20_000, 30_000, 60_000, 120_000, 300_000]

/** A moment must not be called private while others can read it: its pages learn the truth when there is a line again. */
async function tellLater(id: string): Promise<void> {
  for (const delay of LATE_DELAYS) {
    await pause(delay)
    const [refusal, moment] = await requestMomentDetail(id, { isShowToast: false, ...OWN_DATA })
    if (refusal?.code === NOT_FOUND) return
    if (moment?.id !== id) continue
    bus.emit('updateShortNote', moment)
    return bus.emit(
      'storyFeedMomentPatched',
      moment.is_public ? { action: 'update', id, moment } : { action: 'delete', id },
    )
  }
}
