import { KEY_DAY_AI_STATUS } from '@contract/key-days'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { setConfig } from '../request'
import { publishKeyDay } from './calls'

const LOST = { code: 0, message: '' }
/** What the service is reading. */
let waiting: { id: string; ai_status: number; title?: string }[]
let count = 0
let hasLine: boolean
let doesArrive: boolean
let doesLineBreak: boolean
beforeEach(async () => {
  setActivePinia(createPinia())
  waiting = [{ id: 'earlier', ai_status: KEY_DAY_AI_STATUS.ANALYZING }]
  hasLine = doesArrive = true
  doesLineBreak = false
  setConfig({
    baseUrl: '',
    useMock: true,
    mockAdapter: async (url) => {
      if (!url.endsWith('publish')) return hasLine ? { code: 200, data: { key_days: waiting } } : LOST
      if (doesArrive) waiting = [...waiting, { id: `new ${++count}`, ai_status: 3 }]
      hasLine = !doesLineBreak
      return LOST
    },
    getToken: () => 'token',
    getSession: () => 0,
    onUnauthorized: () => {},
  })
})
const send = async (text: string, is_private: 0 | 1 = 0) => (await publishKeyDay({ text, is_private }))[1]?.id

test('a sentence whose answer was lost is found, and no other one is taken for it', async () => {
  expect(await send('明天开会')).toMatch('new')
  doesArrive = false
  expect(await send('后天开会')).toBeUndefined()
})

test('a sentence that could not be looked for is not sent twice', async () => {
  doesLineBreak = true
  expect(await send('周四交电费')).toBeUndefined()
  expect(await send('周四交电费')).toBeUndefined()
  hasLine = true
  expect(await send('周四交电费')).toMatch('new')
  expect(waiting).toHaveLength(2)
})

test('a key day that was made otherwise meanwhile is not taken for a sentence that never arrived', async () => {
  doesArrive = false
  expect(await send('周六修自行车')).toBeUndefined()
  waiting = [...waiting, { id: 'by hand', ai_status: 0, title: '体检' }]
  expect(await send('周六修自行车')).toBeUndefined()
  doesArrive = true
  expect(await send('周六修自行车')).toMatch('new')
})

test('the same sentence for another list is another one', async () => {
  doesArrive = false
  doesLineBreak = true
  expect(await send('周五去看妈妈', 1)).toBeUndefined()
  hasLine = true
  doesLineBreak = false
  expect(await send('周五去看妈妈')).toBeUndefined()
  doesArrive = true
  expect(await send('周五去看妈妈')).toMatch('new')
})
