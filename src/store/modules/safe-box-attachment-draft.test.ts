import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { bus } from '@/kit/bus'
import { startService } from '@/testing/pages'
import { getConfig, setConfig } from '@/utils/request'
import { newRecord } from '@/utils/upload-task'
import { useUploadTaskStore } from './native-upload-engine-store'
import { useSafeBoxAttachmentDraftStore } from './safe-box-attachment-draft'
import { useUserStore } from './user'

const file = (id: string) => ({
  id,
  type: 'file' as const,
  url: `_doc/${id}.pdf`,
  name: `${id}.PDF`,
  size: 7,
})
const passport = { safeBoxFileId: '', safeBoxFileTitle: '护照' }

/** Received attachments, as "item: address". */
let received: string[]
let code: number
let store: ReturnType<typeof useSafeBoxAttachmentDraftStore>

beforeEach(() => {
  setActivePinia(createPinia())
  received = []
  code = 200
  startService()
  setConfig({
    ...getConfig(),
    mockAdapter: (_, data) => {
      const { id, file } = data as { id: string; file: { url: string; ext: string } }
      received.push(`${id}: ${file.url} ${file.ext}`)
      return { code, data: {}, message: '存不下了' }
    },
  })
  useUserStore().$patch({ token: 'token', userInfo: { id: 'owner' } })
  store = useSafeBoxAttachmentDraftStore()
})

async function endUpload(taskId: string) {
  const { tasks } = useUploadTaskStore()
  const url = `https://storage/${taskId}`
  tasks[taskId] = { ...newRecord({ taskId }, 'owner'), state: 'success', url }
  bus.emit('tos-upload-task-terminal', { taskId, state: 'success', url, errorCode: '', errorMessage: '' })
  await nextTick()
}

test('a file is attached once, whichever comes last: its upload or its vault item', async () => {
  store.addDrafts([file('early'), file('late')], passport)
  await endUpload('early')
  expect(received).toEqual([])
  store.addDrafts([file('early'), file('late')], { ...passport, safeBoxFileId: 'item' })
  void store.attachAll()
  await expect.poll(() => received).toEqual(['item: https://storage/early pdf'])
  await endUpload('late')
  await expect.poll(() => received.length).toBe(2)
  await expect.poll(() => Object.keys(store.drafts)).toEqual([])
  await store.attachAll()
  expect(received).toHaveLength(2)
})

test('a refused file is shown and tried again; the files of a deleted item are given up', async () => {
  code = 0
  store.addDrafts([file('a')], { ...passport, safeBoxFileId: 'item' })
  await endUpload('a')
  await expect.poll(() => store.failedFiles).toMatchObject([{ errorMessage: '网络开小差了' }])
  code = 500
  await store.attachAll()
  await expect.poll(() => store.failedFiles).toMatchObject([{ fileName: 'a.PDF', errorMessage: '存不下了' }])
  store.dismissFailedFiles(['a'])
  expect(store.failedFiles).toEqual([])
  code = 404
  await store.attachAll()
  expect(store.drafts).toEqual({})
})

test("another user neither sees nor attaches the owner's files", async () => {
  store.addDrafts([file('a')], { ...passport, safeBoxFileId: 'item' })
  useUserStore().$patch({ userInfo: { id: 'other' } })
  await endUpload('a')
  expect([received, store.failedFiles, store.draftsOf('item')]).toEqual([[], [], []])
  useUserStore().$patch({ userInfo: { id: 'owner' } })
  await store.attachAll()
  expect(received).toHaveLength(1)
})
