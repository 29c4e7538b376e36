import '@/kit/stand-ins'
import { expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { files } from '@/kit/files'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { retryFailed } from '@/kit/views/retry'
import { createStores } from '@/store'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { useUserStore } from '@/store/modules/user'
import { service, startService } from '@/testing/pages'
import { readLogoutMessage } from '@/utils/logout-state'
import type { MomentEditorDraft } from '@/utils/moment/editor-draft'
import { createTasksFromUris } from '@/utils/native-upload-engine'
import { keepLogout } from '@/utils/session/late-logout'
import { closeAccount, watchClosing } from './close-account'

const DRAFT = 'MOMENT_EDITOR_DRAFT_PRIVATE'
const storeDraft = () => storage.set(DRAFT, { userId: 'closed', content: 'mine' } as MomentEditorDraft)

/** Neither the closing nor the sign-out has an answer. */
function signOutWhileClosing(): void {
  storeDraft()
  storage.set('varnel:account:closing', 'closed')
  keepLogout({ token: 'old', refreshToken: 'old' })
}

/** The user has chosen a file for the vault. */
async function choose(id: string): Promise<string> {
  const url = await files.add('_doc', new File(['dear you'], `${id}.txt`))
  const { tasks = [] } = await createTasksFromUris({ uris: [{ uri: url, clientTaskId: id }] })
  useUploadTaskStore().registerNativeEngineTasks(tasks)
  const item = { safeBoxFileId: 'item', safeBoxFileTitle: '' }
  useSafeBoxAttachmentDraftStore().addDrafts([{ id, type: 'file', url }], item)
  return url
}

test('when the answer to a closing was lost, the files of the account still leave the phone, and no others', async () => {
  startService()
  createApp({}).use(createStores())
  const user = useUserStore()
  user.setUserInfo({ id: 'other' })
  const kept = await choose('letter')
  user.setUserInfo({ id: 'closed' })
  const left = await choose('will')
  user.logout()
  storage.set('varnel:account:closing', 'closed')

  watchClosing()
  await expect.poll(() => storage.get('varnel:account:closing')).toBe('')
  expect([await files.exists(kept), await files.exists(left)]).toEqual([true, false])
})

test('an account is closed although something of it cannot be removed from the phone yet', async () => {
  service.answers = { close: {} }
  const user = useUserStore()
  user.setToken('token')
  user.setUserInfo({ id: 'closed' })
  await nextTick()
  const broken = { earlier: { earlier: {} } }
  storage.set(DRAFT, broken as never)
  expect(await closeAccount()).toBe(true)
  expect(storage.get('varnel:account:closing')).toBe('closed')
})

test.each([
  ['had never been sent before', '', false, 'mine'],
  ['had arrived before, but its answer was lost', 'closed', true, undefined],
])('the service refuses the session; the closing %s', async (_, mark, isClosed, draft) => {
  const user = useUserStore()
  user.setToken('token')
  user.setUserInfo({ id: 'closed' })
  await nextTick()
  storeDraft()
  storage.set('varnel:account:closing', mark)
  let answer = (_answer: symbol) => {}
  service.answers = { close: new Promise((resolve) => (answer = resolve)) }
  const closing = closeAccount()
  user.logout()
  await pause(20)
  answer(service.SIGNED_OUT)
  expect(await closing).toBe(isClosed)
  await expect.poll(() => storage.get('varnel:account:closing')).toBe('')
  expect((storage.get(DRAFT) || undefined)?.content).toBe(draft)
})

test('a closing is not forgotten because the session of another user still lives', async () => {
  const user = useUserStore()
  user.logout()
  signOutWhileClosing()
  service.answers = { info: { user: { id: 'other' } }, logout: {} }
  user.logout()
  await expect.poll(() => storage.get(DRAFT) || undefined).toBeUndefined()
})

test.each([
  ['arrived', { info: service.SIGNED_OUT, refresh: service.SIGNED_OUT }, undefined],
  ['not arrived', { info: {}, logout: {} }, 'mine'],
])('a closing had %s before a sign-out without network', async (_, answers, draft) => {
  const user = useUserStore()
  user.logout()
  signOutWhileClosing()
  service.answers = { info: service.LOST, logout: service.LOST }
  user.logout()
  await expect.poll(readLogoutMessage).toBe('注销申请可能已提交，重新登录将自动取消')

  service.answers = answers
  user.logout()
  await expect.poll(() => storage.get('varnel:account:closing')).toBe('')
  await expect.poll(() => storage.get('varnel:logout:sessions')).toEqual([])
  expect((storage.get(DRAFT) || undefined)?.content).toBe(draft)
})

test('offline no closing leaves the phone, so none is expected', async () => {
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  service.answers = { close: service.LOST, info: service.LOST }
  const user = useUserStore()
  user.setToken('token')
  user.setUserInfo({ id: 'living' })
  expect(await closeAccount()).toBe(false)
  expect(storage.get('varnel:account:closing')).toBe('')
  online.mockRestore()
})

test('a closing without an answer is asked about again when the network is back, and not forgotten before', async () => {
  service.answers = { info: service.LOST }
  const user = useUserStore()
  user.setToken('token')
  storage.set('varnel:account:closing', 'closed')
  user.setUserInfo({ id: 'closed' })
  await pause(20)
  expect(storage.get('varnel:account:closing')).toBe('closed')
  service.answers = { info: { user: { id: 'closed' } } }
  retryFailed()
  await expect.poll(() => storage.get('varnel:account:closing')).toBe('')
})
