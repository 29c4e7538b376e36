import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { useGlobalPicker } from '@/hooks/use-global-picker'
import { controls } from '@/kit/controls'
import { currentRoute, open as openPage, runPages, tap } from '@/testing/pages'
import { resetNavigationLock } from '@/utils/navigation'
import type { PickerOptions, PickerResult } from '@/utils/picker/options'
import picker from './picker.vue'

const HOME = 'pages/home/index'
const PICKER = 'pages/common/picker'

test('each opening of the picker has one answer', async () => {
  let open!: (options: PickerOptions) => Promise<PickerResult | undefined>
  const home = defineComponent(() => {
    open = useGlobalPicker().openGlobalPicker
    return () => h('p')
  })
  await runPages({ [HOME]: home, [PICKER]: picker }, ['pages/launch/index'])
  await openPage(`/${HOME}`)

  const answered = vi.fn()
  async function choose(options: PickerOptions, how: () => unknown) {
    answered.mockClear()
    await expect.poll(() => document.querySelectorAll('.page').length).toBe(1)
    resetNavigationLock()
    void open(options).then(answered)
    // A quick second tap, on another row.
    expect(await open({ mode: 'time' })).toBeUndefined()
    await expect.poll(currentRoute).toBe(PICKER)
    await expect.poll(() => document.body.textContent).toContain('确定')
    how()
    await expect.poll(() => answered.mock.calls.length).toBe(1)
    return answered.mock.calls[0]![0] as unknown
  }
  const range = ['小学', '中学', '大学']
  expect(await choose({ mode: 'selector', range, value: 2 }, () => tap('确定'))).toBe(2)
  expect(await choose({ mode: 'selector', range }, () => tap('取消'))).toBeUndefined()
  expect(await choose({ mode: 'selector', range }, () => controls.raise('pressBack'))).toBeUndefined()
  expect(await choose({ mode: 'time', value: '9:05' }, () => tap('确定'))).toBe('09:05')
  expect(await choose({ value: '2026-03-05', lunar: true }, () => (tap('农历'), tap('确定')))).toEqual({
    value: '2026-03-05 00:00:00',
    dayType: 1,
  })

  const value = '2026-03-05 00:00'
  const showDatePicker = (_: PickerOptions, answer: (chosen: object) => void) => answer({ value })
  window.mivraShell = { plugins: { UniDatePickerModule: { showDatePicker } } }
  expect(await open({ lunar: true, dayType: 1 })).toEqual({ value, dayType: 1 })
})
