import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { RequestOf } from '../../../contract/calls'
import { type Answer, REASON } from '../../../contract/envelope'
import { MOMENT_BIZ, type MomentPage } from '../../../contract/moments'
import type { MomentComment } from '../../../contract/stories'
import { type App, draft, startTestServices } from '../../test-services'

let services: Awaited<ReturnType<typeof startTestServices>>
let xiaoman: App
let zhouYan: App
beforeAll(async () => {
  services = await startTestServices()
  xiaoman = await services.signedIn('13800000001')
  zhouYan = await services.signedIn('13800000002')
})
afterAll(() => services.close())

type Loose = (path: string, request: object) => Promise<Answer>

const idsOf = ({ moments = [] }: MomentPage) => moments.map(({ id }) => id!)

/** Every page of a list; `between` runs before each further one. */
async function allIds(app: App, request: RequestOf<'moments'>, between = async () => {}): Promise<string[]> {
  const first = await app.ask('moments', request)
  const ids = idsOf(first)
  for (let cursor = first.next_cursor; cursor;) {
    await between()
    const next = await app.ask('moments', { ...request, cursor })
    ids.push(...idsOf(next))
    cursor = next.next_cursor
  }
  return ids
}

it('shows two friends each other’s public stories and no private one', async () => {
  const { moments } = services.backend.state
  for (const app of [xiaoman, zhouYan]) {
    const community = await allIds(app, { biz: MOMENT_BIZ.COMMUNITY })
    expect(new Set(community)).toEqual(
      new Set(moments.filter(({ is_public }) => is_public).map(({ id }) => id)),
    )
  }
  const secret = moments.find(({ owner, is_public }) => owner === 'user-lin-xiaoman' && !is_public)!.id
  const call: Loose = zhouYan.call.bind(zhouYan) as Loose
  for (const [path, request] of [
    ['moment', { id: secret }],
    ['moment/likes', { moment_id: secret }],
    ['moment/comments', { moment_id: secret }],
    ['moment/comment/create', { moment_id: secret, content: '你好' }],
    ['moment/like', { moment_id: secret, is_like: true }],
    ['moment/collect', { moment_id: secret, is_collect: true }],
    ['moment/report', { moment_id: secret }],
  ] as const)
    expect([path, (await call(path, request)).code]).toEqual([path, 404])
})

it('lets nobody change what belongs to another', async () => {
  const { state } = services.backend
  const openVault = async (app: App, password: string) => {
    app.headers['safe-box-token'] = (await app.ask('safe_box/open', { password })).safe_box_token!
  }
  await openVault(xiaoman, '135790')
  await zhouYan.ask('safe_box/password/set', { password: '246802' })
  await openVault(zhouYan, '246802')

  const keyDay = { type: 2, title: '搬进新家', start_time: '2024-06-01 00:00:00' } as const
  await xiaoman.ask('search/site/keyword', { keyword: '爸爸' })
  for (const app of [xiaoman, zhouYan]) await app.ask('key_day/update', { ...keyDay, id: '' })
  const ownKeyDay = state.keyDays.find(({ owner }) => owner === 'user-zhou-yan')!.id
  await xiaoman.ask('key_day/category/save', { name: '搬家' })
  await xiaoman.ask('safe_box/folder/create', { name: '合同' })
  const item = { title: '门锁', content: '', template_type: 0 } as const
  await xiaoman.ask('safe_box/file/save', item)
  const { moments, comments, tags, searches, keyDays, categories, folders, vaultItems } = state
  type Kept = { values(): { id: string; owner: string }[] }
  const ownedBy = (table: Kept) => table.values().filter(({ owner }) => owner === 'user-lin-xiaoman')
  const theirs = (table: Kept) => ownedBy(table).at(-1)!.id
  const kept = () =>
    [moments, comments, tags, searches, keyDays, categories, folders, vaultItems].map(ownedBy)
  const before = structuredClone(kept())

  const call: Loose = zhouYan.call.bind(zhouYan) as Loose
  for (const [path, request] of [
    ['moment/save', draft({ id: theirs(moments) })],
    ['moment/delete', { id: theirs(moments) }],
    ['moment/is_featured/update', { id: theirs(moments), is_featured: true }],
    ['moment/is_public/update', { id: theirs(moments), is_public: true }],
    ['moment/tag/save', { id: theirs(tags), name: '我的' }],
    ['moment/tag/delete', { id: theirs(tags) }],
    ['moment/comment/delete', { comment_id: theirs(comments) }],
    ['search/keywords/delete', { ids: [theirs(searches)] }],
    ['key_day/update', { ...keyDay, id: theirs(keyDays) }],
    ['key_day/delete', { id: theirs(keyDays) }],
    ['key_day/confirm_or_cancel', { id: theirs(keyDays), is_confirm: false }],
    ['key_day/is_pin/update', { id: theirs(keyDays), is_pin: true }],
    ['key_day/is_private/update', { id: theirs(keyDays), is_private: 1 }],
    ['key_day/category/move', { id: theirs(keyDays), category_id: '' }],
    ['key_day/category/move', { id: ownKeyDay, category_id: theirs(categories) }],
    ['key_day/category/save', { id: theirs(categories), name: '我的' }],
    ['key_day/category/delete', { id: theirs(categories) }],
    ['safe_box/folder/update', { id: theirs(folders), name: '我的' }],
    ['safe_box/folder/delete', { id: theirs(folders) }],
    ['safe_box/file/save', { ...item, id: theirs(vaultItems) }],
    ['safe_box/file/attachment/add', { id: theirs(vaultItems), file: { url: 'http://a.b/c', name: 'c' } }],
    ['safe_box/file/folder/update', { id: theirs(vaultItems), folder_id: '' }],
    ['safe_box/file/delete', { id: theirs(vaultItems) }],
  ] as const)
    expect([path, (await call(path, request)).code]).toEqual([path, 404])
  await zhouYan.ask('moment/tags/sort', { tag_ids: [theirs(tags)] })
  // A phone chooses its own push token; what is called so must not go when he signs out.
  const thief = await services.signedIn('13800000002')
  await thief.ask('device/register', { deviceToken: 'user-lin-xiaoman', pushPlatform: 'umeng' })
  await thief.ask('account/logout', {})
  expect(kept()).toEqual(before)
})

