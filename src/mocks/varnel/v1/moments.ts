import { generateMockMoments } from '../../generated-moments'
import { pageByCursor } from '../../samples'

const topicNames = [
  ...Array.from({ length: 10 }, (_, index) => `topic_${index + 1}`),
  ...Array.from({ length: 6 }, (_, index) => `topic_rec_${index + 1}`),
]
/** The same until the app starts again. */
const everywhere = generateMockMoments(30)
const cities = new Map(['长沙', '北京'].map((city) => [city, generateMockMoments(30, { city })]))
const topics = new Map(
  topicNames.map((topicId) => [
    topicId,
    generateMockMoments(15, { topicId, topicName: `# 话题 ${topicId}` }),
  ]),
)

function listFor({ topic_id: topicId, biz, city }: Record<string, unknown>) {
  if (topicId) return topics.get(String(topicId)) ?? generateMockMoments(10, { topicId: String(topicId) })
  if (biz !== 2 || !city) return everywhere
  return cities.get(String(city)) ?? generateMockMoments(20, { city: String(city) })
}

export default (request: Record<string, unknown>) => {
  const { page: moments, next_cursor } = pageByCursor(listFor(request), request.cursor, request.limit)
  return { moments, next_cursor }
}
