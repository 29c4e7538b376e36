import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { defineComponent, h, nextTick, type Ref, ref } from 'vue'
import { controls } from '@/kit/controls'
import { loadDialogs, showModal } from '@/kit/dialogs'
import { openLayer } from '@/kit/layers'
import { navigateTo, onBackPress, pageList } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { open, runPages } from '@/testing/pages'
import { touch } from '@/testing/touch'
import ActionSheet from './ActionSheet.vue'
import BottomSheet from './BottomSheet.vue'
import DeleteConfirmDialog from './DeleteConfirmDialog.vue'
import DialogCard from './DialogCard.vue'

const isSheetOpen = ref(false)
const isQuestionOpen = ref(false)
const mustBeAnswered = ref(false)
const isFormOpen = ref(false)
const isDeletionOpen = ref(false)
let events: unknown[] = []

/** The page's button is where the last row of the sheet will be. */
const home = defineComponent(() => {
  onBackPress(() => events.push('asked') > 0)
  return () => [
    h('button', {
      style: 'position: absolute; bottom: 0; width: 100%; height: 50px',
      onClick: () => events.push('page', (isSheetOpen.value = true)),
    }),
    h(ActionSheet, {
      modelValue: isSheetOpen.value,
      actions: ['编辑', '删除'],
      'onUpdate:modelValue': (value: boolean) => events.push((isSheetOpen.value = value)),
      onSelect: (index: number) => events.push(index),
    }),
    h(BottomSheet, { modelValue: isFormOpen.value, zIndex: 10_030 }, () =>
      h('form', { style: 'display: flex; flex-direction: column; height: 90vh' }, [
        h('ul', { style: 'flex: 1; min-height: 0; overflow: auto' }, [
          h('li', { style: 'height: 2000px' }),
          h('input'),
        ]),
        h('button', '保存'),
      ]),
    ),
    h(DialogCard, {
      visible: isQuestionOpen.value,
      title: '问题',
      onDismiss: mustBeAnswered.value ? undefined : () => (isQuestionOpen.value = false),
    }),
    h(DeleteConfirmDialog, {
      modelValue: isDeletionOpen.value,
      'onUpdate:modelValue': (value: boolean) => (isDeletionOpen.value = value),
      onConfirm: () => events.push('deleted'),
    }),
  ]
})
beforeAll(async () => {
  await runPages({ home }, ['other'])
  await open('/home')
})

beforeEach(async () => {
  isSheetOpen.value = isQuestionOpen.value = mustBeAnswered.value = isFormOpen.value = false
  isDeletionOpen.value = false
  await expect.poll(() => document.querySelector('.mask')).toBeNull()
  events = []
})

afterEach(() => void vi.useRealTimers())

const content = () => document.querySelector<HTMLElement>('.action-sheet .content')
const top = () => content()!.getBoundingClientRect().top
/** Opens a sheet and waits until it has slid up. */
async function slideUp(isOpen: Ref<boolean>) {
  isOpen.value = true
  const sheet = () => [...document.querySelectorAll('.content')].at(-1)
  await expect.poll(() => sheet()?.getBoundingClientRect().bottom).toBe(innerHeight)
}
const row = (text: string) => [...document.querySelectorAll('button')].find((one) => one.innerText === text)!

test('the second tap of a double tap reaches neither an opening sheet nor the page below a closing one', async () => {
  // However slow the machine is, its second click belongs to the first.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] })
  await userEvent.dblClick(document.querySelector('button')!)
  await vi.advanceTimersByTimeAsync(400)
  expect(events).toEqual(['page', true])
  events = []
  await userEvent.dblClick(row('取消'))
  // A busy machine begins to close it later.
  const closing = async () => (await vi.advanceTimersByTimeAsync(400), document.querySelector('.mask'))
  await expect.poll(closing).toBeNull()
  expect(events).toEqual([false])
})

test('a second, impatient tap deletes nothing', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  isDeletionOpen.value = true
  await expect.poll(() => row('确定删除')).toBeTruthy()
  const { x, y, width, height } = row('确定删除').getBoundingClientRect()
  isDeletionOpen.value = false
  const tapThere = async (time = 0) => {
    await touch('touchStart', { x: x + width / 2, y: y + height / 2 })
    vi.advanceTimersByTime(time)
    await touch('touchEnd')
    await pause(100)
  }
  await tapThere(400)
  isDeletionOpen.value = true
  await expect.poll(() => row('确定删除')).toBeTruthy()
  vi.advanceTimersByTime(750)
  await tapThere()
  expect(events).toEqual([])
  vi.advanceTimersByTime(300)
  await tapThere()
  expect(events).toEqual(['deleted'])

  // Opened by something else, such as the back key, the question can be answered at once.
  vi.advanceTimersByTime(2000)
  isDeletionOpen.value = true
  await expect.poll(() => row('确定删除')).toBeTruthy()
  await tapThere()
  expect(events).toEqual(['deleted', 'deleted'])
})

