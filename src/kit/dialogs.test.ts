import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { hideToast, loadDialogs, showLoading, showToast } from './dialogs'

beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterAll(() => void vi.useRealTimers())

/** Of the toast that is shown; one that fades out isn't. */
const text = () => {
  const toast = document.querySelector('.van-toast:not(.van-fade-leave-active)')
  return toast?.checkVisibility() ? toast.textContent : ''
}
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
let hideLoading: () => void
const save = () => void (hideLoading = showLoading({ title: '保存中' }))
/** Its time begins when the code of dialogs is there. */
async function toast() {
  showToast({ title: '已保存', duration: 200 })
  await loadDialogs()
}

test.each([
  ['hiding the indicator keeps the toast that replaced it', [save, toast, () => hideLoading()], '已保存'],
  ['a toast shows right after the indicator was hidden', [save, () => hideLoading(), toast], '已保存'],
  ['hiding a toast keeps the indicator', [toast, save, hideToast], '保存中'],
  ['the timer of a replaced toast does not hide the indicator', [toast, save, () => wait(300)], '保存中'],
  [
    'the same toast shown again stays for its full time',
    [toast, () => wait(130), toast, () => wait(130)],
    '已保存',
  ],
  ['a toast hides by itself', [toast, () => wait(300)], ''],
  ['after the toast the indicator returns', [save, toast, () => wait(300)], '保存中'],
])('%s', async (_, steps, expected) => {
  for (const step of steps) await step()
  await loadDialogs()
  await wait(0)
  expect(text()).toBe(expected)
  hideToast()
  hideLoading()
  await wait(0)
})
