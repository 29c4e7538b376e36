import { expect, test } from 'vitest'
import { navigateTo } from '@/kit/pages'
import { place, runPages, tap } from '@/testing/pages'
import ConfirmDialog from './GlobalConfirmDialog.vue'

const DIALOG = 'pages/common/GlobalConfirmDialog'

test('a dialog whose target cannot open leaves the page below free', async () => {
  await runPages({ [DIALOG]: ConfirmDialog }, ['pages/home/index'])
  navigateTo({ url: `/${DIALOG}?confirmText=Go&targetUrl=%2Fpages%2Fnowhere` })
  await expect.poll(place).toBe(DIALOG)
  tap('Go')
  await expect.poll(place).toBe('pages/home/index')
})
