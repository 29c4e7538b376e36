import { beforeAll, expect, test } from 'vitest'
import { controls } from '@/kit/controls'
import { navigateTo } from '@/kit/pages'
import { open, runPages, service, tap, toasts } from '@/testing/pages'
import { newHeir } from '@/utils/inheritance'
import HeirsPage from './index.vue'

const HEIRS = 'pages/inherit-set-inheritor/index'

beforeAll(() => runPages({ [HEIRS]: HeirsPage }, ['pages/launch/index', 'pages/inherit-select-range/index']))

const fill = (values: string[]) =>
  document.querySelectorAll('input').forEach((field, index) => {
    field.value = values[index] ?? ''
    field.dispatchEvent(new InputEvent('input'))
  })

test('an heir who was removed after a lost answer is removed at the service too', async () => {
  await open(`/${HEIRS}?mode=next`)
  await expect.poll(() => document.querySelectorAll('input').length).toBe(3)
  document.querySelector<HTMLElement>('.add')!.click()
  await expect.poll(() => document.querySelectorAll('input').length).toBe(6)
  const [first, second] = [
    { username: '甲甲', phone: '13900000001', email: '' },
    { username: '乙乙', phone: '13900000002', email: '' },
  ]
  fill([first, second].flatMap((heir) => Object.values(heir)))
  service.answers = { save: service.LOST }
  tap('下一步')
  await expect.poll(() => service.calls).toContain('save')
  await expect.poll(() => document.querySelector('form')!.inert).toBe(false)
  service.answers = {
    inherit: {
      heirs: [
        { id: '1', ...first },
        { id: '2', ...second },
      ],
    },
    delete: {},
    save: {},
  }
  document.querySelector<HTMLElement>('[aria-label="删除继承人一"]')!.click()
  await expect.poll(() => document.body.textContent).toContain('确认删除「甲甲」')
  tap('确定删除')
  await expect.poll(() => document.querySelectorAll('input').length).toBe(3)
  tap('下一步')
  await expect.poll(() => service.requests.delete).toEqual({ ids: ['1'] })
  await expect.poll(() => service.requests.save).toMatchObject({ heirs: [{ id: '2', username: '乙乙' }] })
})

const people = [
  { username: '甲甲', phone: '13900000001', email: '' },
  { username: '乙乙', phone: '13900000002', email: '' },
]
const heirs = people.map((person, index) => ({ ...newHeir(), id: String(index + 1), ...person }))

/** As the management page does. */
async function openForHeirs() {
  await open('/pages/launch/index')
  navigateTo({
    url: `/${HEIRS}`,
    success: ({ eventChannel }) => eventChannel.emit('inherit:heirs', { heirs, isSingle: false }),
  })
  await expect.poll(() => document.querySelectorAll('input').length).toBe(6)
  service.requests = {}
}
const renameSecond = (username: string) =>
  fill([people[0]!, { ...people[1]!, username }].flatMap((person) => Object.values(person)))

test('only what was changed here is sent, also when it is changed back after a lost answer', async () => {
  await openForHeirs()
  for (const [stored, username] of [
    ['乙乙', '丙丙'],
    ['丙丙', '乙乙'],
  ] as const) {
    service.answers = {
      inherit: { heirs: [heirs[0], { ...heirs[1], username: stored }] },
      save: service.LOST,
    }
    renameSecond(username)
    tap('保存')
    await expect.poll(() => service.requests.save).toMatchObject({ heirs: [{ id: '2', username }] })
    await expect.poll(() => document.querySelector('form')!.inert).toBe(false)
  }
})

test('an heir keeps what another phone has corrected, and comes back only by a second tap if it has deleted him', async () => {
  const corrected = { phone: '13900000003', avatar: 'new.jpg' }
  service.answers = { inherit: { heirs: [{ ...heirs[1], ...corrected }] }, save: {} }
  await openForHeirs()
  renameSecond('丙丙')
  tap('保存')
  await expect
    .poll(() => service.requests.save)
    .toMatchObject({ heirs: [{ id: '2', username: '丙丙', ...corrected }] })

  service.answers = { inherit: { heirs: [heirs[0]] }, save: {} }
  await openForHeirs()
  renameSecond('丙丙')
  tap('保存')
  await expect.poll(toasts).toContain('「乙乙」已在其他设备上删除，再次保存会重新添加')
  await expect.poll(() => document.querySelector('form')!.inert).toBe(false)
  expect(service.requests.save).toBeUndefined()
  tap('保存')
  await expect
    .poll(() => service.requests.save)
    .toMatchObject({ heirs: [{ id: undefined, username: '丙丙' }] })
})

test('a person who was put in the place of an heir elsewhere is never mixed with what was changed here', async () => {
  const other = { username: '王五', phone: '', email: 'wang@a.cn' }
  service.answers = { inherit: { heirs: [{ ...heirs[1], ...other }] }, save: {} }
  await openForHeirs()
  renameSecond('丙丙')
  controls.set('dialogs.showModal', { answer: { confirm: false } })
  tap('保存')
  await expect.poll(() => service.calls).toContain('inherit')
  await expect.poll(() => document.querySelector('form')!.inert).toBe(false)
  expect(service.requests.save).toBeUndefined()
  controls.set('dialogs.showModal', { answer: { confirm: true } })
  tap('保存')
  await expect
    .poll(() => service.requests.save)
    .toMatchObject({ heirs: [{ ...people[1], username: '丙丙' }] })
})
