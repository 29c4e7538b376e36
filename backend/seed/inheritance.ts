/*
 * Gives two owners a shared tag, category and folder with records in them, then adds the heirs and
 * the hand-overs that name those heirs. A Legacy holds the words, and leave turns one into records
 * through the helpers for moments, vault items and key days. Tag, category and folder go in before
 * the records that refer to them, and the hand-overs come last because two of the heirs' ids go
 * into them.
 */
import { KEY_DAY_TYPE, RECURRENT } from '../../contract/key-days'
import { putPicture } from '../calls/objects'
import { blankCategory, blankTag } from '../records/blanks'
import type { StoredHeir } from '../records/records'
import { hashOf } from '../records/secrets'
import type { State } from '../records/state'
import { FIRST_PHONE, JIANGUO, SHEN_FANG, XIAOMAN } from './accounts'
import type { SeedContext } from './context'
import { addKeyDay, type DayDraft } from './key-days'
import { addMoment, type Draft } from './moments'
import { addFolder, addItem, type ItemDraft } from './vault'

/** What somebody leaves behind: one tag, one folder and one category are shared, the rest stays his own. */
interface Legacy {
  /**
   * An account id. It is also built into the ids of the tag, folders, category and moments, so an
   * owner can have only one Legacy.
   */
  owner: string
  tag: string
  moments: Draft[]
  folder: string
  items: ItemDraft[]
  category: string
  days: DayDraft[]
  /** Shared with nobody. */
  own: { moment: Draft; item: ItemDraft; day: DayDraft }
}

const YEARLY = { recurrent: RECURRENT.YEARLY }

/**
 * Two notations meet here: a moment's "18d 21:00" goes back eighteen days from the first start,
 * while a key day holds a fixed date or counts forward, as "+33 09:00" does.
 */
const jianguo: Legacy = {
  owner: JIANGUO,
  tag: '写给小满',
  moments: [
    {
      at: '18d 21:00',
      title: '小满，先说要紧的',
      text: '煤气总阀在灶台左边，往右拧是关。房本和存折在樟木箱最底下，压在你小学的奖状下面。\n剩下的事都不要紧，慢慢看。',
    },
    {
      at: '64d 20:30',
      title: '你第一次上学那天',
      text: '你妈妈给你扎了两个小辫，一高一低。你走到校门口回头看我，我赶紧低头系鞋带。\n其实那天我穿的是布鞋，没有鞋带。',
      photos: ['courtyard'],
    },
    {
      at: '150d 19:10',
      title: '关于钓鱼',
      text: '你总问我钓不到鱼为什么还去。现在可以告诉你了：那条河边，是我和你妈妈认识的地方。',
      photos: ['river-raft'],
    },
    {
      at: '290d 22:00',
      title: '如果你想我了',
      text: '就去煮一碗面，多放点葱。吃完把碗洗了，早点睡。\n爸爸一直都在你身边，和以前一样，只是不爱说话。',
    },
  ],
  folder: '留给小满',
  items: [
    {
      at: '20d 10:00',
      title: '家里的存折',
      text: '两本。一本是平时用的，一本是给你攒的，从你出生那年开始，每个月都有，没有断过。',
      photos: ['savings-book'],
    },
    {
      at: '21d 10:00',
      title: '老房子的证',
      text: '房子旧，别急着卖。院子里那棵桂花是你妈妈种的。',
      photos: ['contract', 'pavilion'],
    },
    {
      at: '22d 10:00',
      title: '家用电费账户',
      template: 1,
      values: ['3301 0600 8802', 'guihua1996', 'power.example.com', '每双月15日扣款'],
    },
  ],
  category: '家里的日子',
  days: [
    {
      at: '1991-10-02',
      title: '和你妈妈结婚',
      content: '那天下雨，她说下雨好，日子有水声。',
      type: KEY_DAY_TYPE.ANNIVERSARY,
      ...YEARLY,
    },
    {
      at: '1996-05-12',
      title: '小满出生',
      content: '六斤二两，哭声很响。',
      type: KEY_DAY_TYPE.BIRTHDAY,
      ...YEARLY,
    },
    { at: '+33 09:00', title: '桂花该剪枝了', content: '剪细的，留粗的。', is_private: 1 },
  ],
  own: {
    moment: { at: '40d 08:00', title: '体检报告', text: '医生说没什么大事。先不跟小满讲。' },
    item: { at: '41d 08:00', title: '没寄出去的信', text: '写了三遍，还是觉得当面说好。' },
    day: { at: '+12 08:30', title: '去市一医院复查' },
  },
}

