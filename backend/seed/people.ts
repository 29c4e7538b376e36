/*
 * Adds the accounts of those who tell stories and those who read them, and ties them to XIAOMAN by
 * follows. Tellers are written out in full, while readers come from lines of text that readerOf
 * parses into the same shape. Both then run through one loop, where the place in the joined list
 * sets phone number and date of joining, and the bond decides who follows whom. The accounts named
 * by the imported constants are not made here, only linked.
 */
import { DISPLAY_TYPE, GENDER, type Gender, SCHOOL_STAGE } from '../../contract/profile'
import { putPicture } from '../calls/objects'
import { addAccount } from '../records/accounts'
import type { Account } from '../records/records'
import type { State } from '../records/state'
import { pairId } from '../records/table'
import { JIANGUO, SHEN_FANG, XIAOMAN, ZHOU_YAN } from './accounts'
import type { SeedContext } from './context'

const DAY = 24 * 3600
/**
 * The index is added to it, so the eight tellers take 13700000000 to 13700000007 and the readers
 * follow on.
 */
const FIRST_NUMBER = 13700000000

/** Neither knows the other, or one follows the other, seen from 林小满. */
type Bond = 'mutual' | 'followed' | 'fan' | 'none'

/**
 * Takes four years for granted: from 2013 gives "2013" and "2017", as strings.
 */
const school = (name: string, from: number, major: string) => ({
  name,
  stage: SCHOOL_STAGE.UNIVERSITY,
  start_at: String(from),
  end_at: String(from + 4),
  major,
  experience: '',
})

/**
 * Fills both places of an account from the same words. A municipality such as 北京市 goes in as the
 * province with an empty city.
 */
const at = (province: string, city: string, district: string) => ({
  location: { country: '中国', province, city, district, street: '' },
  current_location: { province, city, district },
})

/**
 * An account with two extra fields, face and bond, which people takes off before it stores the
 * rest. The ids are fixed because others rely on them: odd.ts looks for a comment on a moment of
 * "user-su-wan".
 */
type Teller = Partial<Account> & { id: string; username: string; face: number; bond: Bond }

/** People who tell stories, besides the four whom one can sign in as. */
const tellers: Teller[] = [
  {
    id: 'user-chen-siyuan',
    username: '陈思远',
    desc: '白天写代码，晚上种番茄。',
    gender: GENDER.MALE,
    face: 3,
    bond: 'mutual',
    ...at('广东省', '深圳市', '福田区'),
    schools: [school('深圳大学', 2013, '软件工程')],
    occupation: '互联网/IT',
    current_company: { name: '小绿屋科技', title: '前端工程师' },
    hobbies: ['种菜', '羽毛球'],
    display_types: [DISPLAY_TYPE.COMPANY],
  },
  {
    id: 'user-xu-zhixia',
    username: '许知夏',
    desc: '大四，正在和论文握手言和。',
    gender: GENDER.FEMALE,
    face: 7,
    bond: 'mutual',
    ...at('广东省', '深圳市', '南山区'),
    schools: [school('深圳大学', 2022, '视觉传达')],
    occupation: '学生',
    hobbies: ['吉他', '插画', '夜市'],
    display_types: [DISPLAY_TYPE.SCHOOL, DISPLAY_TYPE.HOBBIES],
  },
  {
    id: 'user-su-wan',
    username: '苏晚',
    desc: '守着一间小茶馆，听客人讲别处的天气。',
    gender: GENDER.FEMALE,
    face: 4,
    bond: 'mutual',
    ...at('浙江省', '杭州市', '拱墅区'),
    occupation: '自由职业',
    current_company: { name: '晚来茶馆', title: '店主' },
    hobbies: ['茶', '旧书'],
    display_types: [DISPLAY_TYPE.COMPANY],
  },
  {
    id: 'user-he-chuan',
    username: '何川',
    desc: '火锅底料炒了十二年，眼泪早就炒干了。',
    gender: GENDER.MALE,
    face: 10,
    bond: 'followed',
    ...at('四川省', '成都市', '青羊区'),
    occupation: '其他',
    current_company: { name: '何家老火锅', title: '掌勺的' },
    hobbies: ['钓鱼', '听评书'],
    display_types: [DISPLAY_TYPE.COMPANY, DISPLAY_TYPE.HOMETOWN],
  },
  {
    id: 'user-luo-xiaomi',
    username: '罗小米',
    desc: '幼儿园老师，每天被三十个人同时喊名字。',
    gender: GENDER.FEMALE,
    face: 13,
    bond: 'fan',
    ...at('四川省', '成都市', '武侯区'),
    schools: [school('四川师范大学', 2015, '学前教育')],
    occupation: '教育',
    hobbies: ['手工', '唱歌'],
    display_types: [DISPLAY_TYPE.OCCUPATION],
  },
  {
    id: 'user-zhao-yiming',
    username: '赵一鸣',
    desc: '跑者。慢，但是一直在跑。',
    gender: GENDER.MALE,
    face: 12,
    bond: 'none',
    ...at('北京市', '', '朝阳区'),
    schools: [school('北京体育大学', 2011, '运动康复')],
    occupation: '医疗',
    hobbies: ['马拉松', '煮咖啡'],
    display_types: [DISPLAY_TYPE.OCCUPATION, DISPLAY_TYPE.HOBBIES],
  },
  {
    id: 'user-gu-nan',
    username: '顾南',
    desc: '在胡同里开书店，书卖得慢，茶喝得快。',
    gender: GENDER.FEMALE,
    face: 14,
    bond: 'followed',
    ...at('北京市', '', '东城区'),
    occupation: '自由职业',
    current_company: { name: '南窗书店', title: '店员兼老板' },
    hobbies: ['读诗', '逛旧货市场'],
    display_types: [DISPLAY_TYPE.COMPANY],
  },
  {
    id: 'user-meng-xiaotang',
    username: '孟晓棠',
    desc: '新手妈妈，睡眠以分钟计。',
    gender: GENDER.FEMALE,
    face: 9,
    bond: 'fan',
    ...at('北京市', '', '海淀区'),
    schools: [school('北京师范大学', 2009, '心理学')],
    occupation: '教育',
    hobbies: ['烘焙'],
    display_types: [DISPLAY_TYPE.SCHOOL],
  },
]

