import { expect, test } from 'vitest'
import { hideLoading, hideToast, showLoading, showToast } from './dialogs'

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const text = () => {
  const toast = document.querySelector('.van-toast')
  return toast?.checkVisibility() ? toast.textContent : ''
}
const save = () => showLoading({ title: '保存中' })
const tell = () => showToast({ title: '已保存', duration: 200 })

test.each([
  ['hiding the indicator spares the toast that took its place', [save, tell, hideLoading], '已保存'],
  ['a toast comes where an indicator has just gone', [save, hideLoading, tell], '已保存'],
  ['hiding a toast spares the indicator', [tell, save, hideToast], '保存中'],
  ['an indicator outlasts the toast that it replaced', [tell, save, () => wait(300)], '保存中'],
  ['the same toast again has its full time', [tell, () => wait(130), tell, () => wait(130)], '已保存'],
  ['a toast ends by itself', [tell, () => wait(600)], ''],
])('%s', async (_, steps, expected) => {
  for (const step of steps) await step()
  await wait(20)
  expect(text()).toBe(expected)
  hideToast()
  hideLoading()
  await wait(300)
})
