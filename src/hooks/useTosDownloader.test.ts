import '@/kit/stand-ins'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { effectScope } from 'vue'
import { controls } from '@/kit/controls'
import { files } from '@/kit/files'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { runPages, service } from '@/testing/pages'
import { addNativeEngineListeners } from '@/utils/native-upload-engine'
import { useTosDownloader } from './useTosDownloader'

const STORAGE = `${location.origin}/simulated-storage`
const CREDENTIAL = {
  endpoint: STORAGE,
  region: 'region',
  access_key: 'key',
  secret_key: 'secret',
  security_token: 'token',
  bucket: 'bucket',
}

/** The next answers of the simulated storage: a file, or the code of a refusal. Without an answer it stays silent. */
let answers: (number | 'file')[] = []
let requestCount = 0

async function answerRequest({ requestId }: { requestId: string }): Promise<void> {
  requestCount++
  const answer = answers.shift()
  if (!answer) return
  await cdp().send('Fetch.fulfillRequest', {
    requestId,
    responseCode: answer === 'file' ? 200 : answer,
    body: btoa(
      answer === 'file'
        ? 'dear you'
        : JSON.stringify({ Code: answer === 404 ? 'NoSuchKey' : 'ExpiredToken' }),
    ),
  })
}

beforeAll(async () => {
  // The events of the build's own engine come beside those of the phone's shell.
  window.mivraShell = { events: { addEventListener() {}, removeEventListener() {} } }
  await runPages({}, ['home'])
})

let isAnswering = false
afterAll(() => isAnswering && cdp().send('Fetch.disable'))

beforeEach(async () => {
  if (!isAnswering) {
    await cdp().send('Fetch.enable', { patterns: [{ urlPattern: `${STORAGE}/*` }] })
    cdp().on('Fetch.requestPaused', answerRequest)
    isAnswering = true
  }
  controls.reset()
  service.answers = { tmp_key: CREDENTIAL }
  service.calls = []
  answers = []
  requestCount = 0
})

const outcomeOf = (answer: Promise<string>) => answer.catch(({ message }: Error) => message)
const createDownloader = () => effectScope(true).run(useTosDownloader)!
const file = { objectKey: 'letters/1.pdf', taskId: 'letter', fileName: '../信: 给你.pdf' }
const report = (name: string, payload: object) =>
  controls.raise('nativeEvent', {
    name: `native-download-${name}`,
    payload: { taskId: 'letter', ...payload },
  })

test.each<[string, (number | 'file')[], string, requests: number]>([
  ['has expired once', [403, 'file'], 'dear you', 2],
  ['is refused again', [403, 403], 'TOS 临时凭证刷新超过 2 次，请稍后重试', 2],
  ['is fine, but the file is gone', [404], '文件不存在', 1],
])('a download whose credential %s', async (_, storageAnswers, expected, requests) => {
  answers = storageAnswers
  const read = async (path: string) => {
    expect(path).toMatch(/_downloads\/\.\._信_ 给你\.pdf$/)
    return (await files.read(path)).text()
  }
  expect(await outcomeOf(createDownloader().startDownload(file).then(read))).toBe(expected)
  expect(requestCount).toBe(requests)
})

test('a download ends with its page, and goes on from the progress last shown', async () => {
  const page = effectScope(true)
  const { startDownload, progress } = page.run(useTosDownloader)!
  void startDownload(file)
  await expect.poll(() => requestCount).toBe(1)
  report('progress', { progress: 40 })
  await expect.poll(() => progress.value).toBe(40)
  const cancelled = new Promise((resolve) =>
    addNativeEngineListeners({ 'native-download-cancelled': resolve }),
  )
  page.stop()
  await cancelled

  answers = ['file']
  const again = createDownloader()
  const finished = again.startDownload(file)
  expect(again.progress.value).toBe(40)
  await finished
  expect(storage.get('tos_download_progress_letter')).toBe('')
})

test('a download that begins again while the engine still ends the former one succeeds', async () => {
  const page = effectScope(true)
  void page.run(useTosDownloader)!.startDownload(file)
  await expect.poll(() => requestCount).toBe(1)
  answers = ['file']
  page.stop()
  expect(await outcomeOf(createDownloader().startDownload(file))).toMatch(/给你\.pdf$/)
})

test('a download that the engine ignored, because a closing page had begun the same file, is sent again', async () => {
  const page = effectScope(true)
  void page.run(useTosDownloader)!.startDownload(file)
  await expect.poll(() => requestCount).toBe(1)
  controls.forget()
  const outcome = outcomeOf(createDownloader().startDownload(file))
  await expect
    .poll(() => controls.records('call').map(({ name }) => name))
    .toContain('native-upload-engine.downloadFiles')
  answers = ['file']
  page.stop()
  expect(await outcome).toMatch(/给你\.pdf$/)
})

test('a download whose page closes before there is a credential is not sent', async () => {
  let answer = (_credential: object) => {}
  service.answers.tmp_key = new Promise((resolve) => (answer = resolve))
  const page = effectScope(true)
  void page.run(useTosDownloader)!.startDownload({ ...file, isKms: true })
  await expect.poll(() => service.calls).toEqual(['tmp_key'])
  page.stop()
  controls.forget()
  answer(CREDENTIAL)
  await pause(50)
  expect(controls.records('call').map(({ name }) => name)).not.toContain('native-upload-engine.downloadFiles')
})
