/** What is said of a new key day: "明天10点开会，提前1小时短信提醒". */
import {
  DAY_TYPE,
  KEY_DAY_AI_STATUS,
  KEY_DAY_TYPE,
  type KeyDayType,
  RECURRENT,
  type Recurrent,
} from '../../../../contract/key-days'
import type { StoredKeyDay } from '../../../records/records'
import { clockAt, readTime, todayAt, writeTime } from '../occurrences'
import { reminderFor, remindingIn } from './reminding'
import { dayIn, isDoubtful, saidAt, Sentence, timeIn, titleOf } from './sentence'

export const TYPE_NAMES = new Map<KeyDayType, string>([
  [KEY_DAY_TYPE.BIRTHDAY, '生日'],
  [KEY_DAY_TYPE.ANNIVERSARY, '纪念日'],
  [KEY_DAY_TYPE.SCHEDULE, '日程'],
  [KEY_DAY_TYPE.MOOD, '心情'],
])

const TYPE_WORDS: [RegExp, KeyDayType][] = [
  [/生日/, KEY_DAY_TYPE.BIRTHDAY],
  [/纪念日|周年/, KEY_DAY_TYPE.ANNIVERSARY],
  [/心情|开心|难过/, KEY_DAY_TYPE.MOOD],
]

export const RECURRENT_WORDS: [RegExp, Recurrent][] = [
  [/每天/, RECURRENT.DAILY],
  [/每周/, RECURRENT.WEEKLY],
  [/每个?月/, RECURRENT.MONTHLY],
  [/每年/, RECURRENT.YEARLY],
]

const LONGEST_TITLE = 30
const QUESTION = '是哪一天呢？'

export const wordIn = <T>(words: [RegExp, T][], text: string) => words.find(([word]) => word.test(text))?.[1]

/**
 * What the texts of a key day's session say, taken together. What they leave open stays as it was; a day that nobody
 * has named yet is asked for.
 */
export function readFirstSentences(keyDay: StoredKeyDay, now: number) {
  const text = keyDay.texts.join('，')
  const sentences = keyDay.texts.map((text) => new Sentence(text))
  /** A later text corrects an earlier one. */
  const read = <T>(find: (sentence: Sentence) => T | undefined) =>
    sentences.map(find).findLast((found) => found !== undefined)
  const known = keyDay.start_time ? readTime(keyDay.start_time) : undefined
  const reminding = read(remindingIn)
  const time = read(timeIn)
  const saidTimes = saidAt(keyDay)
  const days = sentences.map((sentence, index) => dayIn(sentence, todayAt(saidTimes[index]!)))
  const named = days.findLastIndex(Boolean)
  const found = days[named]
  // What came before the day that counts is settled by it.
  const isAsked = found?.isVague || sentences.slice(named).some(isDoubtful)
  const day = found?.day ?? known?.startOf('day')

  const type = wordIn(TYPE_WORDS, text) ?? (keyDay.type || KEY_DAY_TYPE.SCHEDULE)
  const isYearly = type === KEY_DAY_TYPE.BIRTHDAY || type === KEY_DAY_TYPE.ANNIVERSARY
  const title = titleOf(sentences.map(({ title }) => title).join('，'))
  // What doesn't fit the title stands in the notes, unless these hold something else. A new date adds nothing to them.
  const notes = keyDay.texts.filter((_, index) => titleOf(sentences[index]!.title)).join('，')
  const isLost = title.length > LONGEST_TITLE && notes.startsWith(keyDay.content)
  const recognised = {
    type,
    title: title.slice(0, LONGEST_TITLE) || keyDay.title || TYPE_NAMES.get(type)!,
    content: isLost ? notes : keyDay.content,
    recurrent: wordIn(RECURRENT_WORDS, text) ?? (isYearly ? RECURRENT.YEARLY : keyDay.recurrent),
  }
  if (!day) return { ...recognised, ai_status: KEY_DAY_AI_STATUS.PENDING, ask: QUESTION }

  // Of several times nobody knows which is the reminder's.
  const isInTheMorning = reminding?.isInTheMorning || sentences.some((sentence) => sentence.isUnclear)
  const minutes = time ?? (known ? known.hour() * 60 + known.minute() : 0)
  const start = day.add(minutes, 'minute')
  return {
    ...recognised,
    day_type: found ? (found.isLunar ? DAY_TYPE.LUNAR : DAY_TYPE.SOLAR) : keyDay.day_type,
    start_time: writeTime(start),
    end_time: known && keyDay.end_time && writeTime(readTime(keyDay.end_time).add(start.diff(known))),
    reminder: reminding
      ? reminderFor(start, time !== undefined || minutes > 0, { ...reminding, isInTheMorning }, clockAt(now))
      : keyDay.reminder,
    ai_status: isAsked ? KEY_DAY_AI_STATUS.ANALYZED : KEY_DAY_AI_STATUS.UNKNOWN,
  }
}
