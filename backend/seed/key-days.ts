/*
 * Turns short drafts of key days into stored records and fills the calendar of XIAOMAN with them.
 * A draft passes through addKeyDay, which lays it over a new key day, resolves its times with
 * timeOf and puts its photos into storage; the drafts of inheritance.ts take the same way. keyDays
 * adds the categories, then the open days, the private ones, and last the texts for recognition,
 * which go round addKeyDay. All times are reckoned from the now of the context.
 */
import {
  DAY_TYPE,
  KEY_DAY_TYPE,
  type KeyDay,
  RECURRENT,
  REMINDER_TYPE,
  type ReminderType,
} from '../../contract/key-days'
import { newKeyDay } from '../calls/key-days/key-days'
import { dayOf, todayAt } from '../calls/key-days/occurrences'
import { recognise } from '../calls/key-days/recognition/recognise'
import { putPicture } from '../calls/objects'
import { blankCategory } from '../records/blanks'
import type { StoredKeyDay } from '../records/records'
import type { State } from '../records/state'
import { XIAOMAN } from './accounts'
import type { SeedContext } from './context'

const { BIRTHDAY, ANNIVERSARY, MOOD, SCHEDULE } = KEY_DAY_TYPE
const { OFFLINE_PUSH, ALARM_CLOCK, SMS } = REMINDER_TYPE

/** A key day as the seed tells it. Times are a date, or days from the first start: "+3 19:30", "-6 14:00". */
export interface DayDraft extends Partial<Omit<KeyDay, 'category'>> {
  /**
   * Without a time the day begins at 00:00, as "+17" does.
   */
  at: string
  /**
   * Has the same form as the start. If it is left out, end_time stays undefined.
   */
  until?: string
  /**
   * The id of a category, not its name; addKeyDay does not check that it exists.
   */
  category?: string
  /**
   * Names of drawings, which addKeyDay turns into the addresses in image_urls.
   */
  photos?: string[]
}

/**
 * A leading sign decides the case: "+3 19:30" becomes the day three days after today with "
 * 19:30:00" behind it, while "1996-05-12" starts with a digit and is kept, giving "1996-05-12
 * 00:00:00". "+0 20:00" is today even if that hour has already passed.
 */
function timeOf(text: string, now: number): string {
  const [day = '', time = '00:00'] = text.split(' ')
  const date = /^[+-]/.test(day) ? dayOf(todayAt(now).add(Number(day), 'day')) : day
  return `${date} ${time}:00`
}

export function addKeyDay(state: State, context: SeedContext, owner: string, draft: DayDraft): StoredKeyDay {
  // The three fields that need work are taken out here, so that photos, at and until do not end up
  // in the stored record.
  const { at, until, photos = [], ...content } = draft
  const { now } = context
  // The order of the spreads matters: a draft's type replaces SCHEDULE, and the computed id and
  // times replace whatever the draft holds. The id counts the records already in the table plus
  // one, so it stays unique only while none is removed.
  return state.keyDays.add({
    ...newKeyDay(owner, now),
    type: SCHEDULE,
    ...content,
    id: `key-day-${state.keyDays.size + 1}`,
    start_time: timeOf(at, now),
    end_time: until && timeOf(until, now),
    image_urls: photos.map((photo) => putPicture(state, context, owner, photo)),
  })
}

/**
 * Wrapped in an object of its own so that a draft can spread it: remind(1, '10:00', SMS) gives a
 * reminder with advance_day 1 and one type. A draft without it keeps what newKeyDay sets.
 */
const remind = (advance_day: number, time: string, ...reminder_types: ReminderType[]) => ({
  reminder: { advance_day, time, reminder_types },
})

const YEARLY = { recurrent: RECURRENT.YEARLY }

const FAMILY = 'category-family'
const WORK = 'category-work'
const FRIENDS = 'category-friends'
const MYSELF = 'category-myself'

/**
 * The place in this list becomes the position, from 0 for FAMILY to 3 for MYSELF.
 */
const categories = [
  { id: FAMILY, name: '家人' },
  { id: WORK, name: '工作' },
  { id: FRIENDS, name: '朋友' },
  { id: MYSELF, name: '自己' },
]

/**
 * Birthdays and anniversaries may hold the true year or, like "+17", a day near the first start.
 * Nothing converts a lunar date: the first one is stored as "1962-11-03 00:00:00", and its
 * day_type alone marks it as lunar.
 */