it('finds what one has written, and no private key day', async () => {
  const keyDay = { id: '', type: 3, start_time: '2027-03-01 09:00:00' } as const
  await zhouYan.ask('key_day/update', { ...keyDay, title: '看牙医', is_private: 1 })
  await zhouYan.ask('key_day/update', { ...keyDay, title: '牙医朋友的画展' })
  const { key_days } = await zhouYan.ask('search/site/keyword', { keyword: ' 牙医 ' })
  expect(key_days!.map(({ title }) => title)).toEqual(['牙医朋友的画展'])
  await zhouYan.ask('search/site/keyword', { keyword: '相机' })
  await zhouYan.ask('search/site/keyword', { keyword: '牙医' })
  const { histories } = await zhouYan.ask('search/keywords', { biz: 1 })
  expect(histories!.map(({ keyword }) => keyword)).toEqual(['牙医', '相机'])
})

it('moves a story into every list when it is published, and out of them when it is made private', async () => {
  const topic_id = 'topic-12'
  const location = { name: '人民公园', province: '四川省', city: '成都市' }
  const { id } = await xiaoman.ask('moment/save', draft({ title: '一朵像鲸鱼的云', location }))
  const places = async () => {
    const [all, city, topic, followed, home, searched] = await Promise.all(
      [
        { biz: MOMENT_BIZ.COMMUNITY },
        { biz: MOMENT_BIZ.COMMUNITY, city: '成都' },
        { biz: MOMENT_BIZ.COMMUNITY, topic_id },
        { biz: MOMENT_BIZ.FOLLOW },
        { biz: MOMENT_BIZ.OTHER, user_id: 'user-lin-xiaoman' },
        { biz: MOMENT_BIZ.COMMUNITY, keyword: '像鲸鱼' },
      ].map((request) => zhouYan.ask('moments', request)),
    )
    const found = await zhouYan.ask('community/search', { keyword: '像鲸鱼' })
    const liked = await zhouYan.ask('moments', { biz: MOMENT_BIZ.LIKE })
    return [all, city, topic, followed, home, searched, found.moments, liked].map(
      (list) => idsOf(list!)[0] === id,
    )
  }
  const publish = (is_public: boolean) =>
    xiaoman.ask('moment/is_public/update', { id: id!, is_public, topic_ids: is_public ? [topic_id] : [] })

  expect(new Set(await places())).toEqual(new Set([false]))
  await publish(true)
  await zhouYan.ask('moment/like', { moment_id: id!, is_like: true })
  expect(new Set(await places())).toEqual(new Set([true]))
  await publish(false)
  expect(new Set(await places())).toEqual(new Set([false]))
  expect((await xiaoman.ask('moment', { id: id! })).moment).toMatchObject({ topics: [], is_public: false })
})

