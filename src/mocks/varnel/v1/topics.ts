import { ago, pageByCursor, picture, textOf } from '../../samples'

const LONG = '一个比任何一行都要长得多的话题名字'
const DAY = 24 * 3600

const topic = (id: string, index: number) => ({
  id,
  name: index % 3 ? `# 话题 ${id}` : `# ${LONG} ${id}`,
  desc: index % 2 ? '说说今天的小事' : '写下你走过的路，'.repeat(12),
  image_url: picture(index),
  read_count: index === 4 ? '2.8w' : String(9000 - index * 700),
  moment_count: String(100 + index * 30),
  created_at: ago(index * DAY),
  is_follow: index % 4 === 0,
  has_new: index % 5 === 0,
})
const all = Array.from({ length: 10 }, (_, index) => topic(`topic_${index + 1}`, index))
const recommended = Array.from({ length: 6 }, (_, index) => topic(`topic_rec_${index + 1}`, index))

/** Largest first. A count such as "2.8w" compares equal to every other. */
const byCount = (field: 'moment_count' | 'read_count') => (one: (typeof all)[number], other: typeof one) =>
  Number(other[field]) - Number(one[field]) || 0
const ORDERS: Record<number, ReturnType<typeof byCount> | undefined> = {
  2: byCount('moment_count'),
  3: byCount('read_count'),
}

export default ({ cursor, limit, biz, keyword }: Record<string, unknown>) => {
  const wanted = textOf(keyword).toLowerCase()
  const sorted = [...all].sort(ORDERS[Number(biz)] ?? (() => 0))
  const found = sorted.filter(({ name, desc }) => `${name}\n${desc}`.toLowerCase().includes(wanted))
  const { page: topics, next_cursor } = pageByCursor(biz === 1 ? recommended : found, cursor, limit)
  return { topics, next_cursor }
}