const days: DayDraft[] = [
  {
    at: '1962-11-03',
    title: '爸爸的生日',
    content: '他过农历。长寿面要提前寄，蛋糕别太甜。',
    type: BIRTHDAY,
    day_type: DAY_TYPE.LUNAR,
    category: FAMILY,
    is_pin: true,
    ...YEARLY,
    ...remind(7, '20:00', OFFLINE_PUSH, SMS),
  },
  { at: '1996-05-12', title: '我的生日', type: BIRTHDAY, category: MYSELF, ...YEARLY },
  {
    at: '2016-04-04',
    title: '奶奶离开的日子',
    content: '陪爸爸上山，带一把野杜鹃。',
    type: ANNIVERSARY,
    category: FAMILY,
    ...YEARLY,
    ...remind(3, '10:00', OFFLINE_PUSH),
  },

  {
    at: '-1 22:10',
    title: '专题终于交稿',
    content: '改到第九版，主编只回了一个字：发。',
    type: MOOD,
    category: WORK,
    photos: ['night-reading'],
  },
  { at: '-6 14:00', until: '-6 15:00', title: '牙医复诊', content: '下次半年后再来。', category: MYSELF },
  {
    at: '-20 07:30',
    title: '第一次跑完十公里',
    content: '一小时零九分。最后一公里是哭着跑的。',
    location: '深圳湾公园',
    type: MOOD,
    category: MYSELF,
    photos: ['running-shoes', 'city-bay'],
  },

  {
    at: '+0 20:00',
    title: '和爸爸视频',
    content: '问问他新鱼竿好不好用。',
    category: FAMILY,
    recurrent: RECURRENT.WEEKLY,
    ...remind(0, '19:50', ALARM_CLOCK),
  },
  {
    at: '+1 10:00',
    until: '+1 11:30',
    title: '选题会',
    content: '带三个选题：修伞的人、夜班公交、海边的图书馆。',
    location: '科技园文化广场3栋502',
    category: WORK,
    ...remind(0, '09:30', OFFLINE_PUSH),
  },
  { at: '+2 19:30', title: '和周岩看电影', location: '蛇口海上世界', category: FRIENDS },
  {
    at: '+3 09:00',
    title: '馒头打疫苗',
    content: '带上猫包和小本子，到了先别开门。',
    category: MYSELF,
    photos: ['cat-sofa'],
    ...remind(1, '21:00', OFFLINE_PUSH),
  },
  {
    at: '+4 09:00',
    title: '交房租',
    recurrent: RECURRENT.MONTHLY,
    category: MYSELF,
    ...remind(1, '10:00', SMS),
  },
  { at: '+5 15:00', until: '+5 17:30', title: '采访修伞的师傅', location: '南头古城', category: WORK },
  {
    at: '+8 08:30',
    until: '+11 21:00',
    title: '回杭州看爸爸',
    content: '给他带普洱，他说不要，其实要。',
    location: '杭州',
    category: FAMILY,
    is_pin: true,
    photos: ['lotus-pond', 'tea'],
    ...remind(1, '20:00', OFFLINE_PUSH),
  },
  { at: '+9 05:40', title: '陪爸爸钓鱼', content: '他说鱼不等人。', category: FAMILY },
  { at: '+13 14:00', title: '读书会：《呼兰河传》', location: '南山图书馆', category: FRIENDS },
  {
    at: '+15 08:00',
    title: '年度体检',
    content: '前一晚十点以后不吃东西。',
    category: MYSELF,
    ...remind(1, '21:30', OFFLINE_PUSH),
  },
  {
    at: '+17',
    title: '小雨的生日',
    type: BIRTHDAY,
    category: FRIENDS,
    ...YEARLY,
    ...remind(3, '12:00', OFFLINE_PUSH),
  },
  { at: '+20 19:30', title: '话剧《茶馆》', content: '票在抽屉里，两张连座。', category: FRIENDS },
  { at: '+23 16:00', title: '专题《夜班公交》上线', category: WORK },
  { at: '+26 11:00', title: '陈思远搬新家', content: '送一盆番茄苗，他会懂的。', category: FRIENDS },
  {
    at: '+31 07:00',
    title: '海滨半程马拉松',
    location: '深圳湾公园',
    category: MYSELF,
    photos: ['running-shoes'],
  },
  { at: '+38 18:30', title: '和大学室友聚餐', location: '深圳大学', category: FRIENDS },
  {
    at: '+47',
    title: '入职纪念日',
    content: '从靠门的工位，坐到了靠窗。',
    type: ANNIVERSARY,
    category: WORK,
    ...YEARLY,
  },
  {
    at: '+60 09:00',
    until: '+62 17:00',
    title: '去大鹏露营',
    location: '大鹏所城',
    category: FRIENDS,
    photos: ['camping'],
  },
  { at: '+75 10:00', title: '换护照', content: '带旧护照和身份证。', category: MYSELF },
  { at: '+90 20:00', title: '给爸爸写第五封信', category: FAMILY },
  { at: '+120 09:30', title: '潜水课第一节', content: '先学会在水下不慌。', category: MYSELF },
]

/**
 * These drafts do not say that they are private; keyDays adds that. Two of them have no category.
 */
const hidden: DayDraft[] = [
  { at: '+6 18:30', title: '和心理老师聊聊', content: '说说上个月失眠的事。', category: MYSELF },
  { at: '+28', title: '存够第一笔首付', content: '还差三万二。先不告诉爸爸。', type: ANNIVERSARY },
  { at: '+54 20:00', title: '告诉他', content: '不管他怎么回答，都请自己吃顿好的。', type: MOOD },
]

/** What the recognition has read and now waits for an answer to. */
const recognised = ['和许知夏吃火锅，提前一天提醒', '下周把照片寄给奶奶的老邻居']

export function keyDays(state: State, context: SeedContext): void {
  categories.forEach((category, position) =>
    state.categories.add({ ...blankCategory, ...category, owner: XIAOMAN, position }),
  )
  for (const draft of days) addKeyDay(state, context, XIAOMAN, draft)
  // The mark goes on a copy, so the constants serve another seed unchanged.
  for (const draft of hidden) addKeyDay(state, context, XIAOMAN, { ...draft, is_private: 1 })
  for (const text of recognised) {
    // The text is set before recognise gets the record, and the fields that come back are laid
    // over it. Both calls take the now of the context, so the record fits the seed's time and not
    // the clock's.
    const keyDay = { ...newKeyDay(XIAOMAN, context.now), texts: [text] }
    state.keyDays.add({ ...keyDay, ...recognise(keyDay, context.now) })
  }
}
