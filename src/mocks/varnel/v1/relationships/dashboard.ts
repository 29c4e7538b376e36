import { avatar } from '../../../samples'

const TRENDS = [
  ['rise', '轻微上升'],
  ['slight_decline', '轻微下降'],
  ['flat', '基本持平'],
  ['significant_decline', '下降明显'],
]
const person = (index: number) => ({
  ...{ id: String(index + 1), name: `朋友${index + 1}`, avatar: avatar(index), relation: '朋友' },
})

export default {
  recent_interactions: [0, 1, 2].map((index) => ({
    ...person(index),
    ...{ interaction_count: 28, latest_interaction_desc: '昨天一起吃了饭' },
  })),
  recent_interactions_total: 30,
  intimacy_trends: TRENDS.map(([trend_status, trend_text], index) => ({
    ...person(index),
    ...{ last_contact_text: `${index + 1}天前联系`, trend_status, trend_text },
  })),
}
