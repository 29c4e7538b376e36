import {
  DAY_TYPE,
  KEY_DAY_AI_STATUS,
  KEY_DAY_TYPE,
  type KeyDay,
  type KeyDayCalls,
  RECURRENT,
  REMINDER_TYPE,
  TIME_DIRECTION,
} from '../../../contract/key-days'
import type { Backend } from '../../records/backend'
import { blankKeyDay } from '../../records/blanks'
import type { Recognition, StoredKeyDay } from '../../records/records'
import { newId } from '../../records/secrets'
import { removeWithAll } from '../../records/state'
import { call, type Caller, type Handlers } from '../call'
import { flag, type Form, id, list, maybe, number, oneOf, paged, record, text, wording } from '../forms'
import { page } from '../paging'
import { notFound, refuse } from '../refusal'
import type { Whole } from '../views'
import { ALL_SHARED, isCategoryGone, isKeyDayShared, ownCategory, UNCATEGORISED } from './categories'
import { type Occurrence, occurrenceOf, readTime, timeDisplay, writeTime } from './occurrences'
import { TYPE_NAMES } from './recognition/first-sentences'
import { recognise } from './recognition/recognise'
import { saidAt } from './recognition/sentence'

const bit = oneOf([0, 1] as const)

/** A local time as the app writes it: "2026-3-5 9:30" is taken too, "2026-02-30" isn't. */
const time: Form<string> = (value) => {
  const written = text(value).replace(/\b\d\b/g, '0$&')
  const isTime = /^\d{4}-\d\d-\d\d( \d\d:\d\d(:\d\d)?)?$/.test(written)
  const read = isTime ? writeTime(readTime(written)) : ''
  return isTime && read.startsWith(written) ? read : refuse('请选择时间')
}

/** Texts by which one key day is told; then its owner writes the rest himself. */
const MOST_TEXTS = 20

const reminder = record({
  advance_day: number,
  time: text,
  reminder_types: list(oneOf(REMINDER_TYPE)),
})

export const newKeyDay = (owner: string, now: number): StoredKeyDay => ({
  ...blankKeyDay,
  id: newId(),
  owner,
  session_id: newId(),
  created_at: now,
})

/** A key day without what its owner hasn't confirmed yet. What he has made private since stays so. */
export function confirmedOf(keyDay: StoredKeyDay): StoredKeyDay[] {
  const { ai_status, before, is_private } = keyDay
  if (!ai_status) return [keyDay]
  return before ? [{ ...before, is_private: before.is_private || is_private }] : []
}

/** What the caller may see: an heir what is shared, as its owner has confirmed it. */
export const visibleKeyDays = ({ state, owner, isHeir }: Caller): StoredKeyDay[] => {
  const own = state.keyDays.filter((keyDay) => keyDay.owner === owner.id)
  if (!isHeir) return own
  return own.flatMap(confirmedOf).filter((keyDay) => isKeyDayShared(state, keyDay))
}

/** What the user sets by hand also holds if he then cancels what was recognised. */
function setByHand(caller: Caller, id: string, values: Partial<StoredKeyDay>): void {
  const { keyDays } = caller.state
  const { before } = caller.own(keyDays, id)
  keyDays.change(id, { ...values, ...(before && { before: { ...before, ...values } }) })
}

const isIn = (category: string, keyDay: StoredKeyDay) =>
  !category ||
  category === ALL_SHARED.id ||
  (category === UNCATEGORISED.id ? !keyDay.category : keyDay.category === category)

/** Reads every sentence whose recognition has taken its time by now. */
export function endRecognitions(backend: Backend): void {
  const { state, controls } = backend
  const now = backend.now() / 1000
  const duration = state.settings.recognition_ms / 1000
  // One that was begun under a clock far ahead is over too.
  const isOver = ({ ends_at }: Recognition) => ends_at <= now || ends_at > now + duration
  for (const { id } of state.recognitions.filter(isOver)) {
    state.recognitions.delete(id)
    const keyDay = state.keyDays.get(id)
    // Its owner may have written the rest himself meanwhile.
    if (keyDay?.ai_status === KEY_DAY_AI_STATUS.ANALYZING)
      state.keyDays.change(id, {
        ask: undefined,
        ...recogniseSafely(keyDay, Math.floor(now)),
        ...controls.nextOutcome('recognition'),
      })
  }
}

