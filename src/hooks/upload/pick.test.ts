import '@/kit/stand-ins'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useAppLock } from '@/app/use-app-lock'
import { onAppHide, onAppShow } from '@/kit/app'
import { type Behaviour, controls } from '@/kit/controls'
import { files } from '@/kit/files'
import { PICKED } from '@/kit/media'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { runPages, service, toasts } from '@/testing/pages'
import { setBackgroundAuthEnabled } from '@/utils/session/startup-password'
import { pickVaultAttachments } from '../vault/pickVaultAttachments'
import { pickMomentMedia } from './pickMomentMedia'
import { pickUploadTasks } from './pickUploadTasks'
import { usePictureSelector } from './picture-selector'

const PICK = 'native-upload-engine.pickAndCreateTasks'
const FIELDS = ['endpoint', 'region', 'access_key', 'secret_key', 'security_token', 'bucket']
const CREDENTIAL = Object.fromEntries(FIELDS.map((field) => [field, field]))
const REFUSED: Record<string, Behaviour> = {
  'permissions.check': { answer: false },
  'permissions.request': { answer: { granted: [], refused: ['photos'], blocked: [] } },
  'dialogs.showModal': { answer: { confirm: false, cancel: true } },
}

beforeAll(async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  await runPages({}, ['pages/home/index'])
  const lock = useAppLock()
  onAppShow(lock.onReturn)
  onAppHide(lock.onLeave)
})
afterAll(() => void vi.useRealTimers())

beforeEach(async () => {
  controls.reset()
  controls.forget()
  service.answers = { tmp_key: CREDENTIAL }
  useUserStore().$patch({ token: 'token', userInfo: { id: 'me' } })
  useAppLockStore().setResumeAuthActive(false)
  setBackgroundAuthEnabled(true)
  // Until then no other picker opens.
  await vi.advanceTimersByTimeAsync(31_000)
})

function leaveAndReturn(): boolean {
  controls.raise('hideApp')
  controls.raise('showApp')
  return useAppLockStore().isResumeAuthActive
}
const pickPhotos = () => pickUploadTasks({ mediaTypes: ['image'], sourceType: 'album', maxCount: 9 })

test('a user who takes minutes to choose returns to an open app and an open vault', async () => {
  setBackgroundAuthEnabled(false)
  useSafeVaultStore().setSafeBoxToken('vault')
  const tasks = [
    { taskId: 'a', mediaType: 'image', previewUri: '/storage/a.jpg', thumbPath: '_doc/a.jpg' },
    { taskId: 'b', mediaType: 'video', previewUri: 'content://b', thumbPath: '_doc/b.jpg' },
  ]
  controls.set(PICK, { delay: 300_000, answer: JSON.stringify({ success: true, tasks, skippedBySize: 1 }) })
  const picked = pickPhotos()
  await vi.advanceTimersByTimeAsync(1000)
  controls.raise('hideApp')
  setBackgroundAuthEnabled(true)
  await vi.advanceTimersByTimeAsync(300_000)
  const media = await picked
  controls.raise('showApp')
  expect(useAppLockStore().isResumeAuthActive).toBe(false)
  expect(useSafeVaultStore().safeBoxToken).toBe('vault')
  expect(media).toMatchObject([
    { id: 'a', url: 'file:///storage/a.jpg', thumbUrl: '_doc/a.jpg' },
    // A picture of the video must not be taken for the video.
    { id: 'b', url: 'content://b', thumbUrl: '_doc/b.jpg' },
  ])
  expect(useUploadTaskStore().getTask('a')).toBeDefined()
  expect(controls.records('toast').map(({ name }) => name)).toEqual(['文件不能超过500MB'])
})

test('a picked photo that the engine does not call one is still a photo of the moment', async () => {
  const tasks = [{ taskId: 'a', previewUri: '/a.jpg' }]
  controls.set(PICK, { answer: JSON.stringify({ success: true, tasks }) })
  expect(await pickMomentMedia('album')).toMatchObject([{ id: 'a', type: 'image' }])
})

test.each<[string, Record<string, Behaviour>, [] | undefined]>([
  ['cancelled', { [PICK]: { answer: { success: true, tasks: [] } } }, []],
  ['refused', REFUSED, []],
  [
    'impossible with this engine',
    { 'native-upload-engine.getCapabilities': { answer: { success: true } } },
    undefined,
  ],
  ['missing', { [PICK]: { missing: true } }, undefined],
  ['broken', { [PICK]: { throws: 'no window' } }, undefined],
  ['answered with a text', { [PICK]: { answer: 'busy' } }, undefined],
])('after a pick that was %s, the next return is locked', async (_, behaviours, expected) => {
  for (const [name, behaviour] of Object.entries(behaviours)) controls.set(name, behaviour)
  expect(await pickPhotos()).toEqual(expected)
  await vi.advanceTimersByTimeAsync(5000)
  expect(leaveAndReturn()).toBe(true)
})

test.each<Behaviour>([{ delay: 3000, answer: { success: true, tasks: [] } }, { silent: true }])(
  'a user who left the picker for something else returns to the lock; the picker: %o',
  async (behaviour) => {
    controls.set(PICK, behaviour)
    controls.set('picture-selector.consumeDidBackgroundDuringPicker', { answer: { value: true } })
    void pickPhotos()
    await vi.advanceTimersByTimeAsync(1000)
    leaveAndReturn()
    await vi.advanceTimersByTimeAsync(4000)
    expect(useAppLockStore().isResumeAuthActive).toBe(true)
  },
)

/** No credential is left from before. */
function signInAgain() {
  useUserStore().logout()
  useUserStore().$patch({ token: 'token', userInfo: { id: 'me' } })
}
const hasOpened = () => controls.records('call').some(({ name }) => name === PICK)

