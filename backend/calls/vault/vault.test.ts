/*
 * Runs the vault's calls against started test services: the lock, the token, uploaded photos, and
 * attachments that are sent again or by somebody else. The tests share one set of services and one
 * signed-in owner, so records and the clock carry over from one to the next. Each test that shifts
 * the clock therefore sets it back, and those that need an open vault open it themselves. Time
 * limits are checked by moving the clock, not by waiting.
 */
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Answer, REASON } from '../../../contract/envelope'
import { MEDIA_TYPE } from '../../../contract/vault'
import { type App, draft, startTestServices } from '../../test-services'
import { handlers } from '..'

/**
 * The first account has this password from the start; no test sets it beforehand.
 */
const RIGHT = '135790'

let services: Awaited<ReturnType<typeof startTestServices>>
let owner: App
beforeAll(async () => {
  services = await startTestServices()
  owner = await services.signedIn('13800000001')
})
afterAll(() => services.close())

/**
 * The offset counts from the real time, not from the last shift, so moveClock(0) puts the clock
 * right again.
 */
const moveClock = (seconds: number) => services.app().post('/stand-in/clock', { offset: seconds * 1000 })

async function open(app: App, password = RIGHT) {
  const answer = await app.call('safe_box/open', { password })
  // Later calls of this app carry the token. A refused or locked answer brings none and leaves the
  // former header as it was.
  if (answer.data?.safe_box_token) app.headers['safe-box-token'] = answer.data.safe_box_token
  return answer
}

/** Puts a photo into the vault's storage, and gives its address. */
async function upload(app: App): Promise<string> {
  // Twice as wide as high, so that a scaled picture can be checked by both its sides.
  const photo = await sharp({ create: { width: 1600, height: 800, channels: 3, background: '#19d1ac' } })
    .jpeg()
    .toBuffer()
  const { url, status } = await app.upload(new Uint8Array(photo), { isVault: true })
  expect(status).toBe(200)
  return url
}

/**
 * Leaves medias and files out, which for an existing item means that they stay as they are.
 */
const newItem = { title: '护照', content: '', template_type: 0 as const }

it('locks after three wrong passwords in a row, for the right one too, until the time is over or a new one is set', async () => {
  expect(await open(owner, '000000')).toMatchObject({ code: 400 })
  expect(await open(owner, '000000')).toMatchObject({ code: 400 })
  // The right password clears the two failures before it. Without that, the first wrong one below
  // would already lock.
  expect((await open(owner)).data?.safe_box_token).toBeTruthy()
  // The third wrong one locks, so the right one at the end of this row already meets the lock.
  for (const password of ['000000', '000000', '000000', RIGHT]) await open(owner, password)
  const locked = await open(owner)
  // A lock is told as a successful answer with is_lock, not as a refusal like a wrong password.
  expect(locked).toMatchObject({ code: 200, data: { is_lock: true } })
  expect(locked.data).not.toHaveProperty('safe_box_token')
  // One second more than LOCK_TIME, which is 300.
  await moveClock(301)
  expect((await open(owner)).data?.safe_box_token).toBeTruthy()
  await moveClock(0)

  // A lock that was set under a wrong clock ends with that clock.
  await moveClock(10 * 365 * 24 * 3600)
  const later = await services.signedIn('13800000001')
  for (const password of ['000000', '000000', '000000']) await open(later, password)
  expect(await open(later)).toMatchObject({ data: { is_lock: true } })
  // The lock now ends about 315,360,000 seconds ahead. That is far more than the 300 a lock may
  // last, so lockOf takes it for none.
  await moveClock(0)
  await owner.signIn('13800000001')
  expect((await open(owner)).data?.safe_box_token).toBeTruthy()

  await services.app().post('/stand-in/session', { phone: '13800000001', do: 'vault_lock' })
  await owner.ask('sms/code/send', { phone: '13800000001', type: 2 })
  // The code buys a token, and the token pays for one reset: the second try with it gets 400.
  const { token = '' } = await owner.ask('safe_box/password/reset/verify', { code: '1234' })
  await owner.ask('safe_box/password/reset', { password: RIGHT, token })
  expect(await owner.call('safe_box/password/reset', { password: RIGHT, token })).toMatchObject({ code: 400 })
  // What the old password had opened is closed.
  expect(await owner.call('safe_box/folders', {})).toMatchObject({ reason: REASON.SAFE_BOX_TOKEN_INVALID })
  expect((await open(owner)).data?.safe_box_token).toBeTruthy()
})

it('refuses every call of the vault without its token, but for those that open it or end an upload', async () => {
  const app = await services.signedIn('13800000001')
  // The paths come from a list at run time, so the typed call is widened to take any string.
  const call = app.call.bind(app) as (path: string, request: object) => Promise<Answer>
  const open: string[] = []
  // Taken from the handlers themselves, so a new call of the vault is tested without being named
  // here.
  for (const path of Object.keys(handlers).filter((path) => path.startsWith('safe_box/'))) {
    // The form is empty on purpose. A call that doesn't ask for the token fails for another reason
    // or succeeds, and both count as open.
    const { reason } = await call(path, {})
    if (reason !== REASON.SAFE_BOX_TOKEN_INVALID) open.push(path)
  }
  // An exact list: a new call that works without the token fails this test until it is added here.
  expect(open.sort()).toEqual([
    'safe_box/extract_address',
    'safe_box/file/attachment/add',
    'safe_box/file_templates',
    'safe_box/open',
    'safe_box/password/reset',
    'safe_box/password/reset/verify',
    'safe_box/password/set',
    'safe_box/status',
  ])
})

