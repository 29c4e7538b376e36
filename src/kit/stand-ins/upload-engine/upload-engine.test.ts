import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { files } from '../../files'
import { nativeEvents } from '../../plugins'
import { type TaskSnapshot, uploadEngine } from './index'

const STORAGE = `${location.origin}/played-storage`
const credential = { endpoint: STORAGE, accessKey: 'key', securityToken: 'token', bucket: 'b' }

interface Paused {
  requestId: string
  request: { method: string; url: string; headers: Record<string, string> }
}

/** What the played storage answers next; without an answer it lets the sender wait. */
let answers: (string | undefined)[] = []
let received: Paused['request'][] = []

async function play({ requestId, request }: Paused): Promise<void> {
  received.push(request)
  const code = answers.shift()
  if (code === undefined) return
  await cdp().send('Fetch.fulfillRequest', {
    requestId,
    responseCode: code ? 403 : 200,
    body: btoa(code ? JSON.stringify({ Code: code }) : ''),
  })
}

const told: TaskSnapshot[] = []
const listen = (task: unknown) => void told.push(task as TaskSnapshot)
const EVENTS = ['state', 'complete', 'error', 'cancelled'].map((event) => `native-upload-${event}`)
const states = () => told.map(({ state, errorCode = '' }) => `${state} ${errorCode}`.trim())

beforeEach(async () => {
  answers = []
  received = []
  told.length = 0
  for (const event of EVENTS) nativeEvents()!.addEventListener!(event, listen)
  // Awaited first: two calls at once would each open a session, and only one of them hears.
  await cdp().send('Fetch.enable', { patterns: [{ urlPattern: `${STORAGE}/*` }] })
  cdp().on('Fetch.requestPaused', play)
})
afterEach(async () => {
  for (const event of EVENTS) nativeEvents()!.removeEventListener!(event, listen)
  cdp().off('Fetch.requestPaused', play)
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

test('an upload that the storage refused is sent again with a new credential', async () => {
  await createTask('photo', await picture())
  answers = ['ExpiredToken', '']
  await start('photo', 'files/a.jpg')
  await vi.waitFor(() => expect(states().at(-1)).toBe('error ExpiredToken'))
  await start('photo', 'files/a.jpg')
  await vi.waitFor(() => expect(states().at(-1)).toBe('success'))
  expect(told.at(-1)).toMatchObject({ url: `${STORAGE}/files/a.jpg`, progress: 100, retryable: false })
  expect(received.map(({ method, headers }) => [method, headers['content-type']])).toEqual([
    ['PUT', 'image/jpeg'],
    ['PUT', 'image/jpeg'],
  ])
})

test('an upload cut off by the end of the program says so in the next run and keeps its bytes', async () => {
  const source = await createTask('letter', new Blob(['dear you']))
  await start('letter', 'files/letter.bin')
  await vi.waitFor(() => expect(received).toHaveLength(1))

  told.length = 0
  const nextRun = './tasks.ts?next-run'
  const { snapshot } = (await import(/* @vite-ignore */ nextRun)) as typeof import('./tasks')
  const letter = snapshot().tasks.find(({ taskId }) => taskId === 'letter')
  expect(letter).toMatchObject({ state: 'error', errorCode: 'INTERRUPTED', retryable: true })
  await vi.waitFor(() => expect(states()).toEqual(['error INTERRUPTED']))
  expect(await (await files.read(source)).text()).toBe('dear you')
  await new Promise((answer) => engine.cancelTask('letter', answer))
})

test('a file that is gone fails its upload; the cleaning leaves what is not ours', async () => {
  const source = await createTask('gone', new Blob(['x']))
  await files.remove(source)
  await start('gone', 'files/gone.bin')
  await vi.waitFor(() => expect(states().at(-1)).toBe('error file_not_found'))
  await ask('createTasksFromUris', { uris: [{ uri: `${location.origin}/album.jpg`, clientTaskId: 'album' }] })
  expect(await ask('cleanupSourceFiles', { taskIds: ['album'] })).toMatchObject({
    deletedCount: 0,
    tasks: [{ taskId: 'album', skipped: true, reason: 'not_owned' }],
  })
})