// Who reads, likes and answers: name, gender, where, and what they say of themselves.
const READERS: [Bond, string][] = [
  [
    'mutual',
    `
沈小雨 女 浙江省 宁波市 和篮球队长结婚了，没想到吧
方圆 女 江苏省 南京市 爱吃，会画，不会拒绝
江一白 男 湖北省 武汉市 长江边长大的孩子
梁阿姨 女 广东省 广州市 退休第三年，学会了游泳
唐果 女 湖南省 长沙市 每天一杯茶颜，快乐似神仙
叶知秋 女 江苏省 苏州市 园林讲解员，讲了两千遍还是喜欢
秦朗 男 陕西省 西安市 城墙根下练嗓子的那个
白杨 男 黑龙江省 哈尔滨市 零下三十度也要吃冰棍
阿杰 男 广东省 佛山市 舞狮头，也修空调
温暖 女 福建省 厦门市 海边民宿，被子永远有太阳味
老郑 男 河南省 郑州市 开了二十年长途车，路比地图熟
陆遥 男 上海市 - 建筑师，最爱画楼梯
冯小宁 女 山东省 青岛市 啤酒用袋子装的地方
丁香 女 云南省 昆明市 花市边上长大
季风 男 海南省 海口市 台风天也营业
顾阿婆 女 浙江省 绍兴市 孙女教我用的，字打得慢
莫离 女 广西壮族自治区 桂林市 导游，但自己总迷路
程野 男 甘肃省 兰州市 早上那碗面，雷打不动
余音 女 重庆市 - 住在八楼，出门是一楼
夏天 女 安徽省 合肥市 冬天出生，叫夏天
石头 男 贵州省 贵阳市 攀岩，偶尔上班
林可可 女 福建省 福州市 小满的表妹，专业拆台
安宁 女 辽宁省 大连市 护士，夜班爱好者（被迫）
严谨 男 天津市 - 其实很爱开玩笑
徐徐 女 江西省 景德镇市 做陶，一窑一窑地等
马小跳 男 内蒙古自治区 呼和浩特市 会骑马，怕坐过山车
何足道 男 湖南省 长沙市 下棋输得多，朋友也多
柳青 女 山西省 太原市 醋是生活的底色
阿木 男 云南省 大理市 木匠，只用榫卯
金鱼 女 江苏省 扬州市 早茶可以吃到中午
杜若 女 湖北省 宜昌市 药剂师，闻得出四十种草
田小满 女 河北省 保定市 同名不同姓，缘分
罗盘 男 浙江省 温州市 航海爱好者，住在山上
苗苗 女 贵州省 遵义市 蜡染学徒
郭子 男 山东省 济南市 泉水泡茶，一天三壶
宋词 女 四川省 绵阳市 语文老师，真名
老黄 男 广东省 珠海市 钓了一辈子鱼，放了半辈子
崔灿 女 吉林省 长春市 滑雪教练，摔过最多的人
于飞 男 宁夏回族自治区 银川市 飞无人机的，飞丢过三台
念念 女 上海市 - 给每一只流浪猫起名字
`,
  ],
  [
    'followed',
    `
山本叔的面包房 男 辽宁省 大连市 每天五点开炉，卖完关门
云朵收集员 女 西藏自治区 拉萨市 已收集一千三百朵
`,
  ],
  [
    'fan',
    `
小陶 女 江苏省 无锡市 刚学会写日记
阿拓 男 新疆维吾尔自治区 乌鲁木齐市 瓜甜，人也甜
柚子妈 女 福建省 漳州市 两个娃，一只猫，没有觉
`,
  ],
  [
    'none',
    `
骆驼 男 青海省 西宁市 走过一次无人区，再也没走第二次
桃桃 女 广东省 汕头市 粿条汤是早餐也是夜宵
齐大圣 男 江苏省 连云港市 家住花果山脚下
半夏 女 安徽省 黄山市 中医学徒，认得满山的草
岳山 男 山东省 泰安市 挑山工的儿子，现在送快递
欧阳 女 江西省 南昌市 姓占两格，作业本总是不够写
老金 男 吉林省 延边市 冷面要加冰
`,
  ],
]

