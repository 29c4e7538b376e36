import { afterAll, expect, test } from 'vitest'
import type {
  DownloadRequest,
  NativeEvents,
  Row,
  StartRequest,
  TaskSnapshot,
  TransferCredential,
} from '../contract/shell'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const world = await startWorld()
afterAll(world.end)
await world.order('notify', { notifications: [] })

declare global {
  /** What the app has given the shell. */
  var given: { exported: string[]; calendar: Row[] }
}

/** A shell with plugins of its own, as small as the contract allows. Runs in the page, before the app. */
function bringShell(): void {
  globalThis.given = { exported: [], calendar: [] }
  const listeners: [name: string, listener: (payload: never) => void][] = []
  function raise<Name extends keyof NativeEvents>(name: Name, payload: NativeEvents[Name]): void {
    for (const [heard, listener] of listeners) if (heard === name) listener(payload as never)
  }

  const letter: TaskSnapshot = {
    ...{ taskId: 'letter', state: 'pending', progress: 0, sentBytes: 0, totalBytes: 8, size: 8 },
    ...{ fileName: 'letter.bin', mimeType: '', mediaType: 'file', isKms: true, retryable: true },
  }
  const addressOf = ({ endpoint }: TransferCredential, objectKey: string) => `${endpoint}/${objectKey}`
  const headersOf = ({ accessKey, securityToken }: TransferCredential) => ({
    'x-tos-access-key': accessKey,
    'x-tos-security-token': securityToken,
  })

  window.mivraShell = {
    events: { addEventListener: (...pair) => void listeners.push(pair) },
    plugins: {
      'native-upload-engine': {
        getCapabilities: (answer) =>
          answer({ success: true, version: 1, vault: true, pickFile: true, tosUpload: true }),
        pickAndCreateTasks: (_, answer) => answer({ success: true, tasks: [letter] }),
        getTaskSnapshot: (answer) => answer({ success: true, tasks: [letter] }),
        async startTasks(text, answer) {
          answer({ success: true })
          const request = JSON.parse(text) as StartRequest
          const { objectKey, headers } = request.tasks[0]!
          const url = addressOf(request, objectKey)
          await fetch(url, {
            method: 'PUT',
            body: 'dear you',
            headers: { ...headersOf(request), ...headers },
          })
          raise('native-upload-complete', Object.assign(letter, { state: 'success', progress: 100, url }))
        },
        async downloadFiles(text, answer) {
          answer({ success: true })
          const [file] = (JSON.parse(text) as { files: DownloadRequest[] }).files
          const { taskId, objectKey, savePath } = file!
          const stored = await fetch(addressOf(file!, objectKey), { headers: headersOf(file!) })
          given.exported.push(savePath, await stored.text())
          raise('native-download-complete', { taskId, savePath })
        },
      },
      'calendar-provider': {
        query: (_, answer) => answer([{ _id: 1, visible: 1, account_name: 'me' }]),
        insert: (uri, row, answer) => answer(`${uri}/${given.calendar.push(row)}`),
      },
      'Uni-Asr': {
        init: (_, answer) => answer({ success: true }),
        start: () => raise('onAsrEvent', { typeName: 'start' }),
        finishTalking: () =>
          raise('onAsrEvent', {
            typeName: 'final_result',
            data: { result: [{ text: '明天9点开会，闹钟提醒' }] },
          }),
      },
    },
  }
}

test("the plugins of a phone's shell upload and export a file, hear a sentence and set its alarm", async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS)
  await phone.addInitScript(bringShell)
  await phone.reload()
  await signIn(phone, '13800000001')
  await phone.getByRole('button', { name: '我的', exact: true }).click()
  await phone.getByText('去存储').click()
  await phone.getByLabel('六位数字密码').last().fill('135790')
  await onPage(phone, 'pages/vault/index').getByLabel('添加').click()
  await phone.getByText('文件', { exact: true }).click()
  const editor = onPage(phone, 'pages/vault/edit/index')
  await editor.getByPlaceholder('标题').fill('给你的信')
  await editor.getByText('保存', { exact: true }).click()
  await onPage(phone, 'pages/vault/index').getByText('给你的信').click()
  await onPage(phone, 'pages/vault/detail/index').getByText('letter.bin').click()
  await phone.getByText('安全导出').click()
  await phone.getByText('已保存到应用下载目录').waitFor()
  const given = () => phone.evaluate(() => globalThis.given)
  expect((await given()).exported).toEqual([expect.stringContaining('/mivra/_downloads/'), 'dear you'])

  await control(phone, 'raise', 'openPage', '/pages/keyday-v3/create/index')
  await phone.locator('.talk').hover()
  await phone.mouse.down()
  await phone.getByText('识别中...').waitFor()
  await phone.mouse.up()
  await expect.poll(async () => (await given()).calendar.length, { timeout: 15_000 }).toBe(2)
  expect((await given()).calendar[0]).toMatchObject({ title: '开会' })
})
