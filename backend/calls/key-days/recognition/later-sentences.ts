/**
 * What is said of a key day that its owner has settled: "改到4点", "提前3天提醒", "带病历".
 *
 * Each clause changes only what it speaks of. What isn't understood goes to the notes, never into the name.
 *
 * What only adds something is stored at once: notes, a first reminder, another way to be reminded. So is a plain move,
 * such as "改到2月3日". All else, and what is doubtful, waits until the owner confirms it.
 */
import { isDeepStrictEqual } from 'node:util'
import type { Dayjs } from 'dayjs'
import {
  DAY_TYPE,
  KEY_DAY_AI_STATUS,
  KEY_DAY_TYPE,
  type KeyDayReminder,
  RECURRENT,
  type Recurrent,
  REMINDER_TYPE,
  type ReminderType,
  TIME_DIRECTION,
} from '../../../../contract/key-days'
import type { StoredKeyDay } from '../../../records/records'
import { clockAt, dueAt, occurrenceOf, readTime, todayAt, writeTime } from '../occurrences'
import { readFirstSentences, RECURRENT_WORDS, TYPE_NAMES, wordIn } from './first-sentences'
import { plain, plainCorrection } from './plain-words'
import { minutesBefore, reminderFor, remindingIn, waysIn } from './reminding'
import {
  dayIn,
  type FoundDay,
  isDoubtful,
  mondayOf,
  PART_OF_DAY,
  saidAt,
  Sentence,
  timeIn,
  titleOf,
} from './sentence'

/** They say nothing by themselves: "那时间就改到4点吧，谢谢" is "4点". But "晚上8点也吃药" is more than that. */
const FILLERS =
  /[那就请只把是在了吧行嗯啊哦呀哈嘛设置定]|麻烦|帮我|还是?|加上?|改回|提前到|一?个|时间|日期|不对|[说记搞]错|应该|好的?|谢谢你?|[^\p{L}\p{N}]/gu
const isAllUnderstood = ({ title }: Sentence) => !titleOf(title).replace(FILLERS, '')
/** With other words they ask for something that no rule carries out: "取消看牙医". */
const COMMANDS = /改|[农阴公阳]历|换[成到]|取消|推迟|提前|提醒|关[掉了闭]|删|不[要用].*闹钟/

const NO_REMINDER = /^(?:不[要用]发?|不需要|取消|关掉|别)(?:短信|电话|闹钟)?提醒(?:我|了|吧|\P{L})*$/u
/** "是农历", "不是3点" */
const NO_DAY = /^(?:是|[改换]成)?[农阴公阳]历\P{L}*$|不是/u

const MOVING = /[改换挪推]/
/** Then a text may hold a correction beside its notes: "改到4点，带病历". */
const CORRECTED = /[改换挪推]|提前|提醒|不[对是]/

/** Speech has no commas: "改到明天10点提醒我". */
const CLAUSE_ENDS = /(?<=[，,。；;！!？?\n])|(?<=[改换推]到[^，,。；;！!？?\n]+)(?=提前|提醒)/
/** Behind a clause about the reminder it is the reminder's: "提前一天提醒我，晚上8点". */
const JUST_A_TIME = /^[^改换挪推到号]{1,5}点[半钟整吧\d一二三四五十分，]*$/

const TOO_LATE = '提醒不能晚于开始时间，什么时候提醒呢？'

/** In minutes. */
const HOUR = 60
const NOON = 12 * HOUR
const EVENING = 17 * HOUR

/** Since midnight. What starts at 0:00 has no time of day. */
const minutesOf = (time: Dayjs) => time.diff(time.startOf('day'), 'minute')
const isLate = (reminder: KeyDayReminder, start: Dayjs) =>
  dueAt(start, reminder).isAfter(minutesOf(start) > 0 ? start : start.endOf('day'))

/** "4点" is 04:00 or 16:00: the one near the start, or else by day; of a dinner it is in the evening. */
function clockIn(sentence: Sentence, start: Dayjs): number | undefined {
  const hasPart = new RegExp(PART_OF_DAY).test(sentence.unread)
  const minutes = timeIn(sentence)
  if (minutes === undefined || hasPart || minutes < HOUR || minutes >= NOON) return minutes
  const old = minutesOf(start)
  const near = [minutes, minutes + NOON].find((time) => old && Math.abs(time - old) <= 2 * HOUR)
  return near ?? (minutes < 6 * HOUR || old >= EVENING ? minutes + NOON : minutes)
}

