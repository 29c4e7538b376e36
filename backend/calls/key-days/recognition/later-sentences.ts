/**
 * What is said of a key day that its owner has settled: "改到4点", "提前3天提醒", "带病历".
 *
 * Each clause changes only what it speaks of. What isn't understood goes to the notes, never into the name.
 *
 * The owner is asked when a clause may have meant something else, and when it both moves the key day and says more: the
 * time of "4点前要离开" may be part of the note. A plain correction and a mere note are carried out at once.
 */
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
import { plainCorrection } from './plain-words'
import { minutesBefore, reminderFor, remindingIn, wayOf } from './reminding'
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
  /[那就请只把是在了吧行嗯设定]|麻烦|帮我|还是?|加上?|改回|提前到|一?个|时间|日期|不对|[说记搞]错|应该|好的?|谢谢你?|[^\p{L}\p{N}]/gu
const isAllUnderstood = ({ title }: Sentence) => !titleOf(title).replace(FILLERS, '')
/** With other words they ask for something that no rule carries out: "取消看牙医". */
const COMMANDS = /改|换[成到]|取消|推迟|提前|关[掉了闭]|删|不[要用].*闹钟/

const NO_REMINDER = /^(?:不[要用]发?|不需要|取消|关掉|别)(短信|电话|闹钟)?提醒(?:我|了|吧|\P{L})*$/u
/** "是农历", "不是3点" */
const NO_DAY = /^(?:是|[改换]成)?[农阴公阳]历\P{L}*$|不是/u

/** Then a text may hold a correction beside its notes: "改到4点，带病历". */
const CORRECTED = /[改换挪推]|提前|提醒|不[对是]/

/** Speech has no commas: "改到明天10点提醒我", "下午3点提前半小时提醒我". */
const CLAUSE_ENDS =
  /(?<=[，,。；;！!？?\n])|(?<=[改换推]到.+)(?=提前|提醒)|(?<=[点半分钟])(?=提前.{1,4}(?:小时|分钟))/

/** In minutes. */
const HOUR = 60
const NOON = 12 * HOUR

/** Since midnight. What starts at 0:00 has no time of day. */
const minutesOf = (time: Dayjs) => time.diff(time.startOf('day'), 'minute')
const isLate = (reminder: KeyDayReminder, start: Dayjs) =>
  minutesOf(start) > 0 && dueAt(start, reminder).isAfter(start)

/** "4点" is 04:00 or 16:00: the one near the start, or else by day. */
function clockIn(sentence: Sentence, start: Dayjs): { minutes?: number; isGuess?: boolean } {
  const hasPart = new RegExp(PART_OF_DAY).test(sentence.unread)
  const minutes = timeIn(sentence)
  if (minutes === undefined || hasPart || minutes < HOUR || minutes >= NOON) return { minutes }
  const old = minutesOf(start)
  const near = [minutes, minutes + NOON].find((time) => old && Math.abs(time - old) <= 2 * HOUR)
  if (near !== undefined) return { minutes: near }
  if (minutes < 6 * HOUR) return { minutes: minutes + NOON }
  // "7点" may as well be in the evening.
  return { minutes, isGuess: minutes < 9 * HOUR }
}

/** "20号" is in the month of a key day that is still to come, and "周五" probably in its week. */
function dayFor(sentence: Sentence, start: Dayjs, now: number): FoundDay | undefined {
  const today = todayAt(now)
  if (/[今明后]天/.test(sentence.unread)) return dayIn(sentence, today)
  const isDate = /(?<!月\d?)\d[号日]/.test(sentence.unread)
  const isWeekday = /(?<![上下这个])周[一二三四五六日天]/.test(sentence.unread)
  const from = isDate ? start.startOf('month') : isWeekday ? mondayOf(start.startOf('day')) : today
  if (!from.isAfter(today)) return dayIn(sentence, today)
  const found = dayIn(sentence, from)
  return found && { ...found, isVague: found.isVague || isWeekday }
}

