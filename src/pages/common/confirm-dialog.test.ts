import { expect, test } from 'vitest'
import { navigateTo } from '@/kit/pages'
import { currentRoute, runPages, tap } from '@/testing/pages'
import ConfirmDialog from './GlobalConfirmDialog.vue'

const DIALOG = 'pages/common/GlobalConfirmDialog'

test('a dialog closes if its target cannot open', async () => {
  await runPages({ [DIALOG]: ConfirmDialog }, ['pages/home/index'])
  navigateTo({ url: `/${DIALOG}?confirmText=Go&targetUrl=%2Fpages%2Fnowhere` })
  await expect.poll(currentRoute).toBe(DIALOG)
  tap('Go')
  await expect.poll(currentRoute).toBe('pages/home/index')
})
