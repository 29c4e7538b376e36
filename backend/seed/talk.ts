/*
 * Fills the seeded state with what people do around the public stories: comments, likes,
 * collections, followed topics and the times up to which accounts have seen things. It runs on
 * accounts, stories and topics that are already in the state. Comments come first because the
 * likes depend on them, and the seen times of XIAOMAN come last because they are read off both.
 */
import type { StoredMoment } from '../records/records'
import type { State } from '../records/state'
import { pairId } from '../records/table'
import { XIAOMAN } from './accounts'
import type { SeedContext } from './context'

/**
 * What is said under the stories, by their titles. ">" answers the comment above, ">>" the answer above. Comments
 * stand in the order in which they came.
 */
const TALK: Record<string, string> = {
  修好了一台比我大的相机: `
    林建国: 听那一声，比看一百张照片都强。
    老郑: 我也有一台，我爸留下的，放在驾驶室里跑了二十年。不敢修，怕修好了就不是他的了。
    > 周岩: 郑师傅，可以只清灰，不换零件。划痕一道都不动。
    > 老郑: 真的？那得多少钱。
    >> 周岩: 不要钱，您下次路过深圳，拿来让我看看就行。
    > 沈小雨: 这段对话我截图了，谁都别拦我。
    > 何足道: 老郑你快去，别等。我爸那台我等着等着，等丢了。
    >> 老郑: 行，正好今晚有一趟车去深圳。
    > 梁阿姨: 好好好，都是有心人。
    > 徐徐: 划痕一道都不动，这句话好温柔。
    > 老郑: 装好车了，相机放在副驾驶，系了安全带。
    >> 周岩: 哈哈哈哈，我等您。
    > 林小满: 周岩修好了要发第二篇！
    >> 周岩: 你来拍，我来修。
    林小满: 我在现场。那一声响的时候，他自己先愣住了，然后转过去擦眼镜，他根本不戴眼镜。
    陈思远: 三十年的油……我连三个月前自己写的代码都不敢动。
    许知夏: 能去参观吗？我想画那台相机！
    苏晚: 让他听那一声。这句我看了好几遍。
    顾南: 店里也有一台坏的，不修了，客人都说它看起来像在打瞌睡。
    方圆: 快门声是最短的一句“我在”。
    江一白: 武汉这边还有老师傅在修吗？求推荐。
    秦朗: 我爷爷那台海鸥，一直说等我结婚拍全家福用。我得抓紧了。
    唐果: 一大早在地铁上看哭了，旁边的姐姐递给我一张纸巾，问我是不是丢了工作。
    叶知秋: 旧东西会等人的。
    白杨: 我们这儿冬天快门都冻住，得揣怀里焐热了再拍。
    温暖: 民宿里正好缺这样一个故事，可以打印出来贴在墙上吗？
    陆遥: 请问棉签用的是哪种酒精？认真的。
    冯小宁: 半天没说话的那位客人，应该也是个好儿子。
    顾阿婆: 孙女念给我听了。好。
    石头: 比我大，比你大，比谁都大，就是脾气小，擦一擦就肯响。
    林可可: 表姐说你帅，我说一般。今天我改口了。
    安宁: 夜班看到的，值了。
    严谨: 严格来说，三十年的油不该用棉签，应该拆下来泡。但是，写得真好。
    阿木: 木头也是这样，刨开第一层，里面还是新的。
    宋词: 想拿去给学生当阅读理解，题目我都想好了：“半天没说话”说了什么？
    罗盘: 收藏了。
    念念: 晚安，老相机。`,
  '凌晨三点十七分，他冲我笑了一下': `
    柚子妈: 抱抱你。我家老大现在六岁，昨天他跟我说：“妈妈你辛苦了。”会等到的。
    安宁: 拧干的抹布……我懂。白天让家里人替你两小时，一定要睡。
    > 孟晓棠: 今天睡了三个小时，感觉重新做人了。
    罗小米: 三年以后送来我们班，我先预定一个座位。`,
  在深圳湾等到了粉色的天: `
    周岩: 那天我就在你后面五百米，居然没碰上。
    沈小雨: 去别人那里上班，哈哈哈哈，这个妈妈好厉害。
    林建国: 照片拍得好。风大，记得带件外套。
    罗小米: 借走这句话，明天讲给孩子们听。`,
  '第三次熬汤面，终于对了': `
    何川: 不掀盖子这条，很多大厨都做不到。
    林可可: 一个人吃两碗，是给我留的那碗吧？
    方圆: 溏心蛋六分半，记下了！`,
  '五公里，没有停下来走': `
    赵一鸣: 能跑完就是最好的配速。下次试试三步一呼。
    周岩: 下周六，六点半，老地方，我推着婴儿车来。`,
  '五天四夜，从山里走到海边': `
    沈小雨: 我在现场，我作证，周岩真的把地图拿反了。
    温暖: 下次走到厦门来，被子给你们晒好。`,
  今天的海面是橘子味的: `
    林小满: 半个橘子的交情，最长久。
    老黄: 那个大叔可能是我。`,
  '今天只来了一位客人，坐了一整天': `
    林建国: 续了九次水，你一次都没催，这是做生意，也是做人。
    顾南: 收信的人也是旧的。真好。
    > 苏晚: 她今天又来了，带了回信给我看。`,
  书里夹着一张三十年前的电影票: `
    苏晚: 后来她来了，坐在第七排。我要把这句抄在茶单背面。
    秦朗: 所以他们中间就隔了一排？
    > 顾南: 一排，和三十年。
    林小满: 顾南你怎么总能捡到这种故事。`,
  '收了人生第一批番茄，一共三个': `
    许知夏: 平均每个番茄一百二十块，建议拍卖。
    周岩: 浇水提醒小程序能不能提醒我喝水？
    > 陈思远: 能，但你得先站到花盆里。`,
  '打烊以后，员工自己吃的那一锅': `
    余音: 重庆人路过，本来想挑刺，算了，看饿了。
    宋词: 洗碗的孃孃坐主位。就冲这条规矩，周末带学生去吃。`,
  钓鱼的人在钓什么: `
    老黄: 同道中人。钓鱼的人钓的是岸。
    林小满: 爸，你昨天电话里说钓了三条。
    > 林建国: 那是前天。`,
  '论文初稿交了，去放了一下午风筝': `
    宋词: “收到”的意思是“还有三稿”，过来人。
    > 许知夏: 别说了别说了。`,
  缝纫机又响起来了: `
    梁阿姨: 蝴蝶牌！我的嫁妆也是它。
    阿木: 需要换踏板的话跟我说，我用老榆木给您做一个。`,
  '孩子们回答“什么是勇敢”': `
    孟晓棠: 晚上自己去上厕所但是要唱歌，我三十多岁了也这样。
    小陶: 朵朵说得对，明天我也还去上班。`,
  陪一位看不见的朋友跑完十公里: `
    马小跳: 多讲讲狗！
    秦朗: 最后一公里他带你，这句我看了三遍。`,
  '凌晨四点上山，等一场没来的日出': `
    石头: 太阳又不是没出来。爷爷通透。
    岳山: 我爸挑了一辈子山，也这么说。`,
  '停电的晚上，书店开着门': `
    叶知秋: 那晚我在，买了一本，回家点着蜡烛读完的。`,
  还在给学生写信: `
    宋词: 天冷加衣，遇事不慌。林老师，我把这八个字写在教室后面了。
    欧阳: 小时候最怕写信，现在最怕没有信。`,
  一个人去看了海: `
    罗盘: 出海的人都认得那盏灯。替我谢谢守塔的师傅。`,
}