/** Of "每周改成每月" the last one counts. Of "每周一" the day is left to be read. */
function repetitionIn(sentence: Sentence): Recurrent | undefined {
  const last = sentence.unread.replace(/.*(?=每)/, '')
  sentence.take(/每(?:个?[天月]|年|周(?![一二三四五六日天]))/g)
  return wordIn(RECURRENT_WORDS, last)
}

/** One shortly before the start keeps its distance, and none comes behind it. */
function moveReminder(reminder: KeyDayReminder, start: Dayjs, moved: Dayjs): KeyDayReminder {
  const distance = start.diff(dueAt(start, reminder), 'minute')
  const isClose = minutesOf(start) > 0 && distance >= 0 && distance <= 3 * HOUR
  if (isClose) return { ...reminder, ...minutesBefore(moved, distance) }
  return isLate(reminder, moved) ? { ...reminder, ...minutesBefore(moved, 0) } : reminder
}

function moveTo(moved: Dayjs, { start_time, end_time, reminder }: StoredKeyDay): Partial<StoredKeyDay> {
  const start = readTime(start_time)
  return {
    start_time: writeTime(moved),
    end_time: end_time && writeTime(readTime(end_time).add(moved.diff(start))),
    reminder: reminder && moveReminder(reminder, start, moved),
  }
}

/** "改到周五", "每周一晚上8点" */
function changeStart(keyDay: StoredKeyDay, sentence: Sentence, now: number): Partial<StoredKeyDay> {
  if (NO_DAY.test(sentence.unread)) return {}
  const start = readTime(keyDay.start_time)
  const recurrent = repetitionIn(sentence)
  const { minutes = minutesOf(start), isGuess } = clockIn(sentence, start)

  // "9月27日" keeps the year of a birth.
  const isAnniversary = keyDay.recurrent === RECURRENT.YEARLY && /\d月/.test(sentence.unread)
  const isLunar = keyDay.day_type === DAY_TYPE.LUNAR && !/[阳公]历/.test(sentence.unread)
  const found = isAnniversary
    ? dayIn(sentence, start.startOf('day'), { isThere: true, isLunar })
    : dayFor(sentence, start, now)
  // Another day for one that is repeated may be meant for this time only.
  if (isGuess || found?.isVague || (found && keyDay.recurrent && !recurrent)) sentence.isUnclear = true

  return {
    ...moveTo((found?.day ?? start.startOf('day')).add(minutes, 'minute'), keyDay),
    ...(found && { day_type: found.isLunar ? DAY_TYPE.LUNAR : DAY_TYPE.SOLAR }),
    ...(recurrent && { recurrent }),
  }
}

/** "不要闹钟了", "取消提醒". The time stays: "发短信就行" may follow. */
function removeReminder({ reminder }: StoredKeyDay, sentence: Sentence): Partial<StoredKeyDay> {
  const unwanted = wayOf(NO_REMINDER.exec(sentence.unread)?.[1])
  sentence.take(/.+/g)
  const reminder_types = unwanted ? reminder?.reminder_types?.filter((way) => way !== unwanted) : []
  return { reminder: { ...reminder, reminder_types } }
}

/** "加一个短信提醒" adds one, "改成短信提醒" replaces all. */
function waysFor(way: ReminderType | undefined, isInstead: boolean, old: ReminderType[] = []) {
  if (!way) return old.length ? old : [REMINDER_TYPE.OFFLINE_PUSH]
  return isInstead ? [way] : [...new Set([...old, way])]
}

