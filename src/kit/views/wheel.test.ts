import { expect, test } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { pause } from '../pause'
import WheelPicker from './WheelPicker.vue'

test('a tap on "确定" chooses the front row of a turning wheel, and a tapped row stays chosen', async () => {
  const chosen = ref<readonly number[]>([0])
  const confirmed: number[] = []
  const columns = [Array.from({ length: 30 }, (_, row) => String(row))]
  document.body.innerHTML = '<div id="app"></div>'
  const app = createApp(() => [
    h(WheelPicker, {
      columns,
      modelValue: chosen.value,
      'onUpdate:modelValue': (rows) => (chosen.value = rows),
    }),
    h('button', { id: 'confirm', onClick: () => confirmed.push(chosen.value[0]!) }, '确定'),
  ])
  app.mount('#app')
  await pause(100)
  const press = (element: HTMLElement) => {
    element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    element.click()
  }
  const wheel = document.querySelector<HTMLElement>('.column')!
  const confirm = document.querySelector<HTMLElement>('#confirm')!

  press(wheel)
  wheel.scrollTop = 7 * 44 + 10
  await pause(30)
  press(confirm)
  await pause(500)
  press(wheel.querySelectorAll('button')[9]!)
  await nextTick()
  await pause(50)
  press(confirm)
  await pause(500)
  expect([...confirmed, chosen.value[0]]).toEqual([7, 9, 9])
  app.unmount()
})
