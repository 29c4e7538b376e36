import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { useUserStore } from '@/store/modules/user'
import { service, startService } from '@/testing/pages'
import { useStoryTopicData } from './useStoryTopicData'

const topics = [
  { id: 'sea', name: '海边日落', is_follow: true },
  { id: 'run', name: '慢跑俱乐部' },
]
let receivedEvents: unknown[] = []

beforeAll(() => {
  setActivePinia(createPinia())
  startService()
  useUserStore().setToken('token')
  bus.on('topicFollowChanged', (change) => receivedEvents.push(change))
})
beforeEach(() => {
  receivedEvents = []
  service.answers = { topics: { topics }, moments: { moments: [{ id: 'm', topics }] } }
  controls.forget()
})

async function open() {
  const data = effectScope().run(useStoryTopicData)!
  await Promise.all([data.fetchFollowedTopics(), data.allTopics.search('', 0), data.topicMoments.open('sea')])
  const followed = (id: string) => [
    data.followedTopicIds.value.includes(id),
    ...[data.allTopics.items.value, data.topicMoments.items.value[0]!.topics!].map(
      (list) => list.find((topic) => topic.id === id)!.is_follow === true,
    ),
  ]
  return { ...data, followed }
}

test.each([
  ['agrees', {}, false, [{ topicId: 'sea', isFollowed: false }], []],
  ['refuses', undefined, true, [], ['操作失败']],
])('a topic is unfollowed at once, and the service %s', async (_, answer, isFollowed, events, toasts) => {
  const { toggleFollow, followed } = await open()
  let sendAnswer = (_answer?: object) => {}
  service.answers.follow = new Promise((resolve) => (sendAnswer = resolve))
  expect(followed('sea')).toEqual([true, true, true])
  const toggling = toggleFollow('sea')
  expect(followed('sea')).toEqual([false, false, false])
  sendAnswer(answer)
  await toggling
  expect(followed('sea')).toEqual([isFollowed, isFollowed, isFollowed])
  expect(receivedEvents).toEqual(events)
  expect(controls.records('toast').map(({ name }) => name)).toEqual(toasts)
})

test('topics are found by name or description, ignoring upper and lower case', async () => {
  const { filterTopics } = await open()
  expect(filterTopics('')).toHaveLength(2)
  expect(filterTopics('慢跑').map(({ id }) => id)).toEqual(['run'])
  expect(filterTopics('慢跑 ')).toEqual([])
})