test('a tap on the mask closes the sheet, but not one that was meant for what the mask has just covered', async () => {
  const tapMask = () => document.querySelector<HTMLElement>('.action-sheet .mask')!.click()
  isSheetOpen.value = true
  await nextTick()
  tapMask()
  expect(isSheetOpen.value).toBe(true)
  await pause(450)
  tapMask()
  expect(isSheetOpen.value).toBe(false)
})

test('a finger that has opened a sheet by a long press chooses nothing when it is lifted', async () => {
  const { x, y } = document.querySelector('button')!.getBoundingClientRect()
  await touch('touchStart', { x: x + 100, y: y + 20 })
  isSheetOpen.value = true
  await pause(450)
  await touch('touchEnd')
  await pause(100)
  expect(events).toEqual([])
})

test('a closing sheet takes no taps; what it uncovers does', async () => {
  await slideUp(isSheetOpen)
  const { x, y } = row('编辑').getBoundingClientRect()
  isSheetOpen.value = false
  await nextTick()
  const at = (offset: number) => document.elementFromPoint(x + 5, offset)?.closest('[role="dialog"]')
  expect(content()).not.toBeNull()
  expect([at(y + 5), at(5)]).toEqual([null, null])
})

test('a sheet that is reopened while closing slides back up', async () => {
  await slideUp(isSheetOpen)
  const [atRest, sheet] = [top(), content()]
  isSheetOpen.value = false
  await expect.poll(top).toBeGreaterThan(atRest)
  isSheetOpen.value = true
  await nextTick()
  expect(top(), 'no jump').toBeLessThan(innerHeight)
  await expect.poll(top).toBe(atRest)
  expect(content()).toBe(sheet)
  isSheetOpen.value = false
  await expect.poll(content, { message: 'a closed sheet is not drawn' }).toBeNull()
})

test('the back key closes what lies on top; if that must be answered, it asks the page', async () => {
  await loadDialogs()
  const answer = showModal({ title: '问题' })
  isSheetOpen.value = true
  await nextTick()
  controls.raise('pressBack')
  expect([(await answer).cancel, isSheetOpen.value]).toEqual([true, true])
  isQuestionOpen.value = true
  await new Promise<void>((complete) => navigateTo({ url: '/other', complete }))
  events = []
  const press = async () => {
    controls.raise('pressBack')
    await expect.poll(() => pageList().length).toBe(1)
    return [isQuestionOpen.value, isSheetOpen.value, events.includes('asked')]
  }
  expect(await press()).toEqual([true, true, false])
  expect(await press()).toEqual([false, true, false])
  isQuestionOpen.value = mustBeAnswered.value = true
  await nextTick()
  expect(await press()).toEqual([true, true, true])
})

test('the back key closes a sheet also while the app waits for a question of the system', async () => {
  const endWaiting = openLayer({})
  isSheetOpen.value = true
  await nextTick()
  controls.raise('pressBack')
  expect([isSheetOpen.value, events.includes('asked')]).toEqual([false, false])
  endWaiting()
})

test('field and button of a tall sheet are above the keyboard, and a later dialog is above the sheet', async () => {
  await slideUp(isFormOpen)
  const field = document.querySelector('input')!
  field.focus()
  controls.raise('keyboard', 300)
  // A busy phone draws the next frame late.
  for (const end = performance.now() + 400; performance.now() < end;);
  const button = () => row('保存').getBoundingClientRect()
  await expect.poll(() => button().bottom).toBeLessThanOrEqual(innerHeight - 300)
  await expect
    .poll(() => Math.floor(field.getBoundingClientRect().bottom - button().top))
    .toBeLessThanOrEqual(0)
  expect(button().top).toBeGreaterThan(0)
  expect(document.body.style.translate, 'the page stays').toBe('')
  isQuestionOpen.value = true
  const middle = () => document.elementFromPoint(innerWidth / 2, (innerHeight - 300) / 2)
  await expect.poll(() => middle()?.textContent).toBe('问题')
  controls.raise('keyboard', 0)
})
