import '@/kit/stand-ins'
import { beforeEach, expect, test } from 'vitest'
import { createApp, effectScope, nextTick, ref } from 'vue'
import { controls } from '@/kit/controls'
import { files } from '@/kit/files'
import { createStores } from '@/store'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { service, startService, toasts } from '@/testing/pages'
import type { UploadMediaItem } from '@/utils/upload-media-item'
import { useTosUploader } from './useTosUploader'

const ENGINE = 'native-upload-engine'
const URL = 'https://storage.example/a.jpg'
const FIELDS = ['endpoint', 'region', 'access_key', 'secret_key', 'security_token', 'bucket']

beforeEach(() => {
  controls.reset()
  controls.forget()
  createApp({}).use(createStores())
  startService()
  service.answers = { tmp_key: Object.fromEntries(FIELDS.map((field) => [field, field])) }
  controls.set(`${ENGINE}.startTasks`, { answer: { success: true } })
})

const callsOf = (method: string) =>
  controls
    .records('call')
    .filter(({ name }) => name === `${ENGINE}.${method}`)
    .map(({ detail }) => JSON.parse((detail as [string])[0]) as object)

const upload = (items: UploadMediaItem[], options = {}) => {
  const list = ref(items)
  return { list, uploader: effectScope().run(() => useTosUploader(list, options))! }
}

test('a new local file is uploaded once, a stored one not at all', async () => {
  const { list, uploader } = upload([{ id: 'stored', type: 'image', url: URL }])
  await nextTick()
  expect([uploader.getUploadStatus('stored'), uploader.getRemoteUrl('stored')]).toEqual(['success', URL])

  const url = await files.add('_doc', new File(['dear you'], 'letter.txt', { type: 'text/plain' }))
  list.value.push({ id: 'letter', type: 'file', url })
  await expect.poll(() => callsOf('startTasks')).toHaveLength(1)
  list.value[1]!.name = 'new name'
  await uploader.uploadItems(list.value)
  expect(callsOf('createTasksFromUris')).toMatchObject([{ uris: [{ uri: url, clientTaskId: 'letter' }] }])

  const payload = { taskId: 'letter', state: 'success', url: URL }
  await expect
    .poll(() => {
      controls.raise('nativeEvent', { name: 'native-upload-complete', payload })
      return uploader.getUploadStatus('letter')
    })
    .toBe('success')
  expect(uploader.getRemoteUrl('letter')).toBe(URL)
  await uploader.uploadItems(list.value)
  expect(callsOf('startTasks')).toHaveLength(1)
})

test('a file that is too large fails with a reason, and the others go on', async () => {
  const created = [{ taskId: 'small' }]
  controls.set(`${ENGINE}.createTasksFromUris`, {
    answer: { success: true, tasks: created, skippedBySize: 1 },
  })
  const { uploader } = upload(['small', 'large'].map((id) => ({ id, type: 'video', url: `_doc/${id}.mp4` })))
  await expect.poll(toasts).toEqual(['文件不能超过500MB'])
  expect(uploader.getTask('large')).toMatchObject({ state: 'error', errorCode: 'FILE_TOO_LARGE' })
  expect(callsOf('startTasks')).toMatchObject([{ taskIds: ['small'] }])
})

test('a file of the vault never goes to the ordinary storage, whoever has forgotten to say so', async () => {
  const file = (id: string) => ({ id, type: 'file' as const, url: `_doc/${id}.txt` })
  const tasks = [{ taskId: 'will' }, { taskId: 'deed' }]
  controls.set(`${ENGINE}.createTasksFromUris`, { answer: { success: true, tasks } })
  upload([{ ...file('will'), isKms: true }])
  await expect.poll(() => callsOf('startTasks')).toMatchObject([{ tasks: [{ taskId: 'will', isKms: true }] }])

  controls.forget()
  useUploadTaskStore().registerNativeEngineTasks([{ taskId: 'deed' }])
  const { uploader } = upload([], { isKms: true })
  await uploader.uploadItems([file('deed')])
  expect(callsOf('startTasks')).toMatchObject([{ tasks: [{ taskId: 'deed', isKms: true }] }])
})
