import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { drag, touch } from '@/testing/touch'
import { pause } from '../pause'
import WheelPicker from './WheelPicker.vue'

test('a tap on "确定" chooses the front row of a turning wheel, a tapped row stays chosen, and a finger holds the wheel', async () => {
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
  const turned = new Promise((resolve) => wheel.addEventListener('scroll', resolve, { once: true }))
  wheel.scrollTop = 7 * 44 + 10
  await turned
  press(confirm)
  await pause(500)
  press(wheel.querySelectorAll('button')[9]!)
  await nextTick()
  await pause(50)
  press(confirm)
  await pause(500)
  expect([...confirmed, chosen.value[0]]).toEqual([7, 9, 9])

  const { x, y } = wheel.getBoundingClientRect()
  await drag({ x: x + 50, y: y + 150 }, { x: x + 50, y: y + 80 })
  await pause(200)
  const held = wheel.scrollTop
  await pause(500)
  expect([wheel.scrollTop, chosen.value[0]]).toEqual([held, 9])
  await touch('touchEnd')
  await expect.poll(() => chosen.value[0]).toBeGreaterThan(9)

  // A row that is tapped while the wheel still turns: a busy phone needs a while until it turns there.
  vi.spyOn(wheel, 'scrollTo').mockImplementation(() => {})
  wheel.dispatchEvent(new Event('scroll'))
  press(wheel.querySelectorAll('button')[20]!)
  await pause(200)
  press(confirm)
  expect(confirmed.at(-1)).toBe(20)
  app.unmount()
})
