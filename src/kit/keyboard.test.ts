import './keyboard'
import { afterEach, expect, test } from 'vitest'
import { controls } from './controls'
import { pause } from './pause'

afterEach(() => controls.raise('keyboard', 0))

test.each([
  ['scrolls, and does not move up', 300, /^$/],
  ['moves up when it is too short to scroll', 0, /^0px -\d/],
])('no field and no button below it stays under the keyboard: the page %s', async (_, padding, moved) => {
  document.body.innerHTML = `
    <main style="position: absolute; inset: 44px 0 0; overflow: auto; padding-bottom: ${padding}px">
      <form style="height: 100vh; display: grid; align-content: end">
        <input><button type="submit" style="height: 60px">发送</button>
      </form>
    </main>`
  document.querySelector('input')!.focus()
  controls.raise('keyboard', 300)
  const hidden = () => document.querySelector('button')!.getBoundingClientRect().bottom - (innerHeight - 300)
  await expect.poll(hidden).toBeLessThanOrEqual(0)
  await pause(400)
  expect(hidden()).toBeGreaterThan(-40)
  expect(document.body.style.translate).toMatch(moved)
})
