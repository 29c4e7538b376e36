/** What is said of a key day that its owner has settled: "改到4点", "提前3天提醒", "带病历". */
import type { Dayjs } from 'dayjs'
import {
  DAY_TYPE,
  KEY_DAY_AI_STATUS,
  KEY_DAY_TYPE,
  type KeyDayReminder,
  RECURRENT,
  type Recurrent,
  REMINDER_TYPE,
  TIME_DIRECTION,
} from '../../../../contract/key-days'
import type { StoredKeyDay } from '../../../records/records'
import { clockAt, dayOf, occurrenceOf, readTime, todayAt, writeTime } from '../occurrences'
import { readFirstSentences, RECURRENT_WORDS, reminderFor, TYPE_NAMES, wordIn } from './first-sentences'
import { minutesBefore, type Reminding, remindingIn, wayOf } from './reminding'
import { dayIn, isUnclear, PART_OF_DAY, saidAt, Sentence, timeIn, titleOf } from './sentence'

/** They say nothing by themselves: "那时间就改到4点吧" is "4点". */
const FILLERS =
  /那|就|请|帮我|还是|再|也|加上?|改回|提前到|只|一?个|时间|日期|不对|是|在|了|吧|行|[\s\p{P}]/gu
const isAllUnderstood = ({ title }: Sentence) => !titleOf(title).replace(FILLERS, '')
/** With other words they ask for something that no rule carries out: "取消看牙医". */
const COMMANDS = /改|取消|推迟|提前|关[掉了闭]/

const NO_REMINDER = /^(?:不[要用]|不需要|取消|关掉|别)(短信|电话|闹钟)?提醒(?:我|了|吧|\p{P})*$/u
/** Writes as in "不要闹钟提醒" what people say shorter, or the other way round. "买个闹钟" is no reminder. */
const inFull = (clause: string) =>
  clause
    .replace(/^(短信|电话|闹钟|提醒)(?:提醒)?(不[要用]|取消|关掉)/, '$2$1')
    .replace(
      /^(?:再|请|帮我)*(?:加上?|[改换]成|只?用|不[要用]|取消|关掉)?(?:一?个)?(?:短信|电话|闹钟)(?=[了吧\s\p{P}]*$)/u,
      '$&提醒',
    )
    .replace(/当[天日](?=.*提醒)/, '提前0天')
    .replace(/(?<!提)前一天(?=.*提醒)/, '提前1天')
    .replace('提前一周', '提前7天')

/** In minutes. */
const HOUR = 60
const NOON = 12 * HOUR

const minutesOf = (time: Dayjs) => time.diff(time.startOf('day'), 'minute')
const momentOf = (start: Dayjs, { advance_day = 0, time = '' }: KeyDayReminder) =>
  readTime(`${dayOf(start.subtract(advance_day, 'day'))} ${time}`)

/** "4点" is 04:00 or 16:00: the one near the start, or else the one by day. */
function clockIn(sentence: Sentence, start: Dayjs): { minutes?: number; isGuess?: boolean } {
  const hasPart = new RegExp(PART_OF_DAY).test(sentence.unread)
  const minutes = timeIn(sentence)
  if (minutes === undefined || hasPart || minutes < HOUR || minutes >= NOON) return { minutes }
  const both = [minutes, minutes + NOON]
  const old = minutesOf(start)
  const isWithin = (hours: number) => (time: number) => old > 0 && Math.abs(time - old) <= hours * HOUR
  const near = both.find(isWithin(2))
  const byDay = both.find((time) => time >= 6 * HOUR && time < 18 * HOUR)
  // From 15:00, "8点" may also be in the evening.
  const isGuess = near === undefined && both.some((time) => time !== byDay && isWithin(5)(time))
  return { minutes: near ?? byDay, isGuess }
}

/** Of "每周改成每月" the last one counts. "每周一" also names a day, which isn't taken yet. */
function repetitionIn(sentence: Sentence): Recurrent | undefined {
  const last = sentence.unread.slice(sentence.unread.lastIndexOf('每'))
  sentence.take(/每(?:个?[天周月](?![一二三四五六日天\d])|年)(?:一次)?/g)
  return wordIn(RECURRENT_WORDS, last)
}