test.each([
  ['refused', undefined, '上传凭证准备中，请稍后重试'],
  ['lost', service.LOST, '网络开小差了'],
])('while credentials are %s no picker opens, and the user is told why', async (_, tmp_key, text) => {
  service.answers = { tmp_key }
  signInAgain()
  expect(await pickPhotos()).toEqual([])
  expect(hasOpened()).toBe(false)
  expect(toasts()).toEqual([text])
})

const BROKEN = { throws: 'no window' }
const PHOTOS = 'picture-selector.openVideoAndImage'
test.each<['media' | 'file', Record<string, Behaviour>, number, string]>([
  ['media', { [PICK]: BROKEN, [PHOTOS]: { answer: ['/a.jpg'] } }, 1, '媒体选择失败'],
  ['file', { [PICK]: BROKEN, 'android.openDocuments': { answer: ['content://a'] } }, 0, '附件选择失败'],
  ['file', { [PICK]: { answer: {} }, 'android.openDocuments': BROKEN }, 0, '文件选择失败'],
])('a vault picker for %s that fails says so: %o', async (kind, behaviours, count, text) => {
  for (const [name, behaviour] of Object.entries(behaviours)) controls.set(name, behaviour)
  expect(await pickVaultAttachments(kind)).toHaveLength(count)
  expect(toasts()).toEqual([text])
})

test("a file from an iPhone's picker has a readable name", async () => {
  controls.set('system.device', { answer: { platform: 'ios' } })
  controls.set('native-upload-engine.getCapabilities', { answer: { success: true } })
  const files = [{ path: 'file:///%E5%90%88%E5%90%8C.txt' }]
  window.mivraShell = { plugins: { 'Uni-FilePicker': { pickFiles: (_, answer) => answer({ files }) } } }
  expect(await pickVaultAttachments('file')).toMatchObject([{ name: '合同.txt' }])
})

test('files that are refused as too many leave no copies', async () => {
  controls.set('native-upload-engine.getCapabilities', { answer: { success: true } })
  controls.set('android.openDocuments', { answer: ['content://a', 'content://b'] })
  controls.set('android.openInputStream', { answer: new Blob(['text']) })
  const copies = () => files.list(PICKED)
  expect(await pickVaultAttachments('file', 2)).toHaveLength(2)
  expect(await copies()).toHaveLength(2)
  expect(await pickVaultAttachments('file', 1)).toEqual([])
  await expect.poll(copies).toHaveLength(2)
})

test.each([
  ['while the user is away', ['hideApp', 'send', 'showApp']],
  ['after the return', ['hideApp', 'showApp', 'send']],
])('no picker opens %s, and the return is locked', async (_, steps) => {
  let sendCredential = (_: typeof CREDENTIAL) => {}
  service.answers = { tmp_key: new Promise((resolve) => (sendCredential = resolve)) }
  signInAgain()
  const picked = pickPhotos()
  await vi.advanceTimersByTimeAsync(100)
  for (const step of steps) {
    if (step === 'send') sendCredential(CREDENTIAL)
    else controls.raise(step)
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(await picked).toEqual([])
  expect([hasOpened(), useAppLockStore().isResumeAuthActive]).toEqual([false, true])
})

test.each([
  ['allowed', [], ['CAMERA', 'RECORD_AUDIO'], 1],
  ['refused', ['camera'], ['CAMERA'], 0],
])('a video needs camera and microphone; the camera is %s', async (_, refused, expected, count) => {
  for (const [name, behaviour] of Object.entries(REFUSED)) controls.set(name, behaviour)
  controls.set('permissions.request', { answer: { refused, blocked: [] } })
  controls.set('picture-selector.openCameraForVideo', { answer: ['/a.mp4'] })
  expect(await usePictureSelector().openCameraForVideo()).toHaveLength(count)
  const asked = controls.records('call').filter(({ name }) => name === 'permissions.request')
  expect(asked.map(({ detail }) => String(detail))).toEqual(
    expected.map((name) => `android.permission.${name}`),
  )
})

const FILE = { path: '/a.mov', mediaType: 'video', thumbUrl: '/a.jpg', size: { value: '7' } }
test.each([
  [
    'a list of paths',
    ['/a.jpg', 'content://media/external/video/1'],
    ['image file:///a.jpg', 'video content://media/external/video/1'],
  ],
  ['its JSON text', '["_doc/a.MOV"]', ['video _doc/a.MOV']],
  ['one path', '/a.jpg', ['image file:///a.jpg']],
  ['a record with files', JSON.stringify({ files: [FILE, { path: '' }] }), ['video file:///a.mov']],
  ['nothing', '[]', []],
])('a phone may answer a choice with %s', async (_, answer, expected) => {
  controls.set('picture-selector.openVideoAndImage', { answer })
  const media = await usePictureSelector().openVideoAndImage(9)
  expect(media.map(({ type, url }) => `${type} ${url}`)).toEqual(expected)
})

test.each<[string, Behaviour, string[] | undefined]>([
  ['a picture', { answer: JSON.stringify({ files: [{ path: '/own.jpg' }] }) }, ['file:///own.jpg']],
  ['a cancel', { answer: { cancelled: true, success: false } }, []],
  ['a failure', { answer: { success: false, message: 'busy' } }, undefined],
  ['an error', { throws: 'no window' }, undefined],
])(
  'after %s from the own chooser of an iPhone the page knows whether another must open',
  async (_, own, expected) => {
    controls.set('system.device', { answer: { platform: 'ios' } })
    controls.set('picture-selector.openMedia', own)
    const chosen = await usePictureSelector().openCroppedPhoto('album', { width: 400, height: 400 })
    expect(chosen?.map(({ url }) => url)).toEqual(expected)
  },
)
