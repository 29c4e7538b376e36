import { expect, test } from 'vitest'
import { hideLoading, hideToast, showLoading, showToast } from './dialogs'
import { pause } from './pause'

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
  ['an indicator outlasts the toast that it replaced', [tell, save, () => pause(300)], '保存中'],
  ['the same toast again has its full time', [tell, () => pause(130), tell, () => pause(130)], '已保存'],
  ['a toast ends by itself', [tell, () => pause(600)], ''],
])('%s', async (_, steps, expected) => {
  for (const step of steps) await step()
  await pause(20)
  expect(text()).toBe(expected)
  hideToast()
  hideLoading()
  await pause(300)
})
