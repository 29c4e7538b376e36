import { afterEach, expect, test } from 'vitest'
import { type App, createApp, h, nextTick, ref } from 'vue'
import { pause } from '@/kit/pause'
import ActionSheet from './ActionSheet.vue'

const content = () => document.querySelector<HTMLElement>('[role=dialog] > .content')
const row = (text: string) => [...document.querySelectorAll('button')].find((one) => one.innerText === text)!
let app: App

function open() {
  const isOpen = ref(true)
  const told: unknown[] = []
  app = createApp(() =>
    h(ActionSheet, {
      modelValue: isOpen.value,
      actions: ['编辑', '删除'],
      'onUpdate:modelValue': (value: boolean) => told.push((isOpen.value = value)),
      onSelect: (index: number) => told.push(index),
      onCancel: () => told.push('cancel'),
    }),
  )
  app.mount(document.body.appendChild(document.createElement('div')))
  return { isOpen, told }
}

afterEach(() => app.unmount())

test('a sheet opened again while it closes turns round and stays', async () => {
  const { isOpen } = open()
  await pause(400)
  const atRest = content()!.getBoundingClientRect().top
  const sheet = content()

  isOpen.value = false
  await pause(150)
  const onItsWay = content()!.getBoundingClientRect().top
  expect(onItsWay).toBeGreaterThan(atRest)
  isOpen.value = true
  await nextTick()
  expect(content()!.getBoundingClientRect().top, 'no jump').toBeLessThan(innerHeight)

  await pause(500)
  expect(content()).toBe(sheet)
  expect(content()!.getBoundingClientRect().top).toBe(atRest)

  isOpen.value = false
  await pause(500)
  expect(content(), 'a closed sheet is not drawn').toBeNull()
})

test('a choice is told once, after the sheet has asked to be closed', async () => {
  const { told } = open()
  await pause(400)
  row('删除').click()
  await nextTick()
  expect(told).toEqual([false, 1])
  const { x, y } = row('编辑').getBoundingClientRect()
  expect(document.elementFromPoint(x + 5, y + 5), 'the next tap goes to the page').not.toBe(row('编辑'))
})
