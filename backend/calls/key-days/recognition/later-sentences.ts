/** What is said of a key day that its owner has settled: "改到4点", "提前3天提醒", "带病历". */
import type { Dayjs } from 'dayjs'
import {
  DAY_TYPE,
  KEY_DAY_AI_STATUS,
  KEY_DAY_TYPE,
  type KeyDayReminder,
  RECURRENT,
  REMINDER_TYPE,
  TIME_DIRECTION,
} from '../../../../contract/key-days'
import type { StoredKeyDay } from '../../../records/records'
import { clockAt, dayOf, occurrenceOf, readTime, todayAt, writeTime } from '../occurrences'
import { readFirstSentences, RECURRENT_WORDS, reminderFor, TYPE_NAMES, wordIn } from './first-sentences'
import { minutesBefore, type Reminding, remindingIn, wayOf } from './reminding'
import { dayIn, isUnclear, PART_OF_DAY, saidAt, Sentence, timeIn } from './sentence'

/** They say nothing by themselves: "那时间就改到4点吧" is "4点". */
const FILLERS =
  /那|就|请|帮我|还是|再|也|加上?|[改换挪推][到成为迟回]到?|提前到|只?用|一?[个次]|时间|日期|不对|是|在|每个?[周月年]|了|吧|行|[\s\p{P}\0]/gu
const isAllUnderstood = ({ title }: Sentence) => !title.replace(FILLERS, '')
/** What else they ask for, no rule carries out: "取消看牙医". */
const COMMANDS = /改|取消|推迟|提前|关[掉了闭]/

/** Adds what people leave out: "加闹钟" is "加闹钟提醒", but "打个电话" is no reminder. */
const inFull = (clause: string) =>
  clause
    .replace(/(?:闹钟|(?<=[加成用要]个?|取消)(?:短信|电话))(?=[了吧\s\p{P}]*$)/u, '$&提醒')
    .replace(/(?<!提)前一天(?=.*提醒)/, '提前一天')
    .replace('提前一周', '提前7天')

const NO_REMINDER = /^(?:不[要用]|不需要|别|取消|关掉)(短信|电话|闹钟)?提醒(?:我|了|吧|\p{P})*$/u

/** In minutes. A reminder so shortly before the start moves with it. */
const CLOSE = 3 * 60
/** In minutes. "改到8点" is clear for 7 o'clock, but not for three in the afternoon. */
const FAR = 5 * 60

const minutesOf = (time: Dayjs) => time.diff(time.startOf('day'), 'minute')
const momentOf = (start: Dayjs, { advance_day = 0, time = '' }: KeyDayReminder) =>
  readTime(`${dayOf(start.subtract(advance_day, 'day'))} ${time}`)

/** Minutes since midnight: "4点" is 04:00 or 16:00. */
function timesIn(sentence: Sentence): number[] {
  const hasPart = new RegExp(PART_OF_DAY).test(sentence.unread)
  const minutes = timeIn(sentence)
  if (minutes === undefined) return []
  return hasPart || minutes < 60 || minutes >= 12 * 60 ? [minutes] : [minutes, minutes + 12 * 60]
}

/** One shortly before the start keeps its distance, and none comes behind it. */
function moveReminder(reminder: KeyDayReminder, start: Dayjs, moved: Dayjs): KeyDayReminder {
  const distance = start.diff(momentOf(start, reminder), 'minute')
  const isClose = minutesOf(start) > 0 && distance >= 0 && distance <= CLOSE
  const isLate = minutesOf(moved) > 0 && momentOf(moved, reminder).isAfter(moved)
  return isClose || isLate ? { ...reminder, ...minutesBefore(moved, isClose ? distance : 0) } : reminder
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
  const start = readTime(keyDay.start_time)
  const recurrent = wordIn(RECURRENT_WORDS, sentence.unread)
  sentence.take(/每天/g)

  const old = minutesOf(start)
  const distance = (time: number) => Math.abs(time - old)
  const times = timesIn(sentence).toSorted((one, other) => distance(one) - distance(other))
  const [time = old] = times
  if (old && times.length > 1 && distance(time) >= FAR) sentence.isUnclear = true

  // "9月27日" keeps the year of a birth.
  const isAnniversary = keyDay.recurrent === RECURRENT.YEARLY && /\d月/.test(sentence.unread)
  const isLunar = keyDay.day_type === DAY_TYPE.LUNAR && !/[阳公]历/.test(sentence.unread)
  const found = isAnniversary
    ? dayIn(sentence, start.startOf('day'), { isThere: true, isLunar })
    : dayIn(sentence, todayAt(now))
  // For once, or for ever?
  if (found?.isVague || (found && keyDay.recurrent && !recurrent)) sentence.isUnclear = true

  return {
    ...moveTo((found?.day ?? start.startOf('day')).add(time, 'minute'), keyDay),
    ...(found && { day_type: found.isLunar ? DAY_TYPE.LUNAR : DAY_TYPE.SOLAR }),
    ...(recurrent && { recurrent }),
  }
}