/** A sentence that can't be read must not keep the others waiting. */
function recogniseSafely(keyDay: StoredKeyDay, now: number): Partial<StoredKeyDay> {
  try {
    return recognise(keyDay, now)
  } catch (error) {
    console.error(error)
    return { ai_status: KEY_DAY_AI_STATUS.FAILED }
  }
}

/** Until a sentence is read, and if it can't be, it is all that there is to show. */
const isUnread = ({ ai_status }: StoredKeyDay) =>
  ai_status === KEY_DAY_AI_STATUS.ANALYZING || ai_status === KEY_DAY_AI_STATUS.FAILED

export function keyDayView(
  { now }: Caller,
  keyDay: StoredKeyDay,
  occurrence: Occurrence | undefined = occurrenceOf(keyDay, now),
): Whole<KeyDay> {
  return {
    id: keyDay.id,
    session_id: keyDay.session_id,
    type: keyDay.type,
    title: keyDay.title,
    content: keyDay.content || (isUnread(keyDay) ? keyDay.texts.join('，') : ''),
    location: keyDay.location,
    day_type: keyDay.day_type,
    start_time: keyDay.start_time,
    end_time: keyDay.end_time,
    recurrent: keyDay.recurrent,
    category: keyDay.category ? { id: keyDay.category } : undefined,
    reminder: keyDay.reminder,
    is_pin: keyDay.is_pin && keyDay.ai_status !== KEY_DAY_AI_STATUS.ANALYZED,
    is_private: keyDay.is_private,
    image_urls: keyDay.image_urls,
    ai_status: keyDay.ai_status,
    time_display: occurrence && timeDisplay(keyDay, occurrence),
  }
}

/** Pinned ones first, then the nearest ahead, then the last one past. */
const rankOf = ({ is_pin }: StoredKeyDay, { at, direction }: Occurrence) => {
  const isAhead = direction === TIME_DIRECTION.UPCOMING
  return [Number(is_pin), Number(isAhead), isAhead ? -at : at]
}

/** Ends whatever the recognition still waited for. */
const settled = {
  ai_status: KEY_DAY_AI_STATUS.UNKNOWN,
  ask: undefined,
  before: undefined,
}

