import { afterAll, beforeAll, expect, it } from 'vitest'
import { REASON } from '../../contract/envelope'
import { KEY_DAY_AI_STATUS } from '../../contract/key-days'
import type { Shareable } from '../../contract/wire'
import { blankCategory, blankTag } from '../records/blanks'
import { SHEN_FANG } from '../seed/accounts'
import { SHEN_FANG_CODE } from '../seed/inheritance'
import { type App, draft, startTestServices } from '../test-services'
import { isShared } from './objects'

let services: Awaited<ReturnType<typeof startTestServices>>
beforeAll(async () => void (services = await startTestServices()))
afterAll(() => services.close())

/** 林小满 among what her father left her. */
async function heir(): Promise<App> {
  const app = await services.signedIn('13800000001')
  const { inherit_relations } = await app.ask('user/profile', {})
  const { access_token } = await app.ask('account/inherit/auth/token', { id: inherit_relations![0]!.id! })
  app.headers['inherit-token'] = access_token!
  return app
}

/** The owner taps what bears these names, and leaves the rest of his range as it is. */
async function toggle(owner: App, ...names: string[]): Promise<void> {
  const [range] = (await owner.ask('account/inherit', {})).heirs!
  const chosen = (list: Shareable[] = []) =>
    list.filter(({ name = '', is_inherit }) => names.includes(name) !== is_inherit).map(({ id }) => id!)
  await owner.ask('account/inherit/content/update', {
    tags: chosen(range!.tags),
    safe_box_folders: chosen(range!.safe_box_folders),
    key_day_categories: chosen(range!.categories),
  })
}

it('shows an heir what is shared and nothing else, and lets him change nothing', async () => {
  const { state } = services.backend
  const secretTag = state.tags.add({
    id: 'secret',
    owner: 'user-lin-jianguo',
    name: '不说',
    position: 9,
    is_inherit: false,
  })
  for (const { id, tags } of state.moments.filter(({ owner }) => owner === secretTag.owner))
    state.moments.change(id, { tags: [...tags, secretTag.id] })

  // Its owner hasn't confirmed yet what he said later.
  const before = state.keyDays.find(({ title }) => title === '小满出生')!
  state.keyDays.change(before.id, { title: '小满', ai_status: KEY_DAY_AI_STATUS.ANALYZED, before })

  const app = await heir()
  const moments = (await app.ask('moments', {})).moments!
  expect(new Set(moments.flatMap(({ tags }) => tags!.map(({ name }) => name)))).toEqual(new Set(['写给小满']))
  const items = (await app.ask('safe_box/files', {})).files!
  const days = (await app.ask('key_days/list', { is_private: 0 })).key_days!
  const hidden = (await app.ask('key_days/list', { is_private: 1 })).key_days!
  // The next one comes first: which one that is depends on the season.
  days.sort((one, other) => one.title!.localeCompare(other.title!, 'zh'))
  expect([moments, items, days, hidden].map((list) => list.map(({ title }) => title))).toEqual([
    ['小满，先说要紧的', '你第一次上学那天', '关于钓鱼', '如果你想我了'],
    ['家里的存折', '老房子的证', '家用电费账户'],
    ['和你妈妈结婚', '小满出生'],
    ['桂花该剪枝了'],
  ])
  expect((await fetch(items[0]!.medias![0]!.url!)).status).toBe(200)

  const unshared = state.vaultItems.find(({ title }) => title === '没寄出去的信')!
  expect(await app.call('safe_box/file/info', { id: unshared.id })).toMatchObject({ code: 404 })
  const secret = state.moments.find(({ title }) => title === '体检报告')!
  expect(await app.call('moment', { id: secret.id })).toMatchObject({ code: 404 })

  // His own moments are no part of what he was left, and his words don't go under another's private ones.
  expect(await app.call('moment', { id: 'moment-xiaoman-1' })).toMatchObject({ code: 404 })
  const comment = { moment_id: moments[0]!.id!, content: '爸' }
  expect(await app.call('moment/comment/create', comment)).toMatchObject({ code: 404 })
  expect(await app.ask('moment/comments', comment)).toMatchObject({ comments: [] })

  const readOnly = { code: 403, reason: REASON.INHERIT_READ_ONLY }
  expect(await app.call('safe_box/file/delete', { id: items[0]!.id! })).toMatchObject(readOnly)
  expect(await app.call('key_day/is_pin/update', { id: days[0]!.id!, is_pin: true })).toMatchObject(readOnly)
  expect(await app.call('moment/delete', { id: moments[0]!.id! })).toMatchObject(readOnly)
})