const HOUR = 3600
const DAY = 24 * HOUR
/** How long people talk about a story. */
const WARM = 3 * DAY
const LIKES_OF_THE_MOST_LOVED = 30
/** 林小满's own stories, newest first: with the comments they make 25 notices. */
const LIKES_OF_XIAOMAN = [5, 4, 2, 3]
/**
 * So many of the newest notices stay later than the time she last looked.
 */
const UNREAD = 3

export function talk(state: State, context: SeedContext): void {
  const { now } = context
  // Newest first. The position in this list later decides the number of likes, reads and who gives
  // them.
  const feed = state.moments
    .filter(({ is_public }) => is_public)
    .sort((one, other) => other.published_at - one.published_at)

  /** The time of the first, second … of `count` things that happen while a story is talked about. */
  const timeOf = ({ published_at }: StoredMoment, index: number, count: number) =>
    published_at + Math.floor((Math.min(now - published_at, WARM) * (index + 1)) / (count + 1))

  for (const story of feed) comment(state, story, timeOf)
  like(state, feed, timeOf)
  followTopics(state, context)

  const seen = { fans: now - 145 * DAY, follow_feed: now - 8 * HOUR, notifications: now - 12 * HOUR }
  // Everyone gets the same times first; the change for XIAOMAN below must come after this or it
  // would be overwritten.
  for (const { id } of state.accounts.values()) state.accounts.change(id, { seen })
  // Comments and likes by others on her stories, newest first. Collections don't count.
  const news = [...state.comments.values(), ...state.likes.values()]
    .filter(({ owner, moment }) => owner !== XIAOMAN && state.moments.get(moment)!.owner === XIAOMAN)
    .map(({ created_at }) => created_at)
    .sort((one, other) => other - one)
  // With UNREAD at 3 this takes the fourth newest time, so the three before it count as later.
  state.accounts.change(XIAOMAN, { seen: { ...seen, notifications: news[UNREAD]! } })
}

