import { blankTag } from '../records/blanks'
import type { State } from '../records/state'
import { XIAOMAN } from './accounts'
import type { SeedContext } from './context'
import { FIVE_DAYS } from './five-days'
import { addMoment, type Draft } from './moments'

const TAGS = ['日常', '家人', '在路上', '厨房', '读书']

/** Two years of a life, newest first. */
const drafts: Draft[] = [
  {
    at: '2h',
    title: '早餐店的阿姨记住我了',
    text: '今天刚排到窗口，阿姨头也没抬：“吐司烤焦一点，蛋要溏心，对吧？”\n在这座城市住了六年，被人记住口味，比收到快递还高兴。',
    photos: ['breakfast'],
    tags: ['日常', '厨房'],
    spot: '南头古城',
  },
  {
    at: '1d 22:40',
    title: '睡前抄下的一段',
    text: '“所谓故乡，就是祖先漂泊的最后一站。”\n想起爸爸总说，我们家原来也不是杭州人。下次回去要问问他，爷爷是从哪里坐船来的。',
    tags: ['读书', '家人'],
    isFeatured: true,
  },
  {
    at: '3d 18:52',
    title: '在深圳湾等到了粉色的天',
    text: '下班没直接回家，沿着栈道走到日落剧场。旁边的小男孩问妈妈：“太阳下班以后去哪里？”\n妈妈想了很久，说：“去别人那里上班。”\n我决定把这个答案记一辈子。',
    photos: ['sea-dusk', 'city-bay', 'harbour-ferry'],
    tags: ['在路上'],
    topics: ['海边日落', '城市漫步'],
    spot: '深圳湾公园',
    isPublic: true,
  },
  {
    at: '5d 20:15',
    title: '第三次熬汤面，终于对了',
    text: '秘诀是小火，和不看手机。\n\n骨头先焯水，冷水下锅，滚了就转最小的火，面上只准冒一点点泡。三个小时，中间别掀盖子，掀一次，香味就少一分。溏心蛋煮六分半，过冰水。\n\n一个人吃了两碗。',
    photos: ['noodles'],
    tags: ['厨房'],
    topics: ['一日三餐'],
    isPublic: true,
  },
  { at: '8d 07:36', photos: ['cat-sofa'], tags: ['日常'] },
  {
    at: '12d 21:08',
    title: '和爸爸打了一个小时电话',
    text: '前五十分钟在讲他新买的鱼竿，最后十分钟他突然说：“你小时候写的日记我都收着呢，纸有点黄了，我拿塑料皮包好了。”\n我说那你别偷看。他说早看完了，写得挺好，就是错别字多。',
    tags: ['家人'],
    isFeatured: true,
  },
  { at: '16d 17:45', text: '风很大，只想把这一刻原样留下来。', video: {}, tags: ['在路上'] },
  {
    at: '21d 12:00',
    title: '部门搬家，翻出入职第一天的工牌',
    text: '照片上的我头发好短，表情像来参加考试。\n工位从靠门换到了靠窗，抽屉里攒了四支没水的笔、一包过期的润喉糖，还有一张大家写满字的生日卡。',
    photos: ['diary'],
    tags: ['日常'],
  },
  {
    at: '21d 12:00',
    text: '新工位的第一顿午饭。窗外能看到一小块海，蓝得很认真。',
    photos: ['fruit'],
    tags: ['日常'],
  },
  {
    at: '29d 06:50',
    title: '五公里，没有停下来走',
    text: '用时三十八分钟。被一位推着婴儿车的爸爸超过了两次。\n周岩说慢一点没关系，能聊天的速度才跑得久。可是我根本喘得没法聊天。',
    photos: ['running-shoes'],
    tags: ['日常'],
    topics: ['慢跑俱乐部'],
    spot: '深圳湾公园',
    isPublic: true,
  },
  {
    at: '40d 15:20',
    title: '图书馆三楼靠窗第二个座位',
    text: '下雨天的周六。隔壁阿婆在抄菜谱，一笔一画，抄完还给封面贴了贴纸。\n借了三本，照例只看完了最薄的那本。',
    photos: ['library', 'rainy-window'],
    tags: ['读书'],
  },
  {
    at: '05-12 20:10',
    title: '又长大一岁',
    text: '爸爸寄来的长寿面快递了三天，面有点碎。他在盒子里夹了张纸条：“碎碎平安。”\n许的愿望不能说，但和去年一样。',
    photos: ['birthday-cake', 'flowers'],
    tags: ['家人'],
    isFeatured: true,
  },
  {
    at: '10-05 21:30',
    title: '五天四夜，从山里走到海边',
    text: FIVE_DAYS,
    photos: [
      'train-window',
      'terraces',
      'mountain-path',
      'rainbow',
      'river-raft',
      'camping',
      'night-market',
      'lighthouse',
      'beach-day',
    ],
    tags: ['在路上'],
    topics: ['旅行碎片'],
    spot: '大鹏所城',
    isPublic: true,
    isFeatured: true,
  },
  {
    at: '04-04 10:05',
    title: '陪爸爸上山看奶奶',
    text: '路上采了一把野杜鹃。爸爸擦碑的时候跟奶奶说：“小满也来了，没瘦。”\n下山在龙井村喝了杯新茶，他把第一泡倒在了门口的石阶上。',
    photos: ['tea'],
    tags: ['家人'],
    spot: '龙井村',
  },
  {
    at: '03-26 16:40',
    text: '湖边的樱花先开了，远处山顶的雪还没化。船夫说，一年里就这几天，冬天和春天能碰上面。',
    photos: ['cherry-blossom'],
    tags: ['日常'],
  },
  {
    at: '02-20 19:00',
    title: '爸爸包包子，我负责捏丑的',
    text: '他包的十八个褶，像开了一朵花；我包的像没睡醒。上笼以后破了六个，全是我的。\n爸爸把破的都夹到自己碗里，说露馅的好，一看就知道吃的是什么。',
    photos: ['dumplings', 'new-year'],
    tags: ['家人', '厨房'],
  },
  {
    at: '12-31 23:58',
    title: '这一年的最后两分钟',
    text: '今年做成的事：学会了熬汤面，跑了一次十公里，给爸爸写了四封信。\n没做成的事：早睡。\n就这样吧，挺好的。',
    photos: ['fireworks'],
    tags: ['日常'],
  },
  {
    at: '11-24 14:30',
    title: '为了一条路，多坐了两站',
    text: '公交报站的时候看到窗外一片金黄，没忍住就下了车。踩上去沙沙响，像走在一袋薯片上。',
    photos: ['ginkgo-road'],
    tags: ['在路上'],
    spot: '五道营胡同',
  },
  {
    at: '09-18 21:15',
    text: '月亮好圆。给爸爸发过去，他回了一张他那边的，几乎一模一样，只是他的月饼比我的少了一块。',
    photos: ['autumn-moon'],
    tags: ['家人'],
  },
  {
    at: '07-09 09:20',
    title: '赶在下雨前看了荷花',
    text: '六点半到的，荷叶上还有露水。爸爸说拍照别总拍花，拍拍看花的人。\n于是有了这张：他背着手，站在桥上，像在检阅。',
    photos: ['lotus-pond', 'pavilion'],
    tags: ['家人'],
    spot: '西湖·曲院风荷',
  },
  {
    at: '06-14 22:00 -1',
    title: '小雨的婚礼',
    text: '上大学时我们说好，谁先结婚，另一个要上台念一段最丢脸的日记。\n我念了她大二暗恋篮球队长的那篇。新郎就是那个队长，他听得比谁都认真。',
    photos: ['wedding'],
    tags: ['日常'],
  },
  {
    at: '05-12 23:10 -1',
    title: '二十几岁的最后几个生日之一',
    text: '加班到九点，同事们把灯关了推出蛋糕。蜡烛插歪了，歌也唱跑了，我哭得很小声，应该没人发现。',
    photos: ['birthday-cake'],
    tags: ['日常'],
  },
  {
    at: '04-20 11:00 -1',
    title: '读完《呼兰河传》',
    text: '“花开了，就像花睡醒了似的。鸟飞了，就像鸟上天了似的。”\n小时候在外婆家的院子，也是这样的。那时候以为院子就是世界，现在走了很远，想回去的地方还是院子。',
    tags: ['读书'],
  },
  {
    at: '02-08 08:15 -1',
    text: '第一次看见没有脚印的雪地，站了很久，不忍心走进去。',
    photos: ['snow-village'],
    tags: ['在路上'],
  },
  {
    at: '680d 20:45',
    title: '学会了一道新菜：番茄炒蛋',
    text: '别笑。先放糖还是先放盐，我和周岩争了一晚上。最后各炒一盘，两盘都吃光了，没有结论。',
    tags: ['厨房'],
  },
  {
    at: '732d 21:00',
    title: '第一篇',
    text: '从今天开始，把日子写下来。\n不一定每天都有大事。今天的大事是：下班路上，有人在天桥上拉二胡，拉的是《茉莉花》。我站着听完了。',
    photos: ['photo-album'],
    tags: ['日常'],
  },
]

export function xiaoman(state: State, context: SeedContext): void {
  TAGS.forEach((name, position) =>
    state.tags.add({ ...blankTag, id: `tag-${position + 1}`, owner: XIAOMAN, name, position }),
  )
  drafts.forEach((draft, index) =>
    addMoment(state, context, XIAOMAN, `moment-xiaoman-${drafts.length - index}`, draft),
  )
}
