import '@/kit/stand-ins'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { createStores } from '@/store'
import { service, startService } from '@/testing/pages'
import type { NativeTaskSnapshot } from '@/utils/native-upload-engine'
import { type UploadTerminalEvent, useUploadTaskStore } from './native-upload-engine-store'
import { useUserStore } from './user'

const ENGINE = 'native-upload-engine'
const URL = 'https://storage.example/u/1.jpg'
const ends: UploadTerminalEvent[] = []
bus.on('tos-upload-task-terminal', (end) => ends.push(end))

let uploads: ReturnType<typeof useUploadTaskStore>
/** A new run of the program. */
function start(userId = 'me'): void {
  uploads?.$dispose()
  createApp({}).use(createStores())
  useUserStore().setUserInfo({ id: userId })
  uploads = useUploadTaskStore()
}
/** What the simulated engine holds. */
function hold(...tasks: NativeTaskSnapshot[]): void {
  controls.set(`${ENGINE}.getTaskSnapshot`, { answer: JSON.stringify({ tasks }) })
}
const report = (event: string, payload: NativeTaskSnapshot) =>
  controls.raise('nativeEvent', { name: `native-upload-${event}`, payload })
const states = () => ends.map(({ taskId, state }) => `${taskId} ${state}`)
const quiet = () => vi.advanceTimersByTimeAsync(5000)

beforeEach(() => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  startService()
  const credential = { endpoint: 'https://storage.example', region: 'r', bucket: 'b', object_key_prefix: 'u' }
  const secrets = { access_key: 'a', secret_key: 's', security_token: 't' }
  service.answers = { tmp_key: { ...credential, ...secrets } }
  controls.reset()
  controls.forget()
  controls.set(`${ENGINE}.startTasks`, { answer: '{"success":true}' })
  hold({ taskId: 'photo' }, { taskId: 'letter' })
  start()
  uploads.registerNativeEngineTasks([
    { taskId: 'photo', mediaType: 'image', fileName: 'a.png' },
    { taskId: 'letter', isKms: true, fileName: 'will.PDF' },
  ])
  ends.length = 0
  return () => vi.useRealTimers()
})

test('each end is announced once, whatever the engine repeats, and a new start ends anew', async () => {
  await uploads.startUploadTasks(['photo'])
  report('error', { taskId: 'photo', state: 'error' })
  report('error', { taskId: 'photo', state: 'error' })
  hold({ taskId: 'photo', state: 'error' })
  await uploads.syncTaskSnapshot()
  await quiet()
  report('progress', { taskId: 'photo', state: 'uploading', progress: 50 })
  expect(uploads.getTask('photo')).toMatchObject({ state: 'error', errorMessage: '上传失败', progress: 0 })
  expect(states()).toEqual(['photo error'])

  // The snapshot is asked for before the new start, and answered after it.
  controls.set(`${ENGINE}.getTaskSnapshot`, {
    answer: { tasks: [{ taskId: 'photo', state: 'error' }] },
    delay: 100,
  })
  const sync = uploads.syncTaskSnapshot()
  hold({ taskId: 'photo', state: 'error' })
  await uploads.startUploadTasks(['photo'])
  hold({ taskId: 'photo', state: 'uploading' })
  await vi.advanceTimersByTimeAsync(100)
  await sync
  expect(uploads.getTask('photo')!.state).toBe('waiting')
  report('complete', { taskId: 'photo', state: 'uploading', url: URL })
  report('error', { taskId: 'photo', state: 'error' })
  await quiet()
  expect(uploads.getTask('photo')).toMatchObject({ state: 'success', url: URL, progress: 100 })
  expect(states()).toEqual(['photo error', 'photo success'])
})

test('an end whose event was lost is found in the snapshot', async () => {
  await uploads.startUploadTasks(['photo'])
  hold({ taskId: 'photo', state: 'success', url: URL })
  await quiet()
  expect(states()).toEqual(['photo success'])
})

test('a file of the vault stays in the vault storage, also when it is sent again', async () => {
  await uploads.startUploadTasks(['photo', 'letter'])
  report('state', { taskId: 'letter', state: 'uploading', isKms: false })
  report('error', { taskId: 'letter', isKms: false })
  uploads.registerNativeEngineTasks([{ taskId: 'letter', fileName: 'will.PDF' }])
  await uploads.startUploadTasks(['letter'])
  const started = controls
    .records('call')
    .filter(({ name }) => name === `${ENGINE}.startTasks`)
    .flatMap(({ detail }) => (JSON.parse((detail as [string])[0]) as { tasks: object[] }).tasks)
  expect(started).toEqual([
    { taskId: 'letter', isKms: true, headers: {}, objectKey: expect.stringMatching(/^u\/[\da-f]{32}\.pdf$/) },
    { taskId: 'photo', isKms: false, headers: {}, objectKey: expect.stringMatching(/^u\/[\da-f]{32}\.jpg$/) },
    expect.objectContaining({ taskId: 'letter', isKms: true }),
  ])
})