/** "提前3天", "2月1日晚上8点". What isn't said stays. */
function momentIn(
  told: Reminding,
  times: number[],
  day: Dayjs | undefined,
  start: Dayjs,
  old: KeyDayReminder,
) {
  if (told.minutes !== undefined) return minutesBefore(start, told.minutes)
  const time = times.findLast((one) => one <= minutesOf(start)) ?? times[0]
  return {
    advance_day: told.days ?? (day ? start.startOf('day').diff(day, 'day') : old.advance_day),
    time: time === undefined ? old.time : readTime(0).add(time, 'minute').format('HH:mm'),
  }
}

/** "加一个短信提醒", "提前3天提醒", "晚上8点提醒我", "不要闹钟了" */
function changeReminder(keyDay: StoredKeyDay, sentence: Sentence, now: number): Partial<StoredKeyDay> {
  const ways = keyDay.reminder?.reminder_types ?? []
  const unwanted = NO_REMINDER.exec(sentence.unread)
  if (unwanted) {
    sentence.take(/.+/g)
    const reminder_types = ways.filter((way) => unwanted[1] && way !== wayOf(unwanted[1]))
    return { reminder: { ...keyDay.reminder, reminder_types } }
  }
  // "明天不用提醒我", "别忘了提醒我"
  if (/[不别消].*提醒/.test(sentence.unread)) {
    sentence.isUnclear = true
    return {}
  }

  const isInstead = /[改换]成|只/.test(sentence.unread)
  const told = remindingIn(sentence)!
  const times = timesIn(sentence)
  const found = dayIn(sentence, todayAt(now))
  const next = occurrenceOf(keyDay, found?.day.unix() ?? now, TIME_DIRECTION.UPCOMING)
  const isOver = found && !next
  // Of one that recurs: each time?
  if (found?.isVague || isOver || (found && keyDay.recurrent)) sentence.isUnclear = true

  const usual = readTime(next?.at ?? keyDay.start_time)
  // "明天提醒我查一下" moves a key day of today.
  const start = isOver ? found.day.add(minutesOf(usual), 'minute') : usual
  const isForBefore = !isAllUnderstood(sentence)
  const old =
    keyDay.reminder ?? reminderFor(start, minutesOf(start) > 0, { ...told, isForBefore }, clockAt(now))
  const wanted = told.way ? [...(isInstead ? [] : ways), told.way] : ways
  const reminder = {
    ...momentIn(told, times, found?.day, start, old),
    reminder_types: wanted.length ? [...new Set(wanted)] : [REMINDER_TYPE.OFFLINE_PUSH],
  }
  if (minutesOf(start) > 0 && momentOf(start, reminder).isAfter(start)) sentence.isUnclear = true
  return { ...(isOver && moveTo(start, keyDay)), reminder }
}

const isNamed = ({ title }: StoredKeyDay) => title !== TYPE_NAMES.get(KEY_DAY_TYPE.SCHEDULE)
function nameIn(clause: string, keyDay: StoredKeyDay, now: number) {
  const { type, title, recurrent } = readFirstSentences({ ...keyDay, texts: [clause] }, now)
  return { type, title, recurrent }
}

/** Without notes a change is a plain correction. Else it may have been meant as a note, so the owner is asked. */
function isAmbiguous(before: StoredKeyDay, read: StoredKeyDay): boolean {
  const isMoved = read.start_time !== before.start_time || read.recurrent !== before.recurrent
  const [old, reminder] = [before.reminder, read.reminder]
  const isReminderMoved = old && (reminder?.advance_day !== old.advance_day || reminder?.time !== old.time)
  return Boolean(read.content !== before.content && (isMoved || isReminderMoved))
}

/** Each clause changes only what it speaks of. What isn't understood goes to the notes, never into the name. */
export function readLaterSentences(keyDay: StoredKeyDay, settled: StoredKeyDay): Partial<StoredKeyDay> {
  const hadReminder = settled.reminder?.advance_day !== -1
  const before = { ...settled, reminder: hadReminder ? settled.reminder : undefined }
  let read = before
  let isAsked = false
  for (const [index, now] of saidAt(keyDay).entries()) {
    if (index < before.texts.length) continue
    let notes = ''
    for (const clause of keyDay.texts[index]!.split(/(?<=[，,。；;！!？?\n])/)) {
      const sentence = new Sentence(inFull(clause))
      const change = /提醒|提前\d/.test(sentence.unread) ? changeReminder : changeStart
      read = { ...read, ...change(read, sentence, now) }
      isAsked ||= isUnclear(sentence)
      if (isAllUnderstood(sentence)) continue
      isAsked ||= COMMANDS.test(sentence.title)
      if (isNamed(read)) notes += clause
      else read = { ...read, ...nameIn(clause, read, now) }
    }
    const content = [read.content, notes.replace(/[\s，,；;]+$/, '')].filter(Boolean).join('\n')
    read = { ...read, content }
  }
  const { type, title, content, recurrent, day_type, start_time, end_time, reminder } = read
  isAsked ||= isAmbiguous(before, read)
  return {
    ...{ type, title, content, recurrent, day_type, start_time, end_time },
    reminder: reminder?.reminder_types?.length ? reminder : undefined,
    ai_status: isAsked ? KEY_DAY_AI_STATUS.ANALYZED : KEY_DAY_AI_STATUS.UNKNOWN,
  }
}