export const keyDays: Handlers<KeyDayCalls> = {
  'key_days/list': call(
    { ...paged, is_private: bit, time_direction: maybe(oneOf(TIME_DIRECTION)), category_id: text },
    ({ is_private, time_direction, category_id, ...request }, caller) => {
      const isListed = (keyDay: StoredKeyDay) =>
        !keyDay.ai_status && keyDay.is_private === is_private && isIn(category_id, keyDay)
      const happening = visibleKeyDays(caller)
        .filter(isListed)
        .flatMap((keyDay) => {
          const occurrence = occurrenceOf(keyDay, caller.now, time_direction)
          return occurrence ? { id: keyDay.id, keyDay, occurrence } : []
        })
      const { rows, next_cursor } = page(happening, request, ({ keyDay, occurrence }) =>
        rankOf(keyDay, occurrence),
      )
      return {
        key_days: rows.map(({ keyDay, occurrence }) => keyDayView(caller, keyDay, occurrence)),
        next_cursor,
      }
    },
  ),

  // The app polls this for the user's own key days, also while he looks at those of another.
  'key_days/without/confirm': call({ is_private: bit }, ({ is_private }, caller) => ({
    key_days: caller.isHeir
      ? []
      : visibleKeyDays(caller)
          .filter((keyDay) => keyDay.ai_status && keyDay.is_private === is_private)
          .reverse()
          .map((keyDay) => keyDayView(caller, keyDay)),
  })),

  'key_days/info': call(
    { id, time_direction: maybe(oneOf(TIME_DIRECTION)) },
    ({ id, time_direction }, caller) => {
      const keyDay = visibleKeyDays(caller).find((one) => one.id === id)
      if (!keyDay) throw notFound()
      const occurrence = occurrenceOf(keyDay, caller.now, time_direction)
      return { key_day: keyDayView(caller, keyDay, occurrence), ask: keyDay.ask ?? '' }
    },
  ),

  'key_days/type': call({}, () => ({ list: [...TYPE_NAMES].map(([id, name]) => ({ id, name })) })),

  'key_day/publish': call(
    {
      text: wording('识别内容', 1000),
      is_private: bit,
      category_id: text,
      image_urls: list(text),
      session_id: text,
    },
    ({ text, is_private, category_id, image_urls, session_id }, caller) => {
      const { backend, state, user, now } = caller
      const known = state.keyDays.find((one) => one.owner === user.id && one.session_id === session_id)
      const keyDay = known ?? newKeyDay(user.id, now)
      if (keyDay.texts.length >= MOST_TEXTS) refuse('补充内容过多，请直接编辑')
      // A category that was chosen with the text holds also when the text is cancelled.
      const before = known?.ai_status ? known.before : known
      const category = ownCategory(caller, category_id)
      state.keyDays.add({
        ...keyDay,
        is_private,
        category,
        is_withheld: keyDay.is_withheld || isCategoryGone(caller, category_id),
        image_urls,
        texts: [...keyDay.texts, text],
        said_at: [...saidAt(keyDay), now],
        before: before && { ...before, ...(category && { category, is_withheld: false }) },
        ai_status: KEY_DAY_AI_STATUS.ANALYZING,
      })
      const ends_at = (backend.now() + state.settings.recognition_ms) / 1000
      state.recognitions.add({ id: keyDay.id, ends_at })
      return { id: keyDay.id, session_id: keyDay.session_id }
    },
  ),

  'key_day/update': call(
    {
      id: text,
      type: oneOf(KEY_DAY_TYPE),
      title: wording('标题', 100),
      content: text,
      location: text,
      start_time: time,
      end_time: maybe(time),
      recurrent: (value) => oneOf(RECURRENT)(value ?? RECURRENT.UNKNOWN),
      image_urls: list(text),
      category_id: text,
      day_type: (value) => oneOf(DAY_TYPE)(value ?? DAY_TYPE.SOLAR),
      is_private: (value) => bit(value ?? 0),
      reminder: maybe(reminder),
    },
    ({ id, category_id, ...content }, caller) => {
      const { state, user, now } = caller
      if (content.end_time && content.end_time < content.start_time) refuse('结束时间不能早于开始时间')
      const keyDay = id ? caller.own(state.keyDays, id) : newKeyDay(user.id, now)
      const category = ownCategory(caller, category_id)
      const is_withheld =
        isCategoryGone(caller, category_id) || (keyDay.is_withheld && category === keyDay.category)
      // What was said to the recognition before no longer holds against what is written here.
      state.keyDays.add({ ...keyDay, ...content, ...settled, category, is_withheld, texts: [] })
    },
  ),

  'key_day/delete': call({ id }, ({ id }, caller) =>
    removeWithAll(caller.state, caller.own(caller.state.keyDays, id).id),
  ),

  'key_day/confirm_or_cancel': call({ id, is_confirm: flag }, ({ id, is_confirm }, caller) => {
    const { state } = caller
    const keyDay = caller.own(state.keyDays, id)
    // The first answer counts: this one comes from an old screen, or a second time.
    if (keyDay.ai_status === KEY_DAY_AI_STATUS.UNKNOWN) return
    if (!is_confirm) {
      const [former] = confirmedOf(keyDay)
      // Its category may have been deleted meanwhile.
      const category = ownCategory(caller, former?.category ?? '')
      const is_withheld = keyDay.is_withheld || isCategoryGone(caller, former?.category)
      if (former) state.keyDays.add({ ...former, category, is_withheld })
      else removeWithAll(state, id)
      return
    }
    if (!keyDay.start_time) refuse('请先选择时间')
    state.keyDays.change(id, settled)
  }),

  'key_day/is_pin/update': call({ id, is_pin: flag }, ({ id, is_pin }, caller) =>
    setByHand(caller, id, { is_pin }),
  ),

  'key_day/is_private/update': call({ id, is_private: bit }, ({ id, is_private }, caller) =>
    setByHand(caller, id, { is_private }),
  ),

  'key_day/category/move': call({ id, category_id: text }, ({ id, category_id }, caller) => {
    const category = ownCategory(caller, category_id)
    if (category_id && !category) throw notFound()
    setByHand(caller, id, { category, is_withheld: false })
  }),
}
