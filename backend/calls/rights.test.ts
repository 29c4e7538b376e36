import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Answer, REASON } from '../../contract/envelope'
import {
  blankCategory,
  blankFolder,
  blankHeir,
  blankKeyDay,
  blankMoment,
  blankTag,
  blankVaultItem,
} from '../records/blanks'
import type { Owned, StoredMoment } from '../records/records'
import { JIANGUO, XIAOMAN } from '../seed/accounts'
import { type App, startTestServices } from '../test-services'
import { handlers } from '.'

let services: Awaited<ReturnType<typeof startTestServices>>
beforeAll(async () => void (services = await startTestServices()))
afterAll(() => services.close())

/** Last come those that end the session. */
const ENDS = ['account/logout', 'account/close']
const paths = [...Object.keys(handlers).filter((path) => !ENDS.includes(path)), ...ENDS]

/** Any call with any body. */
const send = (app: App, path: string, request: object) =>
  (app.call as (path: string, request: object) => Promise<Answer>).call(app, path, request)

const PASSWORD = '135790'

/** With the own vault open. */
async function intruder(phone: string, isHeir: boolean): Promise<App> {
  const app = await services.signedIn(phone)
  await app.call('safe_box/password/set', { password: PASSWORD })
  app.headers['safe-box-token'] = (await app.ask('safe_box/open', { password: PASSWORD })).safe_box_token!
  if (isHeir) {
    const { access_token } = await app.ask('account/inherit/auth/token', { id: JIANGUO })
    app.headers['inherit-token'] = access_token!
  }
  return app
}

/** One private record of each kind, all with the secret as their id and text: so one request names them all. */
function hideRecords(owner: string, secret: string): void {
  const { state, store } = services.backend
  const now = Math.floor(Date.now() / 1000)
  const own = { id: secret, owner, created_at: now, position: 7 }
  store.keep(() => {
    state.tags.add({ ...blankTag, ...own, name: secret })
    state.moments.add({ ...blankMoment, ...own, title: secret, published_at: now, moment_time: now })
    state.comments.add({ ...own, moment: secret, content: secret })
    state.categories.add({ ...blankCategory, ...own, name: secret })
    state.keyDays.add({
      ...blankKeyDay,
      ...own,
      session_id: secret,
      title: secret,
      start_time: '2027-01-01 00:00:00',
    })
    state.folders.add({ ...blankFolder, ...own, name: secret })
    state.vaultItems.add({ ...blankVaultItem, ...own, folder: secret, title: secret })
    state.heirs.add({ ...blankHeir, ...own, username: secret, phone: '13900000077' })
    state.searches.add({ ...own, biz: 1, keyword: secret })
    state.imageTasks.add(own)
    state.objects.add({
      ...own,
      id: `vault/${secret}`,
      is_vault: true,
      mime: 'image/jpeg',
      size: 1,
      text: secret,
    })
  })
}

/** A body that fits nearly every call, with another's id wherever one may stand. */
function requestFor(owner: string, id: string) {
  const fields = (names: string, value: unknown) =>
    Object.fromEntries(names.split(' ').map((name) => [name, value]))
  const url = `${services.backend.webOrigin}/vault/${id}`
  return {
    ...fields('id moment_id comment_id parent_id task_id session_id tag_id category_id folder_id', id),
    ...fields('ids tag_ids topic_ids folder_ids tags safe_box_folders key_day_categories', [id]),
    ...fields('title name content text desc username keyword', '我的'),
    ...fields('is_public is_confirm is_enable', false),
    ...fields('is_featured is_pin is_like is_collect', true),
    ...fields('type biz is_private moment_time template_type index', 1),
    ...fields('url image_url', url),
    user_id: owner,
    heirs: [{ id, username: '我的', phone: '13900000078' }],
    media: { type: 1, url },
    start_time: '2027-01-01',
  }
}

const WITHOUT_RECORD = [
  'sms/code/send',
  'email/code/send',
  'mobile/login',
  'mobile/quick_login',
  'user/real_name_auth',
  'account/phone/update/verify_current',
  'account/phone/update/confirm',
  'device/register',
  'user/occupation/update',
  'user/current_company/update',
  'user/gender/update',
  'user/school/save',
  'user/follow',
  'user/current_location/update',
  'safe_box/password/set',
  'safe_box/open',
  'safe_box/password/reset/verify',
  'safe_box/password/reset',
  'account/inherit/token/check',
  'account/inherit/bind',
]

it.each([
  ['a stranger', '13800000002', XIAOMAN, false],
  ['an heir', '13800000001', JIANGUO, true],
] as const)(
  'shows %s nothing private and lets him change nothing, whatever he calls',
  async (_, phone, owner, isHeir) => {
    const secret = `secret-of-${owner}`
    hideRecords(owner, secret)
    const belongings = () =>
      services.backend.state
        .tables()
        .filter(([name]) => name !== 'grants')
        .flatMap(([, table]) => table.values() as Partial<Owned & StoredMoment>[])
        .filter((record) => [record.owner, record.id].includes(owner))
        .map((record) => ({ ...record, read_count: 0 }))
    const before = belongings()

    const app = await intruder(phone, isHeir)
    const unreached: string[] = []
    for (const path of paths) {
      // Without `id` many calls make a new record, which may name another's as well.
      const request = requestFor(owner, secret)
      const answers = [await send(app, path, request), await send(app, path, { ...request, id: '' })]
      expect([path, JSON.stringify(answers)]).toEqual([path, expect.not.stringContaining(secret)])
      if (answers.every(({ code }) => code === 400)) unreached.push(path)
    }
    expect(belongings()).toEqual(before)
    // These take no id of a private record. Whoever adds a call here has looked at it.
    expect(unreached.filter((path) => !WITHOUT_RECORD.includes(path))).toEqual([])
  },
)

it('asks every call for a session, and refuses heirs whatever would change what they look at', async () => {
  const refusedTo = async (app: App, isRefusal: (answer: Answer) => boolean) => {
    const refused: string[] = []
    for (const path of paths) if (isRefusal(await send(app, path, {}))) refused.push(path)
    return refused
  }
  const open = ['server/public_key', 'sms/code/send', 'mobile/login', 'mobile/quick_login', 'event/report']
  expect(await refusedTo(services.app(), ({ code }) => code === 401)).toEqual(
    paths.filter((path) => !open.includes(path)),
  )

  const isReadOnly = ({ reason }: Answer) => reason === REASON.INHERIT_READ_ONLY
  const refused = await refusedTo(await intruder('13800000001', true), isReadOnly)
  expect(paths.filter((path) => /^(moment|key_day|safe_box)/.test(path) && !refused.includes(path))).toEqual([
    'moments',
    'moment',
    'moment/like',
    'moment/collect',
    'moment/calendar',
    'moment/tags',
    'moment/likes',
    'moment/comments',
    'moment/comment/create',
    'moment/comment/reply',
    'moment/comment/like',
    'moment/comment/delete',
    'moment/report',
    'moment/follow/has_new',
    'moment/notifications',
    'moment/notifications/unread/count',
    'key_days/list',
    'key_days/without/confirm',
    'key_days/info',
    'key_days/type',
    'key_day/categories',
    'safe_box/folders',
    'safe_box/files',
    'safe_box/file/info',
    'safe_box/file_templates',
    'safe_box/extract_address',
  ])
})