/** "20号" or "周五", without month or week, is the one near the key day; for its reminder the last one before. */
function dayFor(sentence: Sentence, start: Dayjs, now: number, isBefore: boolean): FoundDay | undefined {
  const isDate = /(?<!月\d?)\d[号日]/.test(sentence.unread)
  const isWeekday = /(?<![上下这个])周[一二三四五六日天]/.test(sentence.unread)
  const isNear = (isDate || isWeekday) && !/[今明后]天/.test(sentence.unread)
  const day = start.startOf('day')
  const near = isDate ? day.subtract(10, 'day') : mondayOf(day)
  const from = isBefore ? day.subtract(1, isDate ? 'month' : 'week').add(1, 'day') : near
  const today = todayAt(now)
  const found = dayIn(sentence, isNear && from.isAfter(today) ? from : today)
  if (found?.isVague) sentence.isUnclear = true
  return found
}

/** Of "每周改成每月" the last one counts. Of "每周一" the day is left to be read. */
function repetitionIn(sentence: Sentence): Recurrent | undefined {
  const last = sentence.unread.replace(/.*(?=每)/, '')
  sentence.take(/每(?:个?[天月]|年|周(?![一二三四五六日天]))/g)
  return wordIn(RECURRENT_WORDS, last)
}

/** How long it comes before the start, if it is so close that it belongs to that. */
function distanceOf(reminder: KeyDayReminder, start: Dayjs): number | undefined {
  const distance = start.diff(dueAt(start, reminder), 'minute')
  return minutesOf(start) > 0 && distance >= 0 && distance <= 2 * HOUR ? distance : undefined
}

/** A close one keeps its distance, and none comes behind the start that was before it. */
function moveReminder(reminder: KeyDayReminder, start: Dayjs, moved: Dayjs): Partial<StoredKeyDay> {
  const distance = distanceOf(reminder, start)
  if (distance !== undefined) return { reminder: { ...reminder, ...minutesBefore(moved, distance) } }
  if (!isLate(reminder, moved) || isLate(reminder, start)) return { reminder }
  return { reminder: { ...reminder, ...minutesBefore(moved, 0) }, ask: TOO_LATE }
}

/** "改到周五", "每周一晚上8点" */
function changeStart(keyDay: StoredKeyDay, sentence: Sentence, now: number): Partial<StoredKeyDay> {
  if (NO_DAY.test(sentence.unread)) return {}
  const { start_time, end_time, reminder } = keyDay
  const start = readTime(start_time)
  const recurrent = repetitionIn(sentence)
  const minutes = clockIn(sentence, start) ?? minutesOf(start)

  // "9月27日" keeps the year of a birth.
  const isAnniversary = keyDay.recurrent === RECURRENT.YEARLY && /\d月/.test(sentence.unread)
  const isLunar = keyDay.day_type === DAY_TYPE.LUNAR && !/[阳公]历/.test(sentence.unread)
  const found = isAnniversary
    ? dayIn(sentence, start.startOf('day'), { isThere: true, isLunar })
    : dayFor(sentence, start, now, /提前到/.test(sentence.unread))
  const moved = (found?.day ?? start.startOf('day')).add(minutes, 'minute')
  return {
    start_time: writeTime(moved),
    ...(end_time && { end_time: writeTime(readTime(end_time).add(moved.diff(start))) }),
    ...(!moved.isSame(start) && { ask: undefined }),
    ...(reminder && moveReminder(reminder, start, moved)),
    ...(found && { day_type: found.isLunar ? DAY_TYPE.LUNAR : DAY_TYPE.SOLAR }),
    ...(recurrent && { recurrent }),
  }
}

/** "不要闹钟了", "取消提醒". The time stays: "发短信就行" may follow. */
function removeReminder({ reminder }: StoredKeyDay, sentence: Sentence): Partial<StoredKeyDay> {
  const unwanted = waysIn(sentence.unread)
  sentence.take(/.+/g)
  const old = unwanted.length ? (reminder?.reminder_types ?? []) : []
  const reminder_types = old.filter((way) => !unwanted.includes(way))
  return { reminder: reminder && { ...reminder, reminder_types }, ask: undefined }
}

/** "加一个短信提醒" adds one, "改成短信提醒" replaces all. */
function waysFor(told: ReminderType[], isInstead: boolean, old: ReminderType[] = []) {
  if (!told.length) return old.length ? old : [REMINDER_TYPE.OFFLINE_PUSH]
  return isInstead ? told : [...new Set([...old, ...told])]
}