const fang: Legacy = {
  owner: SHEN_FANG,
  tag: '厂里的岁月',
  moments: [
    {
      at: '30d 20:00',
      title: '三车间的最后一盏灯',
      text: '停产那天，机器一台一台关掉。关到我那台，师傅说等等，让它再踩一圈。\n我们七个人站着听，谁也没说话。',
      photos: ['photo-album'],
    },
    {
      at: '88d 19:00',
      title: '一件没有扣子的衬衫',
      text: '给你外公做的，扣子还没钉，他就走了。我一直留着。衣服在柜子第二层，扣子在铁盒里，你们谁手巧，就把它钉上。',
    },
  ],
  folder: '家里的钥匙',
  items: [
    {
      at: '31d 09:00',
      title: '钥匙都在哪儿',
      text: '大门的在花盆底下，铁盒的在缝纫机抽屉里，缝纫机不用钥匙，踩就行。',
    },
    { at: '32d 09:00', title: '保险单', text: '一共两份，受益人写的是你们俩。', photos: ['contract'] },
  ],
  category: '不能忘的日子',
  days: [
    { at: '1985-03-08', title: '进厂第一天', type: KEY_DAY_TYPE.ANNIVERSARY, ...YEARLY },
    { at: '+45 10:00', title: '给花换盆', content: '茉莉怕冷，别放窗口。' },
  ],
  own: {
    moment: { at: '50d 21:00', text: '今天又梦见那台老机器。' },
    item: { at: '51d 21:00', title: '我自己的存折', text: '留着买花。' },
    day: { at: '+21 15:00', title: '和老姐妹喝茶' },
  },
}

function leave(state: State, context: SeedContext, legacy: Legacy): void {
  const { owner, own } = legacy
  const shared = { owner, is_inherit: true }
  // The tag has to be in the state before the moments: addMoment looks it up by name and throws if
  // it is absent. That search ignores the owner, so a tag name used by somebody else could be
  // taken instead.
  state.tags.add({ ...blankTag, ...shared, id: `tag-${owner}`, name: legacy.tag })
  const category = `category-${owner}`
  state.categories.add({ ...blankCategory, ...shared, id: category, name: legacy.category })
  const folder = addFolder(state, owner, `folder-${owner}`, legacy.folder, true)

  // The own moment comes last and gets no tag. Behind four shared moments it has index 4, behind
  // two index 2; the "own" in the id stands on the shared ones too.
  const moments = [...legacy.moments.map((draft) => ({ ...draft, tags: [legacy.tag] })), own.moment]
  moments.forEach((draft, index) => addMoment(state, context, owner, `moment-${owner}-own-${index}`, draft))
  for (const item of legacy.items) addItem(state, context, owner, folder, item)
  // The own item goes into a second folder, made without the true that the shared one gets.
  addItem(state, context, owner, addFolder(state, owner, `folder-${owner}-own`, '自己的'), own.item)
  // A key day names its category by id, while a moment names its tag by name. The copy leaves the
  // constant draft unchanged.
  for (const day of legacy.days) addKeyDay(state, context, owner, { ...day, category })
  addKeyDay(state, context, owner, own.day)
}

/** The code that an heir of 沈芳 has received, behind "VNKEY". */
export const SHEN_FANG_CODE = 'heir'.repeat(16)

export function inheritance(state: State, context: SeedContext): void {
  leave(state, context, jianguo)
  leave(state, context, fang)

  // The empty strings come first so that the heir's own fields replace them. The id is returned
  // for the hand-overs.
  const addHeir = (heir: Partial<StoredHeir> & Pick<StoredHeir, 'id' | 'owner' | 'username'>) =>
    state.heirs.add({ phone: '', email: '', avatar: '', ...heir }).id
  const daughter = (owner: string) => ({
    owner,
    username: '小满',
    phone: FIRST_PHONE,
    avatar: putPicture(state, context, owner, 'avatar:1'),
  })
  const ofJianguo = addHeir({ id: 'heir-of-jianguo', ...daughter(JIANGUO) })
  const ofFang = addHeir({ id: 'heir-of-fang-1', ...daughter(SHEN_FANG) })
  // This heir has an email and no phone, and no hand-over here refers to the id.
  addHeir({ id: 'heir-of-fang-2', owner: SHEN_FANG, username: '阿哲', email: 'heir@example.com' })

  state.handOvers.add({
    id: 'handed-by-jianguo',
    owner: JIANGUO,
    heir: ofJianguo,
    user: XIAOMAN,
    contact: FIRST_PHONE,
  })
  // The hash of the code serves as the id, so the record can be found from the code while the
  // state holds only the hash. Unlike the one above, it names no user.
  state.handOvers.add({ id: hashOf(SHEN_FANG_CODE), owner: SHEN_FANG, heir: ofFang, contact: FIRST_PHONE })
}
