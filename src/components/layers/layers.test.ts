import { beforeAll, beforeEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createApp, defineComponent, h, nextTick, ref } from 'vue'
import { runApp } from '@/kit/app'
import { controls } from '@/kit/controls'
import { defineRoutes, navigateTo, onBackPress, pageList } from '@/kit/pages'
import PageStack from '@/kit/pages/PageStack.vue'
import { pause } from '@/kit/pause'
import ActionSheet from './ActionSheet.vue'
import BottomSheet from './BottomSheet.vue'
import DialogCard from './DialogCard.vue'

const isSheetOpen = ref(false)
const isQuestionOpen = ref(false)
const isDuty = ref(false)
const isFormOpen = ref(false)
let told: unknown[] = []

/** Its button lies where the sheet's last row will be. */
const home = defineComponent(() => {
  onBackPress(() => told.push('asked') > 0)
  return () => [
    h('button', {
      style: 'position: absolute; bottom: 0; width: 100%; height: 50px',
      onClick: () => told.push('page', (isSheetOpen.value = true)),
    }),
    h(ActionSheet, {
      modelValue: isSheetOpen.value,
      actions: ['编辑', '删除'],
      'onUpdate:modelValue': (value: boolean) => told.push((isSheetOpen.value = value)),
      onClose: () => told.push('close'),
      onSelect: (index: number) => told.push(index),
      onCancel: () => told.push('cancel'),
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
      onDismiss: isDuty.value ? undefined : () => (isQuestionOpen.value = false),
    }),
  ]
})
const route = (component: ReturnType<typeof defineComponent>) => ({ window: {}, load: async () => component })

beforeAll(async () => {
  defineRoutes({ home: route(home), other: route(defineComponent(() => () => h('p'))) })
  document.body.innerHTML = '<div id="app"></div>'
  await runApp(
    createApp(() => h(PageStack)),
    '/home',
  )
})

beforeEach(async () => {
  isSheetOpen.value = isQuestionOpen.value = isDuty.value = isFormOpen.value = false
  await pause(400)
  told = []
})

const content = () => document.querySelector<HTMLElement>('.action-sheet .content')
const top = () => content()!.getBoundingClientRect().top
const row = (text: string) => [...document.querySelectorAll('button')].find((one) => one.innerText === text)!

test('the second tap of a double tap meets neither the sheet that opens nor the page below one that closes', async () => {
  await userEvent.dblClick(document.querySelector('button')!)
  await pause(400)
  expect(told).toEqual(['page', true])
  told = []
  await userEvent.dblClick(row('取消'))
  await pause(400)
  expect(told).toEqual(['close', false, 'cancel'])
})

test('a sheet opened again while it closes turns round and stays', async () => {
  isSheetOpen.value = true
  await pause(400)
  const [atRest, sheet] = [top(), content()]
  isSheetOpen.value = false
  await pause(150)
  expect(top()).toBeGreaterThan(atRest)
  isSheetOpen.value = true
  await nextTick()
  expect(top(), 'no jump').toBeLessThan(innerHeight)
  await pause(500)
  expect(content()).toBe(sheet)
  expect(top()).toBe(atRest)
  isSheetOpen.value = false
  await pause(500)
  expect(content(), 'a closed sheet is not drawn').toBeNull()
})

test('the back key closes what lies on top in the page in front; where that must be answered, it asks the page', async () => {
  isSheetOpen.value = true
  await nextTick()
  isQuestionOpen.value = true
  await new Promise<void>((complete) => navigateTo({ url: '/other', complete }))
  told = []
  const press = async () => {
    controls.raise('pressBack')
    await pause(100)
    return [pageList().length, isQuestionOpen.value, isSheetOpen.value, told.includes('asked')]
  }
  expect(await press()).toEqual([1, true, true, false])
  expect(await press()).toEqual([1, false, true, false])
  isQuestionOpen.value = isDuty.value = true
  await nextTick()
  expect(await press()).toEqual([1, true, true, true])
})

test('field and button of a tall sheet stand above the keyboard, and a question that opens later above both', async () => {
  isFormOpen.value = true
  await pause(400)
  const field = document.querySelector('input')!
  field.focus()
  controls.raise('keyboard', 300)
  await pause(400)
  const button = row('保存').getBoundingClientRect()
  expect(button.top).toBeGreaterThan(0)
  expect(button.bottom).toBeLessThanOrEqual(innerHeight - 300)
  expect(Math.floor(field.getBoundingClientRect().bottom)).toBeLessThanOrEqual(Math.ceil(button.top))
  isQuestionOpen.value = true
  await pause(400)
  expect(document.elementFromPoint(innerWidth / 2, (innerHeight - 300) / 2)?.textContent).toBe('问题')
  controls.raise('keyboard', 0)
})