/** One shortly before the start keeps its distance, and none comes behind it. */
function moveReminder(reminder: KeyDayReminder, start: Dayjs, moved: Dayjs): KeyDayReminder {
  const distance = start.diff(momentOf(start, reminder), 'minute')
  const isClose = minutesOf(start) > 0 && distance >= 0 && distance <= 3 * HOUR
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
  // "不是3点"
  if (/不是/.test(sentence.unread)) return {}
  const start = readTime(keyDay.start_time)
  const recurrent = repetitionIn(sentence)
  const { minutes = minutesOf(start), isGuess } = clockIn(sentence, start)

  // "9月27日" keeps the year of a birth.
  const isAnniversary = keyDay.recurrent === RECURRENT.YEARLY && /\d月/.test(sentence.unread)
  const isLunar = keyDay.day_type === DAY_TYPE.LUNAR && !/[阳公]历/.test(sentence.unread)
  const found = isAnniversary
    ? dayIn(sentence, start.startOf('day'), { isThere: true, isLunar })
    : dayIn(sentence, todayAt(now))
  // Another day for one that is repeated may be meant for this time only.
  if (isGuess || found?.isVague || (found && keyDay.recurrent && !recurrent)) sentence.isUnclear = true

  return {
    ...moveTo((found?.day ?? start.startOf('day')).add(minutes, 'minute'), keyDay),
    ...(found && { day_type: found.isLunar ? DAY_TYPE.LUNAR : DAY_TYPE.SOLAR }),
    ...(recurrent && { recurrent }),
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
  const recurrent = repetitionIn(sentence)
  // "明天不用提醒我", "别忘了提醒我", "每周一提醒我"
  if (/[不别消每].*提醒/.test(sentence.unread)) {
    sentence.isUnclear = true
    return {}
  }

  const isInstead = /[改换]成|只/.test(sentence.unread)
  const told = remindingIn(sentence)!
  const found = dayIn(sentence, todayAt(now))
  const next = occurrenceOf(keyDay, found?.day.unix() ?? now, TIME_DIRECTION.UPCOMING)
  const usual = readTime(next?.at ?? keyDay.start_time)
  // "明天提醒我查一下" moves a key day of today, which is over then.
  const isOver = found && !next
  const start = isOver ? found.day.add(minutesOf(usual), 'minute') : usual
  const { minutes } = clockIn(sentence, start)
  const isInTheMorning = !isAllUnderstood(sentence)
  const old =
    keyDay.reminder ?? reminderFor(start, minutesOf(start) > 0, { ...told, isInTheMorning }, clockAt(now))
  const wanted = told.way ? [...(isInstead ? [] : ways), told.way] : ways
  const reminder = {
    ...momentIn(told, minutes, found?.day, start, old),
    reminder_types: wanted.length ? [...new Set(wanted)] : [REMINDER_TYPE.OFFLINE_PUSH],
  }
  const isLate = minutesOf(start) > 0 && momentOf(start, reminder).isAfter(start)
  if (isLate || isOver || recurrent || found?.isVague || (found && keyDay.recurrent))
    sentence.isUnclear = true
  return { ...(isOver && moveTo(start, keyDay)), ...(recurrent && { recurrent }), reminder }
}

/** "提前3天", "2月1日晚上8点". What isn't said stays. */
function momentIn(
  told: Reminding,
  minutes: number | undefined,
  day: Dayjs | undefined,
  start: Dayjs,
  old: KeyDayReminder,
) {
  if (told.minutes !== undefined) return minutesBefore(start, told.minutes)
  return {
    advance_day: told.days ?? (day ? start.startOf('day').diff(day, 'day') : old.advance_day),
    time: minutes === undefined ? old.time : readTime(0).add(minutes, 'minute').format('HH:mm'),
  }
}

const isNamed = ({ title }: StoredKeyDay) => title !== TYPE_NAMES.get(KEY_DAY_TYPE.SCHEDULE)
function nameIn(clause: string, keyDay: StoredKeyDay, now: number) {
  const { type, title, recurrent } = readFirstSentences({ ...keyDay, texts: [clause] }, now)
  return { type, title, recurrent }
}

/**
 * Each clause changes only what it speaks of. What isn't understood goes to the notes, never into the name.
 *
 * The owner is asked when a clause may have meant something else, and when there are both changes and notes: the day of
 * "4点前要离开" may be part of the note. A plain correction and a mere note are carried out at once.
 */
export function readLaterSentences(keyDay: StoredKeyDay, settled: StoredKeyDay): Partial<StoredKeyDay> {
  const hadReminder = settled.reminder && settled.reminder.advance_day !== -1
  let changed = { ...settled, reminder: hadReminder ? settled.reminder : undefined }
  let isAsked = false
  for (const [index, now] of saidAt(keyDay).entries()) {
    if (index < settled.texts.length) continue
    let notes = ''
    for (const clause of keyDay.texts[index]!.split(/(?<=[，,。；;！!？?\n])/)) {
      const sentence = new Sentence(inFull(clause))
      // A time beside "提醒" is the reminder's.
      const change = /提醒|提前\d/.test(sentence.unread) ? changeReminder : changeStart
      changed = { ...changed, ...change(changed, sentence, now) }
      isAsked ||= isUnclear(sentence)
      if (isAllUnderstood(sentence)) continue
      isAsked ||= COMMANDS.test(sentence.title)
      if (isNamed(changed)) notes += clause
      else changed = { ...changed, ...nameIn(clause, changed, now) }
    }
    const content = [changed.content, notes.replace(/[\s，,；;]+$/, '')].filter(Boolean).join('\n')
    changed = { ...changed, content }
  }
  const { type, title, content, recurrent, day_type, start_time, end_time, reminder } = changed
  /** What a note may have moved by mistake. A first reminder takes nothing away. */
  const timesOf = ({ start_time, recurrent, reminder }: StoredKeyDay) =>
    [start_time, recurrent, ...(hadReminder ? [reminder?.advance_day, reminder?.time] : [])].join()
  isAsked ||= content !== settled.content && timesOf(changed) !== timesOf(settled)
  return {
    ...{ type, title, content, recurrent, day_type, start_time, end_time },
    reminder: reminder?.reminder_types?.length ? reminder : undefined,
    ai_status: isAsked ? KEY_DAY_AI_STATUS.ANALYZED : KEY_DAY_AI_STATUS.UNKNOWN,
  }
}