it('takes a photo off the storage with the last thing that shows it, whoever has written that', async () => {
  const photos = (...image_urls: string[]) => draft({ media: { image_urls, videos: [] } })
  const upload = async (app: App, count: number) =>
    Promise.all(Array.from({ length: count }, async () => (await app.upload('a photo')).url))
  const statuses = (urls: string[]) => Promise.all(urls.map(async (url) => (await fetch(url)).status))

  const urls = await upload(xiaoman, 5)
  const [edited, deleted, shared, taken, unused] = urls as [string, string, string, string, string]
  const { id = '' } = await xiaoman.ask('moment/save', photos(edited, deleted, shared, taken))
  await xiaoman.ask('moment/save', photos(shared))
  await zhouYan.ask('feedback/submit', { content: edited })
  const story = await zhouYan.ask('moment/save', photos(shared, taken, unused))
  await xiaoman.ask('moment/save', { ...photos(deleted, shared, taken), id })
  expect(await statuses(urls)).toEqual([404, 200, 200, 200, 200])
  await xiaoman.ask('moment/delete', { id })
  expect(await statuses(urls)).toEqual([404, 404, 200, 200, 200])
  expect(await xiaoman.call('moment/save', photos(shared, deleted))).toMatchObject({ code: 400 })
  const uploadAgain = async (url: string) =>
    (await xiaoman.upload('another photo', { name: url.split('/').at(-1) })).status
  expect(await Promise.all([shared, taken].map(uploadAgain))).toEqual([200, 403])
  // A photo that its owner is still writing about doesn't go because somebody else has named it.
  await zhouYan.ask('moment/delete', { id: story.id! })
  expect(await statuses(urls)).toEqual([404, 404, 200, 404, 200])

  const leaver = await services.signedIn('13900000041')
  const left = await upload(leaver, 3)
  await leaver.ask('moment/save', photos(left[0]!, left[1]!))
  const copy = await zhouYan.ask('moment/save', photos(left[0]!))
  await leaver.ask('account/close', {})
  for (const offset of [8 * 24 * 3600_000, 0]) {
    await services.app().post('/stand-in/clock', { offset })
    await services.app().call('server/public_key', {})
  }
  expect(await statuses(left)).toEqual([200, 404, 404])
  await zhouYan.ask('moment/delete', { id: copy.id! })
  expect(await statuses(left)).toEqual([404, 404, 404])
})

it('keeps tags, categories and folders as their owner puts them, with what he left out behind', async () => {
  const app = await services.signedIn('13900000031')
  await app.ask('safe_box/password/set', { password: '135790' })
  app.headers['safe-box-token'] = (await app.ask('safe_box/open', { password: '135790' })).safe_box_token!
  for (const name of ['甲', '乙', '丙']) {
    await app.ask('moment/tag/save', { name })
    await app.ask('key_day/category/save', { name })
    await app.ask('safe_box/folder/create', { name })
  }
  const lists = async () => [
    (await app.ask('moment/tags', {})).tags!.slice(1),
    (await app.ask('key_day/categories', {})).categories!,
    (await app.ask('safe_box/folders', {})).folders!,
  ]
  const idsFor = (list: { id?: string; name?: string }[]) =>
    ['丙', '甲'].map((name) => list.find((one) => one.name === name)!.id!)
  const [tags, categories, folders] = (await lists()).map(idsFor) as [string[], string[], string[]]
  await app.ask('moment/tags/sort', { tag_ids: tags })
  await app.ask('key_day/categories/sort', { ids: categories })
  await app.ask('safe_box/folders/drag_sort', { folder_ids: folders })
  expect((await lists()).map((list) => list.map(({ name }) => name))).toEqual([
    ['丙', '甲', '乙'],
    ['丙', '甲', '将至', '往昔', '乙'],
    ['丙', '甲', '默认', '乙'],
  ])
})

it('tells others nothing that only its owner may know', async () => {
  await services.app().post('/stand-in/handover', { phone: '13800000004' })
  const own = await xiaoman.ask('user/profile', {})
  const seen = await zhouYan.ask('user/profile', { user_id: 'user-lin-xiaoman' })
  expect(own).toMatchObject({
    user: { phone: '13800000001' },
    profile: { real_name_info: { id_card: expect.stringMatching(/^4403/) } },
    inherit_relations: [{ name: '林建国' }],
  })
  expect(seen.user?.phone).toBe('138****0001')
  expect(seen.profile?.real_name_info).toEqual({ name: '林小满' })
  expect(Object.keys(own).filter((field) => !(field in seen))).toEqual([
    'new_fans_count',
    'is_open_inherit',
    'inherit_relations',
  ])
})