/**
 * Numbers of avatar drawings that readers take in turn. The index runs over all readers, not those
 * of one gender, so the first reader, a woman, gets 17 and the third, a man, gets 19. Faces
 * repeat, also among the tellers.
 */
const FACES: Partial<Record<Gender, number[]>> = {
  [GENDER.FEMALE]: [17, 11, 4, 20, 9, 14, 18, 7, 13],
  [GENDER.MALE]: [15, 8, 19, 3, 12, 18, 10],
}
/**
 * Found by username before the turn is looked at, so a renamed reader falls back to an ordinary
 * face.
 */
const OLD_FACES: Record<string, number> = { 梁阿姨: 16, 顾阿婆: 5, 老郑: 6, 老黄: 6, 老金: 6 }

/**
 * The first four words of a line have fixed places, and the rest is joined again, so only the
 * description may contain spaces. A "-" holds the place of a missing city and becomes an empty
 * string. Any gender but 女 counts as male.
 */
function readerOf(line: string, index: number): Omit<Teller, 'bond'> {
  const [username = '', gender, province = '', city = '', ...desc] = line.split(' ')
  const value = gender === '女' ? GENDER.FEMALE : GENDER.MALE
  // The assertion holds because FACES has a list for both values possible here.
  const faces = FACES[value]!
  return {
    id: `user-reader-${index + 1}`,
    username,
    desc: desc.join(' '),
    gender: value,
    face: OLD_FACES[username] ?? faces[index % faces.length]!,
    ...at(province, city.replace('-', ''), ''),
  }
}

export function people(state: State, context: SeedContext): void {
  const { now } = context
  // One record is one direction: owner follows followed. A mutual bond therefore needs two.
  const follow = (owner: string, followed: string, created_at: number) =>
    state.follows.add({ id: pairId(owner, followed), owner, followed, created_at })
  const befriend = (id: string, bond: Bond, since: number) => {
    if (bond === 'mutual' || bond === 'followed') follow(XIAOMAN, id, since)
    if (bond === 'mutual' || bond === 'fan') follow(id, XIAOMAN, since)
  }
  // These two are tied 700 days back, before the oldest account made below, which is 600 days old.
  for (const id of [JIANGUO, SHEN_FANG]) befriend(id, 'mutual', now - 700 * DAY)

  // The groups are flattened before they are numbered, so the index runs on through them and the
  // ids stay unique: after 40 mutual readers the first followed one is user-reader-41. A line put
  // in the middle shifts the ids, and perhaps the faces, of those behind it. The trim keeps the
  // outer line breaks from becoming nameless readers.
  const readers = READERS.flatMap(([bond, lines]) =>
    lines
      .trim()
      .split('\n')
      .map((line) => ({ bond, line })),
  ).map(({ bond, line }, index): Teller => ({ ...readerOf(line, index), bond }))
  for (const [index, { face, bond, ...person }] of [...tellers, ...readers].entries()) {
    // Each account is nine days younger than the one before: the first joined 600 days ago, the
    // sixtieth and last 69 days ago. From index 67 on the date would lie in the future.
    const created_at = now - (600 - index * 9) * DAY
    addAccount(state, String(FIRST_NUMBER + index), created_at, {
      ...person,
      avatar: putPicture(state, context, person.id, `avatar:${face}`),
      real_name: { name: person.username, id_card: '' },
    })
    // The follows begin on the very day the account was made.
    befriend(person.id, bond, created_at)
  }
  // All tellers exist by then, as the youngest of them joined 537 days ago.
  for (const { id } of tellers) follow(ZHOU_YAN, id, now - 300 * DAY)
}