/** "加一个短信提醒", "提前3天提醒", "2月1日晚上8点提醒我". What isn't said stays. */
function changeReminder(keyDay: StoredKeyDay, sentence: Sentence, now: number): Partial<StoredKeyDay> {
  // "明天不用提醒我", "每周一提醒我"
  if (/[不别消每].*提醒/.test(sentence.unread)) return {}
  const isInstead = /[改换]成|只/.test(sentence.unread)
  const told = remindingIn(sentence)
  // "提前一点到"
  if (!told) return {}
  const found = dayFor(sentence, readTime(keyDay.start_time), now, true)
  const next = occurrenceOf(keyDay, found?.day.unix() ?? now, TIME_DIRECTION.UPCOMING)
  const start = readTime(next?.at ?? keyDay.start_time)
  const minutes = clockIn(sentence, start)
  told.isInTheMorning = !isAllUnderstood(sentence)

  const old = keyDay.reminder ?? reminderFor(start, minutesOf(start) > 0, told, clockAt(now))
  const reminder = {
    advance_day: told.days ?? (found ? start.startOf('day').diff(found.day, 'day') : old.advance_day),
    time: minutes === undefined ? old.time : start.startOf('day').add(minutes, 'minute').format('HH:mm'),
    ...(told.minutes !== undefined && minutesBefore(start, told.minutes)),
    reminder_types: waysFor(told.ways, isInstead, keyDay.reminder?.reminder_types),
  }
  // One that was set by hand may be late; another way to be reminded doesn't change that.
  const hasNewTime = found !== undefined || minutes !== undefined || told.days !== undefined
  if (hasNewTime && isLate(reminder, start)) return { ask: TOO_LATE }
  return { reminder, ask: undefined }
}

/** A time beside "提醒" is the reminder's. */
function changeFor({ unread }: Sentence) {
  if (NO_REMINDER.test(unread)) return removeReminder
  return /提醒|提前\d/.test(unread) ? changeReminder : changeStart
}

const CLOCK = String.raw`(早上|上午|中午|下午|晚上)?(\d+点)(?:半|\d+分?)?`

/** "加个短信提醒", "提前3天晚上8点提醒我", "提醒我带红包" */
const PLAIN_REQUEST = new RegExp(
  String.raw`^(?:请|麻烦|帮我|记得|再|加上?|设置?|定|一?个)*(?:提前\d+个?(?:天|小时|分钟))?(?:${CLOCK})?` +
    String.raw`[用发打]?(?:(?:短信|电话|闹钟)[和跟加及、]?)*提醒(?:(?:我|一下)+[^\d天周月不]*|[吧了，。！!\s]*)$`,
)

/** A first reminder, or more ways to be reminded at the same time. */
function isReminderAdded({ reminder: old }: StoredKeyDay, { reminder }: StoredKeyDay) {
  const isSameTime = old?.advance_day === reminder?.advance_day && old?.time === reminder?.time
  return !old || (isSameTime && old.reminder_types?.every((way) => reminder?.reminder_types?.includes(way)))
}

/** "改到2月3日", "改到明天下午4点", "推迟到4点半吧" */
const PLAIN_MOVE = new RegExp(
  String.raw`^(?:请|帮我|把|时间)*(?:改|换|挪|推迟|提前)[到成为]((?:\d{4}年)?\d+月\d+[号日]|[今明后]天)?(?:${CLOCK})?[吧了。！!\s]*$`,
)

function isPlainMove(said: string, old: StoredKeyDay, changed: StoredKeyDay) {
  const order = PLAIN_MOVE.exec(plain(said.replace(old.title, '')))
  const [before, start] = [readTime(old.start_time), readTime(changed.start_time)]
  // Of one that is repeated only this time may be meant, and of a journey only the departure.
  const isLong = old.end_time && readTime(old.end_time).diff(before, 'hour') >= 24
  if (!order || old.recurrent || isLong || changed.day_type !== old.day_type) return false
  if (old.reminder && changed.reminder) {
    // "10点提醒我", then "改成9点半"
    if (old.is_reminder_said) return false
    // It was for the morning, and now it comes close to the start.
    if (distanceOf(old.reminder, before) !== distanceOf(changed.reminder, start)) return false
  }
  if ((start.isBefore(before) ? /推迟/ : /提前/).test(said)) return false
  // "5月3日" may be in another year.
  if (start.year() !== before.year() || Math.abs(start.diff(before, 'month')) >= 6) return false
  const [, day, partOfDay, hour] = order
  // "4点" may be in the afternoon or at night, and a time far from the old one may be the reminder's.
  const distance = day ? minutesOf(start) - minutesOf(before) : start.diff(before, 'minute')
  const nearby = (partOfDay ? 8 : day ? 0 : 2) * HOUR
  // At 0:00 it would have no time any more.
  const hadAndHasTime = minutesOf(before) > 0 && minutesOf(start) > 0
  return !hour || (hadAndHasTime && Math.abs(distance) <= nearby)
}

