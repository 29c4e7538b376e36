import { beforeAll, expect, test } from 'vitest'
import { hideToast, loadDialogs, showLoading, showToast } from './dialogs'
import { pause } from './pause'

const text = () => {
  const toast = document.querySelector('.van-toast')
  return toast?.checkVisibility() ? toast.textContent : ''
}
let hideLoading: () => void
const save = () => void (hideLoading = showLoading({ title: '保存中' }))
const toast = () => showToast({ title: '已保存', duration: 200 })

beforeAll(loadDialogs)

test.each([
  ['hiding the indicator keeps the toast that replaced it', [save, toast, () => hideLoading()], '已保存'],
  ['a toast shows right after the indicator was hidden', [save, () => hideLoading(), toast], '已保存'],
  ['hiding a toast keeps the indicator', [toast, save, hideToast], '保存中'],
  ['the timer of a replaced toast does not hide the indicator', [toast, save, () => pause(300)], '保存中'],
  [
    'the same toast shown again stays for its full time',
    [toast, () => pause(130), toast, () => pause(130)],
    '已保存',
  ],
  ['a toast hides by itself', [toast, () => pause(600)], ''],
  ['after the toast the indicator returns', [save, toast, () => pause(600)], '保存中'],
])('%s', async (_, steps, expected) => {
  for (const step of steps) await step()
  await expect.poll(text).toBe(expected)
  hideToast()
  hideLoading()
  await pause(300)
})