test('what the end of the program broke off shows as failed; what has ended meanwhile is announced', async () => {
  await uploads.startUploadTasks(['photo', 'letter'])
  await nextTick()
  start()
  hold({ taskId: 'letter', state: 'success', url: URL })
  await uploads.syncTaskSnapshot()
  expect(uploads.getTask('photo')).toMatchObject({ state: 'error', errorCode: 'UPLOAD_INTERRUPTED' })
  await quiet()
  expect(states().sort()).toEqual(['letter success', 'photo error'])
  await nextTick()
  start()
  await uploads.syncTaskSnapshot()
  await quiet()
  expect(ends).toHaveLength(2)
})

test("another user neither sees nor starts the first one's uploads, and hears nothing of them", async () => {
  await uploads.startUploadTasks(['photo', 'letter'])
  await nextTick()
  start('other')
  hold({ taskId: 'letter', state: 'uploading' })
  await uploads.syncTaskSnapshot()
  report('complete', { taskId: 'letter', url: URL })
  await quiet()
  expect(uploads.getTask('photo')).toBeUndefined()
  controls.forget()
  // A page may still hold an item of the first user.
  uploads.registerNativeEngineTasks([{ taskId: 'photo' }])
  await uploads.startUploadTasks(['photo'])
  await uploads.disposeUploadTasks(['letter'])
  expect(controls.records('call')).toEqual([])
  expect(ends).toEqual([])

  await nextTick()
  start()
  await uploads.syncTaskSnapshot()
  await quiet()
  expect(uploads.getTask('letter')).toMatchObject({ state: 'success', url: URL })
  expect(states().sort()).toEqual(['letter success', 'photo error'])
})

test('a start without credential fails on the task, and the next tap sends it', async () => {
  const answer = service.answers.tmp_key
  service.answers.tmp_key = undefined
  const error = await uploads.startUploadTasks(['photo'])
  expect(uploads.getTask('photo')).toMatchObject({ state: 'error', errorMessage: error!.message })
  expect(states()).toEqual(['photo error'])
  service.answers.tmp_key = answer
  expect(await uploads.startUploadTasks(['photo'])).toBeUndefined()
  report('complete', { taskId: 'photo', url: URL })
  await quiet()
  expect(states()).toEqual(['photo error', 'photo success'])
})

test.each([
  ['was refused', { errorCode: 'AccessDenied', errorMessage: '没有权限 (403)' }, 'new'],
  ['found no network', { errorCode: 'NETWORK_ERROR', errorMessage: '网络连接失败' }, 'a'],
])('an upload that %s is sent again with the right credential', async (_, failure, accessKey) => {
  await uploads.startUploadTasks(['photo'])
  report('error', { taskId: 'photo', ...failure })
  service.answers.tmp_key = { ...(service.answers.tmp_key as object), access_key: 'new' }
  await uploads.startUploadTasks(['photo'])
  const { detail } = controls.records('call').findLast(({ name }) => name === `${ENGINE}.startTasks`)!
  expect(JSON.parse((detail as [string])[0])).toMatchObject({ accessKey })
})

test('a photo that the user removes while a group starts does not stop the others', async () => {
  const start = `${ENGINE}.startTasks`
  uploads.registerNativeEngineTasks([{ taskId: 'other', mediaType: 'image', fileName: 'b.png' }])
  hold({ taskId: 'photo' }, { taskId: 'other', state: 'waiting' })
  controls.set(start, { answer: { success: false, errorCode: 'INVALID_TASK_ID' }, delay: 5000 })
  const started = uploads.startUploadTasks(['photo', 'other'])
  await vi.advanceTimersByTimeAsync(200)
  controls.set(start, { answer: { success: true } })
  await uploads.disposeUploadTasks(['photo'])
  await vi.advanceTimersByTimeAsync(5000)
  expect(await started).toBeUndefined()
  expect(uploads.getTask('other')!.state).toBe('waiting')
})

test('files of a pick that died with the phone leave the engine at the next start, those chosen now stay', async () => {
  const disposals = () =>
    controls
      .records('call')
      .filter(({ name }) => name === `${ENGINE}.disposeTaskArtifacts`)
      .map(({ detail }) => JSON.parse((detail as [string])[0]) as object)
  hold({ taskId: 'photo' }, { taskId: 'stray' })
  await nextTick()
  start()
  controls.forget()
  controls.set(`${ENGINE}.pickAndCreateTasks`, { silent: true })
  void uploads.pickTasks({ mediaTypes: ['image'], sourceType: 'album' })
  await uploads.syncTaskSnapshot()
  expect(disposals()).toEqual([])

  start()
  await uploads.syncTaskSnapshot()
  expect(disposals()).toMatchObject([{ taskIds: ['stray'], cleanupSource: true }])
})
