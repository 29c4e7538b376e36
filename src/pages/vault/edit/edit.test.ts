import '@/kit/stand-ins'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { files } from '@/kit/files'
import { PICKED } from '@/kit/media'
import { navigateTo } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service, tap, type } from '@/testing/pages'
import EditPage from './index.vue'

const VAULT = 'pages/vault/index'
const EDITOR = 'pages/vault/edit/index'
/** In ms. */
const COPYING_TIME = 500

beforeAll(async () => {
  await runPages({ [EDITOR]: EditPage }, [VAULT])
  const fields = ['endpoint', 'region', 'access_key', 'secret_key', 'security_token', 'bucket']
  service.answers.tmp_key = Object.fromEntries(fields.map((field) => [field, field]))
})

beforeEach(async () => {
  controls.reset()
  useUserStore().$patch({ token: 'token', userInfo: { id: 'me' } })
  controls.set('native-upload-engine.startTasks', { answer: { success: true } })
  // The engine has no picker.
  controls.set('native-upload-engine.getCapabilities', { answer: { success: true } })
  controls.set('android.openDocuments', { answer: ['content://a', 'content://b', 'content://c'] })
  controls.set('android.openInputStream', { answer: new Blob(['text']), delay: COPYING_TIME })
  useSafeBoxAttachmentDraftStore().drafts = {}
  for (const { path } of await files.list(PICKED)) await files.remove(path)
  await openEditor()
  await type('租房')
})

async function openEditor(query = '') {
  await open(`/${VAULT}`)
  useSafeVaultStore().setSafeBoxToken('vault')
  await new Promise<void>((complete) => navigateTo({ url: `/${EDITOR}${query}`, complete }))
}

const press = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('.cell')].find((cell) => cell.innerText.includes(text))!.click()
const copies = async () => (await files.list(PICKED)).length
const targets = () =>
  Object.values(useSafeBoxAttachmentDraftStore().drafts).map(({ safeBoxFileId }) => safeBoxFileId)

async function leave(answer: string) {
  document.querySelector<HTMLElement>('[aria-label="返回"]')!.click()
  await expect.poll(() => document.body.innerText).toContain(`${answer}？`)
  tap(answer)
}

test('a double tap removes one file', async () => {
  press('附件')
  const buttons = () => document.querySelectorAll<HTMLElement>('.row .delete')
  await expect.poll(() => buttons().length).toBe(3)
  for (let tap = 0; tap < 2; tap++) {
    buttons()[0]!.click()
    await nextTick()
  }
  expect(buttons()).toHaveLength(2)
})

test.each([
  ['dropped after "放弃修改"', 0, []],
  ['attached after a save that ends before', 0, ['7', '7', '7']],
  ['attached after a save that ends later', 2 * COPYING_TIME, ['7', '7', '7']],
])('what a picker still copies is %s', async (_, delay, expected) => {
  service.answers.save = pause(delay).then(() => ({ id: '7' }))
  press('附件')
  if (expected.length) tap('保存')
  else await leave('放弃修改')
  await expect.poll(currentRoute).toBe(VAULT)
  await pause(2 * COPYING_TIME)
  await expect.poll(targets).toEqual(expected)
  await expect.poll(copies).toBe(expected.length)
})

test('what another phone attaches while the user is asked about overwriting stays', async () => {
  const item = (title: string, names: string[]) => ({
    file: { id: '7', title, files: names.map((name) => ({ url: `https://a/${name}?signed`, name })) },
  })
  const latest = item('丁', ['1', '2'])
  const answers = [item('甲', ['1']), item('乙', ['1']), latest, latest]
  Object.assign(service.answers, { info: () => answers.shift(), save: { id: '7' } })
  await openEditor('?id=7')
  await expect.poll(() => document.querySelector('input')!.value).toBe('甲')
  await type('丙')
  document.querySelector<HTMLElement>('.row .delete')!.click()
  controls.set('dialogs.showModal', { answer: { confirm: true } })
  tap('保存')
  await expect.poll(() => service.requests.save).toMatchObject({ title: '丙', files: [{ name: '2' }] })
  // The title has changed twice, so the question came twice.
  expect(answers).toEqual([])
})

test('files added to an item that another phone has deleted become part of the new one', async () => {
  service.answers.info = { file: { id: '7', title: '护照' } }
  await openEditor('?id=7')
  await expect.poll(() => document.querySelector('input')!.value).toBe('护照')
  Object.assign(service.answers, { info: service.GONE, save: { id: '8' } })
  press('附件')
  await expect.poll(targets).toEqual(['7', '7', '7'])
  const store = useSafeBoxAttachmentDraftStore()
  // One was chosen before the app was started again.
  Object.values(store.drafts)[0]!.run = 'earlier'
  const { tasks } = useUploadTaskStore()
  for (const taskId of Object.keys(store.drafts)) {
    const ended = { state: 'success', url: `https://a/${taskId}`, errorCode: '', errorMessage: '' } as const
    await expect.poll(() => tasks[taskId]).toBeTruthy()
    Object.assign(tasks[taskId]!, ended)
    bus.emit('tos-upload-task-terminal', { taskId, ...ended })
  }
  await expect.poll(() => store.failedFiles.length).toBe(3)
  bus.emit('vault-item-gone', { safeBoxFileId: 'another' })
  expect(targets()).toEqual(['7', '7', '7'])
  service.answers.add = service.GONE
  for (const _ of ['attached in vain', 'waiting for the new item']) await store.attachAll()
  expect(targets()).toEqual(['', '', ''])
  controls.set('dialogs.showModal', { answer: { confirm: true } })
  tap('保存')
  await expect.poll(() => service.requests.save).toMatchObject({ id: undefined, files: [{}, {}, {}] })
})

test('"确认退出" ends an upload that was tried again, but keeps what had failed on an earlier visit', async () => {
  service.answers.info = { file: { id: '7', title: '护照' } }
  const target = { safeBoxFileId: '7', safeBoxFileTitle: '护照' }
  useSafeBoxAttachmentDraftStore().addDrafts([{ id: 'old', type: 'file', url: '_doc/old.txt' }], target)
  for (const isTriedAgain of [false, true]) {
    await openEditor('?id=7')
    await expect.poll(() => document.body.innerText).toContain('重新上传')
    service.answers.tmp_key = new Promise(() => {})
    if (isTriedAgain) tap('重新上传')
    await leave('确认退出')
    await expect.poll(currentRoute).toBe(VAULT)
    expect(targets()).toEqual(isTriedAgain ? [] : ['7'])
  }
})
