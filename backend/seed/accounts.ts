/*
 * Fills a state with four accounts and gives the first of them a vault, a greeting and a follow in
 * both directions with the second. The table of people holds only what differs between them;
 * `accounts` adds times, a default place and the stored picture. Times count back from the `now`
 * of the context, so the data keeps its age whenever it is made. Changes go straight into the
 * tables of the state, and saving them is left to the caller.
 */
import { DISPLAY_TYPE, GENDER, SCHOOL_STAGE } from '../../contract/profile'
import { putPicture } from '../calls/objects'
import { addAccount } from '../records/accounts'
import type { Account } from '../records/records'
import { hashPassword } from '../records/secrets'
import type { State } from '../records/state'
import { pairId } from '../records/table'
import type { SeedContext } from './context'

/** Whose memories a newcomer looks at first. */
export const FIRST_PHONE = '13800000001'

/**
 * Seconds, with leap days left out: 31,536,000. The `now` of the context must therefore be in
 * seconds too.
 */
const YEAR = 365 * 24 * 3600

/** Fixed ids, so that the rest of the seed can name these four. */
export const XIAOMAN = 'user-lin-xiaoman'
export const ZHOU_YAN = 'user-zhou-yan'
export const JIANGUO = 'user-lin-jianguo'
export const SHEN_FANG = 'user-shen-fang'

/**
 * The current place of those who name none of their own, here the first two people. Latitude and
 * longitude are text, as in the entries below.
 */
const SHENZHEN = { province: '广东省', city: '深圳市', district: '南山区', lat: '22.5333', lng: '113.9305' }

/** `avatar` names a painted picture. */
type Profile = Partial<Account> & Pick<Account, 'id' | 'phone' | 'username' | 'avatar'>

/**
 * The accounts are added in this order, and a table gives its records back in the order in which
 * they came. `avatar` is still the name of a painted picture here and must not reach an account as
 * it stands.
 */
const people: Profile[] = [
  {
    id: XIAOMAN,
    phone: FIRST_PHONE,
    username: '林小满',
    avatar: 'avatar:1',
    desc: '把日子过成值得翻阅的样子。',
    gender: GENDER.FEMALE,
    real_name: { name: '林小满', id_card: '440305199605120023' },
    location: { country: '中国', province: '浙江省', city: '杭州市', district: '西湖区', street: '' },
    schools: [
      {
        name: '深圳大学',
        stage: SCHOOL_STAGE.UNIVERSITY,
        start_at: '2014',
        end_at: '2018',
        major: '新闻学',
        experience: '校报编辑部，每周四晚上一起排版到熄灯。',
      },
      {
        name: '杭州第二中学',
        stage: SCHOOL_STAGE.HIGH,
        start_at: '2011',
        end_at: '2014',
        major: '',
        experience: '',
      },
    ],
    occupation: '互联网/IT',
    current_company: { name: '南山纪事工作室', title: '内容编辑' },
    hobbies: ['摄影', '徒步', '烘焙'],
    display_types: [DISPLAY_TYPE.SCHOOL, DISPLAY_TYPE.HOBBIES],
  },
  {
    id: ZHOU_YAN,
    phone: '13800000002',
    username: '周岩',
    avatar: 'avatar:2',
    desc: '骑车、修相机、写没人催的稿子。',
    gender: GENDER.MALE,
    real_name: { name: '周岩', id_card: '440305199403080318' },
    location: { country: '中国', province: '广东省', city: '深圳市', district: '南山区', street: '' },
    schools: [
      {
        name: '深圳大学',
        stage: SCHOOL_STAGE.UNIVERSITY,
        start_at: '2012',
        end_at: '2016',
        major: '建筑学',
        experience: '',
      },
    ],
    occupation: '自由职业',
    current_company: { name: '', title: '建筑摄影师' },
    hobbies: ['骑行', '胶片'],
    display_types: [DISPLAY_TYPE.OCCUPATION, DISPLAY_TYPE.HOMETOWN],
  },
  {
    id: JIANGUO,
    phone: '13800000003',
    username: '林建国',
    avatar: 'avatar:6',
    desc: '退休教师，爱写信。',
    gender: GENDER.MALE,
    real_name: { name: '林建国', id_card: '330106196211030013' },
    location: { country: '中国', province: '浙江省', city: '杭州市', district: '西湖区', street: '' },
    current_location: {
      province: '浙江省',
      city: '杭州市',
      district: '西湖区',
      lat: '30.2590',
      lng: '120.1303',
    },
    occupation: '教育',
    hobbies: ['书法', '钓鱼'],
    display_types: [DISPLAY_TYPE.OCCUPATION],
  },
  {
    id: SHEN_FANG,
    phone: '13800000004',
    username: '沈芳',
    avatar: 'avatar:16',
    desc: '老厂区的缝纫机声，我还记得。',
    gender: GENDER.FEMALE,
    real_name: { name: '沈芳', id_card: '510107196507210021' },
    location: { country: '中国', province: '四川省', city: '成都市', district: '武侯区', street: '' },
    current_location: {
      province: '四川省',
      city: '成都市',
      district: '武侯区',
      lat: '30.6418',
      lng: '104.0434',
    },
    occupation: '其他',
    hobbies: ['园艺'],
  },
]

export function accounts(state: State, context: SeedContext): void {
  const { now } = context
  // The order of the spread matters. The default place comes first, so that a person's own
  // `current_location` replaces it; `avatar` comes last, so that the stored picture replaces the
  // painted one's name. `putPicture` runs before `addAccount`, so it gets the fixed id of an
  // account that isn't added yet. Two years are 730 days, which the greeting below speaks of:
  // change both together.
  for (const person of people)
    addAccount(state, person.phone, now - 2 * YEAR, {
      current_location: SHENZHEN,
      ...person,
      avatar: putPicture(state, context, person.id, person.avatar),
    })
  // A vault has the id of its account, so an account can have only one, and `removeWithAll` finds
  // it by that id. The hash has a new salt at each run, so two seeded states differ here. Zero
  // tries and a zero time begin the vault without a lock.
  state.vaults.add({ id: XIAOMAN, password_hash: hashPassword('135790'), wrong_tries: 0, locked_until: 0 })
  // A follow has a direction, which its id keeps: owner, ">", followed. Two people who follow each
  // other therefore need two calls with the ids swapped, and repeating a call replaces the record
  // instead of doubling it. Each hangs on both accounts and goes when either is removed. One year
  // back is later than the two years given to the accounts.
  const befriend = (owner: string, followed: string) =>
    state.follows.add({ id: pairId(owner, followed), owner, followed, created_at: now - YEAR })
  befriend(XIAOMAN, ZHOU_YAN)
  befriend(ZHOU_YAN, XIAOMAN)
  // The fixed id makes a second run on the same state replace this greeting rather than add
  // another. Through `owner` it goes with the account.
  state.greetings.add({
    id: 'greeting-first-year',
    owner: XIAOMAN,
    title: '记录满两周年',
    content: '两年来你写下的每一天，都还在这里。去看看第一篇吧。',
    icon: '',
    answered: 0,
  })
}