it('opens for two hours, to its owner and not to his other calls without the token', async () => {
  await open(owner)
  const other = await services.signedIn('13800000002')
  other.headers['safe-box-token'] = owner.headers['safe-box-token']!
  // This user is signed in properly, but the token belongs to another owner.
  expect(await other.call('safe_box/folders', {})).toMatchObject({ code: 403 })
  // 7140 seconds: the token has a minute left.
  await moveClock(2 * 3600 - 60)
  // A login made at the shifted time is a minute old when the token ends, so the refusal below is
  // about the vault and not about the login. It also shows that the token works in another session
  // of its owner.
  const fresh = await services.signedIn('13800000001')
  fresh.headers['safe-box-token'] = owner.headers['safe-box-token']!
  await fresh.ask('safe_box/folders', {})
  await moveClock(2 * 3600)
  expect(await fresh.call('safe_box/folders', {})).toMatchObject({ code: 403 })
  await moveClock(0)
})

it('serves an uploaded photo as small as asked, by a signed address that ends', async () => {
  await open(owner)
  const url = await upload(owner)
  // A path on the phone is no stored object, so keep drops it and the view falls back to a small
  // picture made from the photo.
  const media = { type: MEDIA_TYPE.IMAGE, url, cover_thumbnail_url: '/storage/emulated/0/a.jpg' }
  const { id = '' } = await owner.ask('safe_box/file/save', { ...newItem, medias: [media], files: [] })
  const { medias, cover } = (await owner.ask('safe_box/file/info', { id })).file!
  const small = await fetch(cover!.url!)
  const { width, height } = await sharp(await small.arrayBuffer()).metadata()
  // 1600 by 800 scaled by 0.45.
  expect([width, height]).toEqual([720, 360])
  // The plain address alone opens nothing.
  expect((await fetch(url)).status).toBe(403)

  // An upload may end after the vault was closed: its file is attached, but nothing is opened or told.
  const closed = await services.signedIn('13800000001')
  const sent = { media: { type: MEDIA_TYPE.IMAGE, url } }
  // toEqual allows no further field, so a signed address in the answer would fail here.
  expect(await closed.ask('safe_box/file/attachment/add', { id, ...sent })).toEqual(sent)
  // With created_at given, the answer can equal what was sent; otherwise the present time would be
  // added.
  const file = { url: await upload(closed), name: 'a.jpg', created_at: 1 }
  expect(await closed.ask('safe_box/file/attachment/add', { id, file })).toEqual({ file })
  expect((await owner.ask('safe_box/file/info', { id })).file!.files).toMatchObject([{ name: 'a.jpg' }])

  // A second over an hour, after which the signed address has ended.
  await moveClock(3601)
  expect((await fetch(medias![0]!.url!)).status).toBe(403)
  await moveClock(0)
})

it('keeps what the app leaves out of an attachment, takes each once, and nobody else’s', async () => {
  await open(owner)
  const url = await upload(owner)
  // The size is not the photo's real one, which shows that the stored value goes before that of
  // the object.
  const full = { type: MEDIA_TYPE.IMAGE, url, width: 1600, height: 800, size: '99', mime: 'image/jpeg' }
  const { id = '' } = await owner.ask('safe_box/file/save', { ...newItem, medias: [full], files: [] })
  const stored = (await owner.ask('safe_box/file/info', { id })).file!.medias![0]!

  // Sends the signed address back, as an app does that only knows the view. It must be recognised
  // as the same photo and not added twice.
  await owner.ask('safe_box/file/attachment/add', { id, media: { type: MEDIA_TYPE.IMAGE, url: stored.url } })
  const sent = { type: MEDIA_TYPE.IMAGE, url: stored.url, cover_url: stored.cover_url }
  await owner.ask('safe_box/file/save', { ...newItem, id, title: '新护照', medias: [sent], files: [] })
  await owner.ask('safe_box/file/save', { ...newItem, id, title: '新护照' })
  const { title, medias } = (await owner.ask('safe_box/file/info', { id })).file!
  // One entry is left with its width, height, size and mime. Its address is signed anew, so any
  // string will do.
  expect([title, medias]).toEqual(['新护照', [expect.objectContaining({ ...full, url: expect.any(String) })]])

  const thief = await services.signedIn('13800000002')
  // With his own vault open, the refusals below come from ownership and not from a missing token.
  await thief.ask('safe_box/password/set', { password: '111111' })
  await open(thief, '111111')
  const stolen = { ...newItem, medias: [{ type: MEDIA_TYPE.IMAGE, url }], files: [] }
  expect(await thief.call('safe_box/file/save', stolen)).toMatchObject({ code: 400 })
  expect(await thief.call('safe_box/file/save', { ...newItem, id })).toMatchObject({ code: 404 })

  // It goes with the item, even if somebody has its address in a story.
  await thief.ask('moment/save', draft({ media: { image_urls: [url], videos: [] } }))
  await owner.ask('safe_box/file/delete', { id })
  // Before, the plain address gave 403; 404 now shows that the object itself is gone.
  expect((await fetch(url)).status).toBe(404)
})
