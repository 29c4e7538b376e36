import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { pause } from '@/kit/pause'
import { open, runPages, service } from '@/testing/pages'
import { useStoryDetail } from './useStoryDetail'

let detail: ReturnType<typeof useStoryDetail>
const page = defineComponent(() => {
  detail = useStoryDetail()
  return () => h('p')
})
const answer = (id: string, is_public: boolean) => ({ moment: { id, is_public } })

test('an answer that was asked for before the user made the story private is asked for again', async () => {
  await runPages({ page }, ['other'])
  await open('/page')
  service.answers.moment = answer('7', true)
  await detail.open('7')
  service.answers.moment = pause(200).then(() => answer('7', true))
  const loading = detail.load()
  await pause(50)
  detail.story.value = { ...detail.story.value!, is_public: false }
  service.answers.moment = answer('7', false)
  await loading
  expect(detail.story.value?.is_public).toBe(false)
})
