import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { controls } from '@/kit/controls'
import { pause } from '@/kit/pause'
import { currentRoute, runPages } from '@/testing/pages'
import { toastHelper } from '@/utils/toast'
import { useThisPage } from './useThisPage'

test('a page that waits takes no taps, and every other page does', async () => {
  let page: ReturnType<typeof useThisPage> | undefined
  const waiting = defineComponent(() => {
    page = useThisPage()
    return () => h('p')
  })
  await runPages({ waiting }, ['home', 'above'])
  const look = () => [
    currentRoute(),
    document.querySelector('.van-toast')?.checkVisibility() ? 'message' : '',
    document.body.matches('.van-toast--unclickable') ? 'masked' : '',
  ]
  const forEver = new Promise<void>(() => {})

  controls.raise('openPage', '/waiting')
  await expect.poll(() => page).toBeDefined()
  void page!.waitFor('保存中', forEver)
  await expect.poll(look).toEqual(['waiting', 'message', 'masked'])
  controls.raise('openPage', '/above')
  await expect.poll(look).toEqual(['above', '', ''])
  void page!.waitFor('加载中', forEver)
  await pause(50)
  expect(look()).toEqual(['above', '', ''])
  controls.raise('pressBack')
  await expect.poll(look).toEqual(['waiting', 'message', 'masked'])
  toastHelper.showToast({ title: '已保存', duration: 60_000 })
  controls.raise('pressBack')
  await expect.poll(look).toEqual(['home', 'message', ''])
})
