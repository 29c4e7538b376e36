import { putPicture } from '../calls/objects'
import type { State } from '../records/state'
import type { SeedContext } from './context'

const DAY = 24 * 3600

// name, what it is about, picture, days since it began, reads
const TOPICS = `
一日三餐|认真吃饭的人，运气不会太差。晒晒你今天的饭桌。|breakfast|610|48210
城市漫步|没有目的地地走一走，把拐角处的小发现带回来。|old-street|540|39107
老照片的故事|每张旧照片背后，都有一个还没讲完的人。|photo-album|702|31876
爸妈的手艺|他们不说爱，只问你吃饱了没有。|dumplings|480|28943
骑行日记|风从耳边过去，烦恼就追不上了。|mountain-path|355|21430
我家有猫|主子今天又做了什么？|cat-sofa|590|45012
写给未来的信|一年后、十年后，你想对谁说些什么？|diary|221|17655
第一次当父母|手忙脚乱的日子，过后都是糖。|baby-feet|168|15872
读书笔记|抄一句喜欢的话，说说它在哪一刻打动了你。|night-reading|430|19984
深夜食堂|夜里十一点以后，胃比心诚实。|noodles|390|26318
旅行碎片|不写攻略，只写那个忘不掉的瞬间。|train-window|655|34760
今天的云|抬头三秒钟，拍下来。|airplane-window|142|12093
慢跑俱乐部|跑得慢没关系，我们等你。|running-shoes|276|14407
小店老板说|开店的人，每天都在听故事。|cafe|198|11250
海边日落|在海边收集一百次日落。|sea-dusk|505|23981
阳台种菜|一平方米的春天，也够吃一顿。|flowers|127|8764
茶与闲话|一壶茶，坐下来慢慢说。|tea|333|9320
故乡味道|离家越远，记得越清楚的那一口。|hot-pot|468|20115
毕业这一年|走出校门的第一个三百六十五天。|graduation|96|7541
音乐陪我|那首单曲循环的歌，和那段日子。|guitar|247|10876
租房改造|房子是租的，日子是自己的。|balcony|183|13698
周末去哪儿|把两天过成一个小假期。|camping|415|18832
手写信|字慢一点，心意就重一点。|library|74|5219
坚持100天|一件小事，做一百天，看看会怎样。|sunflowers|51|6903
`

export function topics(state: State, context: SeedContext): void {
  TOPICS.trim()
    .split('\n')
    .forEach((line, index) => {
      const [name = '', desc = '', picture = '', days, reads] = line.split('|')
      const id = `topic-${index + 1}`
      state.topics.add({
        id,
        name,
        desc,
        icon_url: putPicture(state, context, id, `topic:${index + 1}`),
        image_url: putPicture(state, context, id, picture),
        hot_value: Number(reads) * 3,
        read_count: Number(reads),
        created_at: context.now - Number(days) * DAY,
      })
    })
}