it('hides from heirs what came out of a deleted folder, until its owner has put it somewhere', async () => {
  const father = await services.signedIn('13800000003')
  await father.ask('safe_box/password/set', { password: '135790' })
  father.headers['safe-box-token'] = (
    await father.ask('safe_box/open', { password: '135790' })
  ).safe_box_token!
  const home = (await father.ask('safe_box/folders', {})).folders!.find(({ is_default }) => is_default)!.id!
  await toggle(father, '默认')

  const child = await heir()
  const letter = { title: '没寄出去的信', content: '', template_type: 0 } as const
  const { id = '', folder } = (await father.ask('safe_box/files', { keyword: letter.title })).files![0]!
  const { url } = await father.upload('a photo', { isVault: true })
  await father.ask('safe_box/file/attachment/add', { id, media: { type: 1, url } })
  const { credential: headers } = await child.upload('', { isVault: true })
  const sees = async () => {
    const { files } = await child.ask('safe_box/files', { keyword: letter.title })
    return [files!.length, (await fetch(url, { headers })).status]
  }
  await father.ask('safe_box/folder/delete', { id: folder!.id! })
  expect(await sees()).toEqual([0, 403])
  // His grant doesn't open what others leave to their heirs.
  const { state, webOrigin } = services.backend
  const ofOther = state.objects.find((one) => one.owner === SHEN_FANG && isShared(services.backend, one))!
  expect((await fetch(`${webOrigin}/${ofOther.id}`, { headers })).status).toBe(403)
  await father.ask('safe_box/file/save', { ...letter, id, folder_id: home })
  expect(await sees()).toEqual([0, 403])
  await father.ask('safe_box/file/folder/update', { id, folder_id: home })
  expect(await sees()).toEqual([1, 200])

  // A deletion doesn't take from them what they could see either.
  const shared = (await child.ask('safe_box/folders', {})).folders!.find(({ is_default }) => !is_default)!.id!
  await father.ask('safe_box/file/folder/update', { id, folder_id: shared })
  await father.ask('safe_box/folder/delete', { id: shared })
  expect(await sees()).toEqual([1, 200])

  // What a deletion has kept from them can be chosen by itself.
  await father.ask('safe_box/folder/create', { name: '再想想' })
  const unshared = (await father.ask('safe_box/folders', {})).folders!.at(-1)!.id!
  await father.ask('safe_box/file/folder/update', { id, folder_id: unshared })
  await father.ask('safe_box/folder/delete', { id: unshared })
  expect(await sees()).toEqual([0, 403])
  await toggle(father, '已删文件夹')
  expect(await sees()).toEqual([1, 200])
})

it('leaves to heirs what has no tag or category, once its owner has chosen that', async () => {
  const { state } = services.backend
  const father = await services.signedIn('13800000003')
  const child = await heir()
  /** What the child finds under "无标签" and "未分类"; nothing where there is no such tab. */
  async function found() {
    const { tags } = await child.ask('moment/tags', {})
    const { categories } = await child.ask('key_day/categories', {})
    const tag_id = tags!.find(({ name }) => name === '无标签')?.id
    const category_id = categories!.find(({ name }) => name === '未分类')?.id
    const { moments = [] } = tag_id ? await child.ask('moments', { tag_id }) : {}
    const { key_days = [] } = category_id
      ? await child.ask('key_days/list', { is_private: 0, category_id })
      : {}
    return [...moments, ...key_days].map(({ title }) => title)
  }
  const own = ['体检报告', '去市一医院复查']
  const moment = state.moments.find(({ title }) => title === own[0])!
  const keyDay = state.keyDays.find(({ title }) => title === own[1])!
  state.moments.change(moment.id, { tags: [] })
  expect(await found()).toEqual([])
  await toggle(father, '无标签', '未分类')
  expect(await found()).toEqual(own)
  expect((await child.ask('moment', { id: moment.id })).moment).toMatchObject({ title: own[0] })

  // What was kept from the heirs isn't shown to them because its tag or category is deleted.
  const secret = { owner: moment.owner, id: 'untold', name: '不提' }
  state.tags.add({ ...blankTag, ...secret })
  state.categories.add({ ...blankCategory, ...secret })
  state.moments.change(moment.id, { tags: [secret.id] })
  await father.ask('key_day/category/move', { id: keyDay.id, category_id: secret.id })
  await father.ask('moment/tag/delete', secret)
  await father.ask('key_day/category/delete', secret)
  await toggle(father, '默认')
  expect(await found()).toEqual([])

  // It stays so when its owner edits it, or takes an edit back.
  const { id, type, start_time, session_id } = keyDay
  const story = draft({ id: moment.id, title: own[0]! })
  const day = { id, type, start_time, title: own[1]! }
  const sentence = { text: '带上病历', is_private: 0, session_id } as const
  await father.ask('moment/save', story)
  await father.ask('key_day/update', day)
  expect(await found()).toEqual([])
  await father.ask('key_day/publish', sentence)
  await father.ask('key_day/confirm_or_cancel', { id, is_confirm: false })
  expect(await found()).toEqual([])

  const ofOther = state.moments.change('moment-xiaoman-1', { is_withheld: true })
  await toggle(father, '已删标签', '已删分类')
  expect(await found()).toEqual(own)
  expect(state.moments.get(ofOther.id)).toEqual(ofOther)

  // Nor do they see what is written for a tag or category that is gone by then.
  await father.ask('moment/save', { ...story, tag_ids: [secret.id] })
  await father.ask('key_day/update', { ...day, category_id: secret.id })
  expect(await found()).toEqual([])
  await toggle(father, '无标签', '未分类')
  await toggle(father, '无标签', '未分类')
  expect(await found()).toEqual(own)
  await father.ask('key_day/publish', { ...sentence, category_id: secret.id })
  await father.ask('key_day/confirm_or_cancel', { id, is_confirm: true })
  expect(await found()).toEqual([own[0]])
  state.categories.add({ ...blankCategory, ...secret })
  await father.ask('key_day/category/move', { id, category_id: secret.id })
  await father.ask('key_day/publish', sentence)
  await father.ask('key_day/category/delete', secret)
  await father.ask('key_day/confirm_or_cancel', { id, is_confirm: false })
  expect(await found()).toEqual([own[0]])
})

