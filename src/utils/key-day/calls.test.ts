import { KEY_DAY_AI_STATUS } from '@contract/key-days'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { setConfig } from '../request'
import { publishKeyDay } from './calls'

const LOST = { code: 0, message: '' }
/** What the service is reading. */
let waiting: { id: string; ai_status: number }[]
let hasLine: boolean
let doesArrive: boolean
let doesLineBreak: boolean
beforeEach(() => {
  setActivePinia(createPinia())
  waiting = [{ id: 'earlier', ai_status: KEY_DAY_AI_STATUS.ANALYZING }]
  hasLine = doesArrive = true
  doesLineBreak = false
  setConfig({
    baseUrl: '',
    useMock: true,
    mockAdapter: async (url) => {
      if (!url.endsWith('publish')) return hasLine ? { code: 200, data: { key_days: waiting } } : LOST
      if (doesArrive) waiting = [...waiting, { id: `new ${waiting.length}`, ai_status: 3 }]
      hasLine = !doesLineBreak
      return LOST
    },
    getToken: () => 'token',
    getSession: () => 0,
    onUnauthorized: () => {},
  })
})
const send = async (text: string) => (await publishKeyDay({ text, is_private: 0 }))[1]?.id

test('a sentence whose answer was lost is found, and no other one is taken for it', async () => {
  expect(await send('明天开会')).toBe('new 1')
  doesArrive = false
  expect(await send('后天开会')).toBeUndefined()
})

test('a sentence that could not be looked for is not sent twice', async () => {
  doesLineBreak = true
  expect(await send('周四交电费')).toBeUndefined()
  expect(await send('周四交电费')).toBeUndefined()
  hasLine = true
  expect(await send('周四交电费')).toBe('new 1')
  expect(waiting).toHaveLength(2)
})