it('keeps the order in which things came, however quickly', async () => {
  const moment_time = Math.floor(Date.now() / 1000)
  const ids: string[] = []
  for (let count = 0; count < 5; count++) {
    const { id = '' } = await xiaoman.ask('moment/save', draft({ is_public: true, moment_time }))
    ids.unshift(id)
  }
  for (const moment_id of ids) await zhouYan.ask('moment/like', { moment_id, is_like: true })
  expect(idsOf(await xiaoman.ask('moments', { biz: MOMENT_BIZ.PERSONAL })).slice(0, 5)).toEqual(ids)
  expect(idsOf(await zhouYan.ask('moments', { biz: MOMENT_BIZ.COMMUNITY })).slice(0, 5)).toEqual(ids)
  expect(idsOf(await zhouYan.ask('moments', { biz: MOMENT_BIZ.LIKE })).slice(0, 5)).toEqual(ids.toReversed())

  const [moment_id = ''] = ids
  const talk = async () => (await zhouYan.ask('moment/comments', { moment_id })).comments!
  for (const content of ['一', '二', '三']) await zhouYan.ask('moment/comment/create', { moment_id, content })
  const comment_id = (await talk())[0]!.id!
  for (const content of ['甲', '乙', '丙']) await zhouYan.ask('moment/comment/reply', { comment_id, content })
  const said = (comments: MomentComment[] = []) => comments.map(({ content }) => content)
  const comments = await talk()
  expect(said(comments)).toEqual(['三', '二', '一'])
  expect(said(comments[0]!.child_comments!.comments)).toEqual(['甲', '乙', '丙'])
})

it('neither repeats nor skips stories when others arrive while one reads on', async () => {
  const before = await allIds(zhouYan, { biz: MOMENT_BIZ.COMMUNITY })
  const publish = async () => void (await xiaoman.ask('moment/save', draft({ is_public: true })))
  expect(await allIds(zhouYan, { biz: MOMENT_BIZ.COMMUNITY }, publish)).toEqual(before)
})

describe('a conversation', () => {
  it('keeps answers in their thread, counts all, and goes with its first comment', async () => {
    const { id: moment_id = '' } = await xiaoman.ask('moment/save', draft({ is_public: true }))
    const comments = async () => (await xiaoman.ask('moment/comments', { moment_id })).comments!
    const count = async () => (await xiaoman.ask('moment', { id: moment_id })).moment!.comment_count
    await xiaoman.ask('moment/notifications', {})
    await zhouYan.ask('moment/comment/create', { moment_id, content: '去哪里走的？' })
    const [first] = await comments()
    await xiaoman.ask('moment/comment/reply', { comment_id: first!.id!, content: '南头古城' })
    const answer = (await comments())[0]!.child_comments!.comments![0]!
    await zhouYan.ask('moment/comment/reply', { comment_id: answer.id!, content: '下次叫我' })

    const [thread] = await comments()
    expect(thread).toMatchObject({ child_count: 2, user: { username: '周岩' } })
    expect(thread!.child_comments!.comments!.find(({ reply_user }) => reply_user)).toMatchObject({
      content: '下次叫我',
      parent_id: first!.id,
      reply_user: { username: '林小满' },
    })
    expect(await count()).toBe(3)
    expect(await xiaoman.ask('moment/notifications/unread/count', {})).toEqual({ unread_count: 2 })
    expect((await xiaoman.ask('moment/notifications', {})).messages![0]).toMatchObject({
      sender: { username: '周岩' },
    })
    expect(await xiaoman.ask('moment/notifications/unread/count', {})).toEqual({ unread_count: 0 })

    await zhouYan.ask('moment/comment/delete', { comment_id: first!.id! })
    expect([await count(), await comments()]).toEqual([0, []])
  })

  it('is for people who have shown who they are', async () => {
    const stranger = await services.signedIn('13900000009')
    const call: Loose = stranger.call.bind(stranger) as Loose
    const { id } = services.backend.state.moments.find(({ is_public }) => is_public)!
    for (const [path, request] of [
      ['moment/save', draft({ is_public: true })],
      ['moment/comment/create', { moment_id: id, content: '你好' }],
      ['user/follow', { follow_user_id: 'user-zhou-yan', is_follow: true }],
    ] as const)
      expect([path, (await call(path, request)).reason]).toEqual([path, REASON.REAL_NAME])
    await stranger.ask('moment/save', draft())
  })
})
