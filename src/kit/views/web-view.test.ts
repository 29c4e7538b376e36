import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { open, runPages } from '@/testing/pages'
import WebView from './WebView.vue'

afterEach(() => vi.restoreAllMocks())

test('without a connection a web page shows that it failed, not the error page of the browser', async () => {
  const answer = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'))
  const status = ({ state, retry }: { state: string; retry: () => void }) =>
    h('button', { onClick: retry }, state)
  const terms = () => h(WebView, { src: `${location.origin}/terms.html` }, { default: status })
  await runPages({ terms: defineComponent(() => terms) }, ['other'])
  await open('/terms')
  const shown = () => [
    document.querySelector('button')?.textContent,
    document.querySelector('iframe') !== null,
  ]
  await expect.poll(shown).toEqual(['failed', false])
  answer.mockResolvedValue(new Response())
  document.querySelector('button')!.click()
  await expect.poll(shown).toEqual([undefined, true])
})