/** Whether nothing that was there is taken away, and moved at most by a plain order. */
function isSure(said: string, old: StoredKeyDay, changed: StoredKeyDay, now: number) {
  const { content, reminder, recurrent, start_time } = changed
  // "改到明天，今天没空" has moved nothing: the reason names the old day.
  const isMoveLost = content !== old.content && /[改换挪推][到成为迟]/.test(said)
  if (isDeepStrictEqual({ ...old, content }, changed)) return !isMoveLost
  const start = readTime(start_time)
  const next = reminder ? dueAt(start, reminder) : start
  if (!recurrent && !next.isAfter(clockAt(now))) return false
  const isStartKept = isDeepStrictEqual({ ...old, content, reminder }, changed)
  return isStartKept ? isReminderAdded(old, changed) : isPlainMove(said, old, changed)
}

const UNNAMED = TYPE_NAMES.get(KEY_DAY_TYPE.SCHEDULE)
function nameIn(clause: string, keyDay: StoredKeyDay, now: number) {
  const { type, title, recurrent } = readFirstSentences({ ...keyDay, texts: [clause] }, now)
  return { type, title, recurrent }
}

export function readLaterSentences(keyDay: StoredKeyDay, settled: StoredKeyDay): Partial<StoredKeyDay> {
  const hadReminder = settled.reminder && settled.reminder.advance_day !== -1
  const before: StoredKeyDay = {
    ...settled,
    reminder: hadReminder ? settled.reminder : undefined,
    ask: undefined,
  }
  let changed = before
  let isUnclear = false
  let { is_reminder_said } = settled
  const times = saidAt(keyDay)
  for (let index = settled.texts.length; index < times.length; index++) {
    const text = keyDay.texts[index]!
    const { title, ask } = changed
    let notes = ''
    let isAboutReminder = false
    for (const clause of text.split(CLAUSE_ENDS)) {
      // "谢谢" is none: the question stays.
      const isAnswer = ask !== undefined && !MOVING.test(clause) && !isAllUnderstood(new Sentence(clause))
      const isOfReminder = isAnswer || (isAboutReminder && JUST_A_TIME.test(clause))
      // "看牙医改到4点" is "改到4点". An answer, such as "前一天", is read as one about the reminder.
      const order = clause.replace(title, '') + (isOfReminder && !clause.includes('提醒') ? '提醒' : '')
      const sentence = new Sentence(plainCorrection(order))
      const change = changeFor(sentence)
      isAboutReminder = change === changeReminder
      // A key day has only one reminder.
      const isFirst = ask === undefined && isDeepStrictEqual(changed.reminder, before.reminder)
      isUnclear ||= isAboutReminder && !(isFirst && PLAIN_REQUEST.test(sentence.title))
      is_reminder_said ||= change !== changeStart
      changed = { ...changed, ...change(changed, sentence, times[index]!) }
      isUnclear ||= isAboutReminder ? isDoubtful(sentence) : sentence.isUnclear
      if (isAllUnderstood(sentence)) continue
      // "短信提醒就可以了" hardly means one more way, and "加个闹钟，算了" none.
      isUnclear ||= isAboutReminder ? before.reminder !== undefined : !isFirst
      isUnclear ||= COMMANDS.test(sentence.title)
      if (changed.title === UNNAMED) changed = { ...changed, ...nameIn(clause, changed, times[index]!) }
      else notes += clause
    }
    // "开了药，每天一次" is all one note.
    if (notes && changed.title === title && !CORRECTED.test(text)) notes = text
    const content = [changed.content, notes.replace(/[\s，,；;]+$/, '')].filter(Boolean).join('\n')
    changed = { ...changed, content }
  }
  const said = keyDay.texts.slice(settled.texts.length).join('，')
  const isSettled = !isUnclear && !changed.ask && isSure(said, before, changed, times.at(-1)!)
  const { type, content, title, recurrent, day_type, start_time, end_time, reminder, ask } = changed
  return {
    ...{ type, title, content, recurrent, day_type, start_time, end_time, ask, is_reminder_said },
    reminder: reminder?.reminder_types?.length ? reminder : undefined,
    ai_status: isSettled ? KEY_DAY_AI_STATUS.UNKNOWN : KEY_DAY_AI_STATUS.ANALYZED,
  }
}