/** "加一个短信提醒", "提前3天提醒", "2月1日晚上8点提醒我". What isn't said stays. */
function changeReminder(keyDay: StoredKeyDay, sentence: Sentence, now: number): Partial<StoredKeyDay> {
  const recurrent = repetitionIn(sentence)
  // "明天不用提醒我", "每周一提醒我"
  if (/[不别消每].*提醒/.test(sentence.unread)) {
    sentence.isUnclear = true
    return {}
  }
  const isInstead = /[改换]成|只/.test(sentence.unread)
  const told = remindingIn(sentence)
  // "提前一点到"
  if (!told) return {}
  const first = readTime(keyDay.start_time)
  const found = dayFor(sentence, first, now)
  const next = occurrenceOf(keyDay, found?.day.unix() ?? now, TIME_DIRECTION.UPCOMING)
  // "明天提醒我查一下" moves a key day of today, which is over then.
  const isOver = found && !next
  const start = isOver ? found.day.add(minutesOf(first), 'minute') : readTime(next?.at ?? keyDay.start_time)
  const { minutes } = clockIn(sentence, start)
  told.isInTheMorning = !isAllUnderstood(sentence)

  const old = keyDay.reminder ?? reminderFor(start, minutesOf(start) > 0, told, clockAt(now))
  const days = told.days ?? (found && start.startOf('day').diff(found.day, 'day'))
  const reminder = {
    advance_day: days ?? old.advance_day,
    time: minutes === undefined ? old.time : start.startOf('day').add(minutes, 'minute').format('HH:mm'),
    ...(told.minutes !== undefined && minutesBefore(start, told.minutes)),
    reminder_types: waysFor(told.way, isInstead, keyDay.reminder?.reminder_types),
  }
  const isOtherDay = found?.isVague || (found && keyDay.recurrent)
  if (isOtherDay || isOver || recurrent || isLate(reminder, start)) sentence.isUnclear = true
  return { ...(isOver && moveTo(start, keyDay)), ...(recurrent && { recurrent }), reminder }
}

/** A time beside "提醒" is the reminder's. */
function changeFor({ unread }: Sentence) {
  if (NO_REMINDER.test(unread)) return removeReminder
  return /提醒|提前\d/.test(unread) ? changeReminder : changeStart
}

/** A first reminder takes nothing away. */
const isMoved = (old: StoredKeyDay, { start_time, recurrent, reminder }: StoredKeyDay) =>
  start_time !== old.start_time ||
  recurrent !== old.recurrent ||
  (old.reminder !== undefined &&
    (reminder?.advance_day !== old.reminder.advance_day || reminder?.time !== old.reminder.time))

const UNNAMED = TYPE_NAMES.get(KEY_DAY_TYPE.SCHEDULE)
function nameIn(clause: string, keyDay: StoredKeyDay, now: number) {
  const { type, title, recurrent } = readFirstSentences({ ...keyDay, texts: [clause] }, now)
  return { type, title, recurrent }
}

export function readLaterSentences(keyDay: StoredKeyDay, settled: StoredKeyDay): Partial<StoredKeyDay> {
  const hadReminder = settled.reminder && settled.reminder.advance_day !== -1
  let changed = { ...settled, reminder: hadReminder ? settled.reminder : undefined }
  let isAsked = false
  const times = saidAt(keyDay)
  for (let index = settled.texts.length; index < times.length; index++) {
    const text = keyDay.texts[index]!
    const former = changed
    let notes = ''
    for (const clause of text.split(CLAUSE_ENDS)) {
      // "看牙医改到4点" is "改到4点".
      const sentence = new Sentence(plainCorrection(clause.replace(changed.title, '')))
      const old = changed
      changed = { ...old, ...changeFor(sentence)(old, sentence, times[index]!) }
      isAsked ||= isDoubtful(sentence)
      if (isAllUnderstood(sentence)) continue
      isAsked ||= COMMANDS.test(sentence.title) || isMoved(old, changed)
      if (changed.title === UNNAMED) changed = { ...changed, ...nameIn(clause, changed, times[index]!) }
      else notes += clause
    }
    // "开了药，每天一次" is all one note.
    if (notes && changed.title === former.title && !CORRECTED.test(text)) {
      notes = text
      isAsked ||= isMoved(former, changed)
    }
    const content = [changed.content, notes.replace(/[\s，,；;]+$/, '')].filter(Boolean).join('\n')
    changed = { ...changed, content }
  }
  const { type, title, content, recurrent, day_type, start_time, end_time, reminder } = changed
  return {
    ...{ type, title, content, recurrent, day_type, start_time, end_time },
    reminder: reminder?.reminder_types?.length ? reminder : undefined,
    ai_status: isAsked ? KEY_DAY_AI_STATUS.ANALYZED : KEY_DAY_AI_STATUS.UNKNOWN,
  }
}