it('lets in the heir alone, and when the owner drops him nobody, without signing him out', async () => {
  const app = await heir()
  const thief = await services.signedIn('13800000002')
  thief.headers['inherit-token'] = app.headers['inherit-token']!
  expect(await thief.call('moments', {})).toMatchObject({ reason: REASON.INHERIT_TOKEN_INVALID })

  const father = await services.signedIn('13800000003')
  const { heirs } = await father.ask('account/inherit', {})
  await father.ask('account/inherit/delete', { ids: heirs!.map(({ id }) => id!) })
  expect(await app.call('moments', {})).toMatchObject({ code: 403, reason: REASON.INHERIT_TOKEN_INVALID })
  expect((await app.ask('user/profile', {})).inherit_relations).toEqual([])

  // Whoever switches his inheritance off chooses anew what the next heir gets.
  await father.ask('account/inherit/is_enable/update', { is_enable: false })
  const next = { username: '周岩', phone: '13800000002' }
  await father.ask('account/inherit/heir/save', { heirs: [next] })
  const [range] = (await father.ask('account/inherit', {})).heirs!
  const all = [range!.tags!, range!.categories!, range!.safe_box_folders!].flat()
  expect(all.filter(({ is_inherit }) => is_inherit)).toEqual([])
})

it('lets the named heir bind a code, again if he likes, and nobody else after him', async () => {
  const bind = async (app: App, account: string, type: 0 | 1) => {
    if (type) await app.ask('email/code/send', { email: account, type: 1 })
    else await app.ask('sms/code/send', { phone: account, type: 5 })
    return app.call('account/inherit/bind', { token: SHEN_FANG_CODE, account, code: '123456', type })
  }
  const stranger = await services.signedIn('13800000002')
  expect(await bind(stranger, '13800000002', 0)).toMatchObject({ code: 400 })

  const app = await services.signedIn('13800000001')
  for (const again of ['13800000001', '13800000001'])
    expect((await bind(app, again, 0)).data?.event_types).toHaveLength(3)
  expect((await app.ask('user/profile', {})).inherit_relations).toMatchObject([{ name: '沈芳' }])
  expect(await bind(stranger, 'heir@example.com', 1)).toMatchObject({ code: 400 })
  expect(await stranger.call('account/inherit/token/check', { token: SHEN_FANG_CODE })).toMatchObject({
    code: 400,
  })
})

it('adds each heir once, three at most, and hands over to each his own code', async () => {
  const owner = await services.signedIn('13900000005')
  const person = (name: string) => ({ username: name, phone: '13900000006', email: '' })
  const heirs = ['阿一', '阿二', '阿三'].map(person)
  await owner.ask('account/inherit/heir/save', { heirs })
  await owner.ask('account/inherit/heir/save', { heirs })
  expect(await owner.call('account/inherit/heir/save', { heirs: [person('阿四')] })).toMatchObject({
    code: 400,
  })
  const known = (await owner.ask('account/inherit', {})).heirs!
  expect(known).toHaveLength(3)
  // What he will write without a tag or a category can be left to them before it exists.
  expect(known[0]).toMatchObject({ tags: [{ name: '无标签' }], categories: [{ name: '未分类' }] })

  const handed = await services
    .app()
    .post<{ heirs: { code: string }[] }>('/stand-in/handover', { phone: '13900000005' })
  expect(new Set(handed.heirs.map(({ code }) => code)).size).toBe(3)
  const [{ code = '' } = {}] = handed.heirs
  expect(await owner.ask('account/inherit/token/check', { token: code.slice(5) })).toMatchObject({
    name: '用户0005',
  })
})

it('opens what an owner has left to nobody but the heir, and ends that with another number', async () => {
  const { state } = services.backend
  const app = await heir()
  const [grant] = state.grants.values().slice(-1)
  const { owner, heir: id } = grant!
  const stranger = await services.signedIn('13800000002')
  expect(await stranger.call('account/inherit/auth/token', { id: owner })).toMatchObject({ code: 404 })

  const ownerApp = await services.signedIn(state.accounts.get(owner)!.phone)
  const heirs = [{ id, username: '周岩', phone: '13800000002' }]
  await ownerApp.ask('account/inherit/heir/save', { heirs })
  expect(await app.call('moments', {})).toMatchObject({ reason: REASON.INHERIT_TOKEN_INVALID })
})