/**
 * Spreads count moments evenly between publishing and the end of the talk. For a story ten days
 * old the window is three days, so two comments come one and two days after it. For a younger
 * story the window ends now, so nothing lies in the future.
 */
type TimeOf = (story: StoredMoment, index: number, count: number) => number

function comment(state: State, story: StoredMoment, timeOf: TimeOf): void {
  // A story without talk gives one empty string here, which the filter drops.
  const lines = (TALK[story.title] ?? '').trim().split(/\n\s*/).filter(Boolean)
  // The last comment without a mark, under which the answers go.
  let parent = ''
  // Who wrote the line before, whatever its mark.
  let answered = ''
  lines.forEach((line, index) => {
    // The name ends at the first colon followed by a space, so later colons stay in the text. A
    // line of another form stops the seed with an error.
    const [, mark, name, content = ''] = /^(>*) ?(.+?): (.+)$/.exec(line)!
    // The name must be exactly the username of an account.
    const owner = state.accounts.find(({ username }) => username === name)!.id
    const id = `${story.id}-comment-${index + 1}`
    // Answers to answers also get the top comment as parent, so threads are one level deep; only
    // ">>" names the person answered.
    state.comments.add({
      id,
      owner,
      moment: story.id,
      parent: mark ? parent : undefined,
      reply_user: mark === '>>' ? answered : undefined,
      content,
      created_at: timeOf(story, index, lines.length),
    })
    // Set after the comment is added, so that it serves only the lines that follow.
    if (!mark) parent = id
    answered = owner
  })
}

function like(state: State, feed: StoredMoment[], timeOf: TimeOf): void {
  const mark = (kind: 'likes' | 'collections', owner: string, story: StoredMoment, created_at: number) =>
    state[kind].add({ id: pairId(owner, story.id), owner, moment: story.id, created_at })
  // XIAOMAN is left out because her own likes are laid down separately below.
  const readers = state.accounts.filter(({ id }) => id !== XIAOMAN).map(({ id }) => id)
  const own = feed.filter(({ owner }) => owner === XIAOMAN)
  const others = feed.filter(({ owner }) => owner !== XIAOMAN)

  // Twelve liked and twelve collected, one of them both.
  const liked = others.filter((_, index) => index % 3 === 1).slice(0, 12)
  // The remainders 1 and 2 never meet, so the first liked story is the only one in both lists.
  const collected = [liked[0]!, ...others.filter((_, index) => index % 3 === 2).slice(0, 11)]
  for (const story of liked) mark('likes', XIAOMAN, story, timeOf(story, 1, 4))
  for (const story of collected) mark('collections', XIAOMAN, story, timeOf(story, 2, 4))

  feed.forEach((story, index) => {
    const isLoved = state.comments.filter(({ moment }) => moment === story.id).length > 20
    // Between 3 and 18: the story at index 3 gets 3 + 21 % 16 = 8.
    const wanted = isLoved ? LIKES_OF_THE_MOST_LOVED : 3 + ((index * 7) % 16)
    // For other people's stories indexOf gives -1, and the fallback applies. It takes off the like
    // XIAOMAN already gave, so the total stays as wanted.
    const count = LIKES_OF_XIAOMAN[own.indexOf(story)] ?? wanted - (liked.includes(story) ? 1 : 0)
    // Each story starts 11 readers further on and then goes round the whole list; the Set below
    // drops those who come twice.
    const around = [...readers.slice((index * 11) % readers.length), ...readers]
    const likers = [...new Set(around)].filter((id) => id !== story.owner).slice(0, count)
    likers.forEach((id, place) => mark('likes', id, story, timeOf(story, place, count)))
    // The slice cuts off fractions: 5 likes give 1 collection.
    likers
      .slice(0, count / 3)
      .forEach((id, place) => mark('collections', id, story, timeOf(story, place, count)))
    state.moments.change(story.id, { read_count: count * 13 + index })

    // Either may be missing, and the flatMap leaves out what isn't there. The first comment gets
    // up to 5 likes, the second up to 2, none from its own author.
    const [first, second] = state.comments.filter(({ moment }) => moment === story.id)
    for (const { id, owner } of [first, second].flatMap((one) => one ?? []))
      for (const liker of likers.filter((one) => one !== owner).slice(0, id === first!.id ? 5 : 2))
        state.commentLikes.add({ id: pairId(liker, id), owner: liker, comment: id })
  })
}

function followTopics(state: State, { now }: SeedContext): void {
  // Keys must match topic names exactly. Only 老照片的故事 was last seen two days ago.
  const seen = { 海边日落: now, 老照片的故事: now - 2 * DAY, 我家有猫: now }
  for (const [name, seen_at] of Object.entries(seen)) {
    const { id: topic } = state.topics.find((one) => one.name === name)!
    state.topicFollows.add({ id: pairId(XIAOMAN, topic), owner: XIAOMAN, topic, seen_at })
  }
}
