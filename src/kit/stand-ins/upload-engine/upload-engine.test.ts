import type { TaskSnapshot } from '@contract/shell'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { files } from '../../files'
import { nativeEvents } from '../../plugins'
import { uploadEngine } from './index'

const STORAGE = `${location.origin}/simulated-storage`
const credential = { endpoint: STORAGE, accessKey: 'key', securityToken: 'token', bucket: 'b' }

interface PausedRequest {
  requestId: string
  request: { method: string; url: string; headers: Record<string, string> }
}

/** The next answers of the simulated storage. Without an answer a request waits. */
let answers: (string | undefined)[] = []
let received: PausedRequest['request'][] = []

async function answerRequest({ requestId, request }: PausedRequest): Promise<void> {
  received.push(request)
  const code = answers.shift()
  if (code === undefined) return
  await cdp().send('Fetch.fulfillRequest', {
    requestId,
    responseCode: code ? 403 : 200,
    body: btoa(code ? JSON.stringify({ Code: code }) : ''),
  })
}

const events: TaskSnapshot[] = []
const listen = (task: unknown) => void events.push(task as TaskSnapshot)
const EVENTS = (['state', 'complete', 'error', 'cancelled'] as const).map(
  (event) => `native-upload-${event}` as const,
)
const states = () => events.map(({ state, errorCode = '' }) => `${state} ${errorCode}`.trim())

beforeEach(async () => {
  answers = []
  received = []
  events.length = 0
  for (const event of EVENTS) nativeEvents()!.addEventListener!(event, listen)
  // Await this first: two calls at once would each open a session, and only one would get the events.
  await cdp().send('Fetch.enable', { patterns: [{ urlPattern: `${STORAGE}/*` }] })
  cdp().on('Fetch.requestPaused', answerRequest)
})
afterEach(async () => {
  for (const event of EVENTS) nativeEvents()!.removeEventListener!(event, listen)
  cdp().off('Fetch.requestPaused', answerRequest)
  await cdp().send('Fetch.disable')
})

const engine = uploadEngine()
const ask = (method: 'createTasksFromUris' | 'startTasks' | 'cleanupSourceFiles', request: object) =>
  new Promise((answer) => engine[method](JSON.stringify(request), answer))

async function createTask(taskId: string, content: Blob): Promise<string> {
  const uri = await files.add('_doc', content)
  await ask('createTasksFromUris', { uris: [{ uri, clientTaskId: taskId }] })
  return uri
}

const start = (taskId: string, objectKey: string) =>
  ask('startTasks', { ...credential, taskIds: [taskId], tasks: [{ taskId, objectKey }] })

async function picture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(20, 10)
  canvas.getContext('2d')
  return canvas.convertToBlob({ type: 'image/png' })
}

test('a refused upload can be sent again with a new credential', async () => {
  await createTask('photo', await picture())
  answers = ['ExpiredToken', '']
  await start('photo', 'files/a.jpg')
  await vi.waitFor(() => expect(states().at(-1)).toBe('error ExpiredToken'), 10_000)
  await start('photo', 'files/a.jpg')
  await vi.waitFor(() => expect(states().at(-1)).toBe('success'), 10_000)
  expect(events.at(-1)).toMatchObject({ url: `${STORAGE}/files/a.jpg`, progress: 100, retryable: false })
  expect(received.map(({ method, headers }) => [method, headers['content-type']])).toEqual([
    ['PUT', 'image/jpeg'],
    ['PUT', 'image/jpeg'],
  ])
})

test('an upload interrupted by the end of the program is reported in the next run and keeps its file', async () => {
  const source = await createTask('letter', new Blob(['dear you']))
  await start('letter', 'files/letter.bin')
  await vi.waitFor(() => expect(received).toHaveLength(1), 10_000)

  events.length = 0
  const nextRun = './tasks.ts?next-run'
  const { snapshot } = (await import(/* @vite-ignore */ nextRun)) as typeof import('./tasks')
  const letter = snapshot().tasks.find(({ taskId }) => taskId === 'letter')
  expect(letter).toMatchObject({ state: 'error', errorCode: 'UPLOAD_INTERRUPTED', retryable: true })
  await vi.waitFor(() => expect(states()).toEqual(['error UPLOAD_INTERRUPTED']), 10_000)
  expect(await (await files.read(source)).text()).toBe('dear you')
  await new Promise((answer) => engine.cancelTask('letter', answer))
})

test('the upload of a missing file fails; cleaning up deletes only copies made by the app', async () => {
  const source = await createTask('gone', new Blob(['x']))
  await files.remove(source)
  await start('gone', 'files/gone.bin')
  await vi.waitFor(() => expect(states().at(-1)).toBe('error file_not_found'), 10_000)
  await ask('createTasksFromUris', { uris: [{ uri: `${location.origin}/album.jpg`, clientTaskId: 'album' }] })
  expect(await ask('cleanupSourceFiles', { taskIds: ['album'] })).toMatchObject({
    deletedCount: 0,
    tasks: [{ taskId: 'album', skipped: true, reason: 'not_owned' }],
  })
})
