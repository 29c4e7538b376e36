import {
  type Bit,
  type KeyDayPublishRequest,
  type KeyDayUpdateRequest,
  TIME_DIRECTION,
} from '@contract/key-days'
import { listOf, number, optional, record, text } from '../answers'
import { call, type CallOptions, callToDelete } from '../request'
import { type KeyDay, normalizeKeyDayId, readCategories, readKeyDay, readKeyDayAnswer } from './records'

/** Lists that the app makes itself. The service knows them by their time direction. */
export const ALL_KEY_DAYS = '__key_day_v3_all__'
export const UPCOMING_KEY_DAYS = '__key_day_v3_upcoming__'
export const PAST_KEY_DAYS = '__key_day_v3_past__'
/** Only in the cache. */
export const UNCONFIRMED_KEY_DAYS = '__key_day_v3_unconfirmed__'

export const KEY_DAY_PAGE_SIZE = 20
const LARGEST_PAGE = 100

const TIME_DIRECTION_OF: Partial<
  Record<string, typeof TIME_DIRECTION.UPCOMING | typeof TIME_DIRECTION.PAST>
> = { [UPCOMING_KEY_DAYS]: TIME_DIRECTION.UPCOMING, [PAST_KEY_DAYS]: TIME_DIRECTION.PAST }

/** Undefined for the user's own categories. */
export const timeDirectionOf = (categoryId: string) => TIME_DIRECTION_OF[categoryId]

const toBit = (value: boolean): Bit => (value ? 1 : 0)
const idRequest = (id: string) => ({ id: normalizeKeyDayId(id) })

export interface KeyDayListQuery {
  /** A category of the user, or one of the app's own lists; '' asks for all. */
  categoryId: string
  isPrivate: boolean
}

/** The page after `cursor`; without one the first. */
export function fetchKeyDayPage(
  { categoryId, isPrivate }: KeyDayListQuery,
  cursor: string,
  options: CallOptions,
  limit = KEY_DAY_PAGE_SIZE,
) {
  const time_direction = timeDirectionOf(categoryId)
  return call(
    'key_days/list',
    {
      is_private: toBit(isPrivate),
      time_direction,
      category_id: time_direction ? undefined : categoryId || undefined,
      cursor: cursor || 0,
      limit,
    },
    options,
    readKeyDayAnswer,
  )
}

/** Those of all categories, without the unconfirmed; undefined if they can't be loaded. */
export async function fetchAllKeyDays(
  isPrivate: boolean,
  options: CallOptions,
): Promise<KeyDay[] | undefined> {
  const keyDays: KeyDay[] = []
  let cursor = ''
  do {
    const query = { categoryId: '', isPrivate }
    const [, page] = await fetchKeyDayPage(query, cursor, options, LARGEST_PAGE)
    if (!page) return undefined
    keyDays.push(...page.keyDays)
    cursor = page.nextCursor
  } while (cursor)
  return keyDays
}

/** The key days that the service has recognised in a sentence and the user hasn't confirmed yet. */
export const fetchKeyDaysWithoutConfirm = (isPrivate: boolean, options: CallOptions) =>
  call('key_days/without/confirm', { is_private: toBit(isPrivate) }, options, readKeyDayAnswer)

/** Without a key day the call has failed, even if there is no error. `ask` is a question of the service. */
export const fetchKeyDayInfo = (id: string, time_direction: number | undefined, options: CallOptions) =>
  call(
    'key_days/info',
    { ...idRequest(id), time_direction: time_direction as 1 | 2 | undefined },
    options,
    record({ key_day: optional(readKeyDay), ask: text }),
  )

export const fetchKeyDayTypes = (options: CallOptions) =>
  call('key_days/type', {}, options, ({ list }) => listOf(record({ id: number, name: text }))(list))

/** Lets the service recognise a key day in a sentence. */
export const publishKeyDay = (request: KeyDayPublishRequest) =>
  call('key_day/publish', request, { isShowToast: true }, record({ id: normalizeKeyDayId, session_id: text }))

/** Returns whether it is gone. */
export const deleteKeyDay = (id: string) => callToDelete('key_day/delete', idRequest(id))

/** With an empty id the key day is created. */
export const updateKeyDay = (keyDay: KeyDayUpdateRequest, options: CallOptions) =>
  call('key_day/update', { ...keyDay, ...idRequest(keyDay.id) }, options)

/** Returns whether the service has the user's decision. */
export async function confirmOrCancelKeyDay(id: string, is_confirm: boolean): Promise<boolean> {
  const request = { ...idRequest(id), is_confirm }
  // A cancelled one is gone, perhaps since an earlier try.
  if (!is_confirm) return callToDelete('key_day/confirm_or_cancel', request)
  const [error] = await call('key_day/confirm_or_cancel', request, { isShowToast: true, retry: true })
  return !error
}

export const updateKeyDayPin = (id: string, is_pin: boolean) =>
  call('key_day/is_pin/update', { ...idRequest(id), is_pin }, { isShowToast: true, retry: true })

export const updateKeyDayPrivate = (id: string, isPrivate: boolean) =>
  call(
    'key_day/is_private/update',
    { ...idRequest(id), is_private: toBit(isPrivate) },
    { isShowToast: true, retry: true },
  )

/** '' takes the key day out of its category. */
export const moveKeyDayCategory = (id: string, category_id: string) =>
  call('key_day/category/move', { ...idRequest(id), category_id }, { isShowToast: true, retry: true })

export const fetchKeyDayCategories = (options: CallOptions) =>
  call('key_day/categories', {}, options, ({ categories }) => readCategories(categories))

/** With an id the category is renamed. */
export const saveKeyDayCategory = (name: string, id?: string) =>
  call('key_day/category/save', { id, name }, { isShowToast: true })

/** Returns whether it is gone. */
export const deleteKeyDayCategory = (id: string) => callToDelete('key_day/category/delete', { id })

/** `ids` are all categories in their new order. The sheet shows the error. */
export const sortKeyDayCategories = (ids: string[]) =>
  call('key_day/categories/sort', { ids }, { isShowToast: false })
