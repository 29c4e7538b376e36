import type { Locator, Page } from 'playwright-core'

type Point = readonly [x: number, y: number]

/** Half the width of a finger, and how far it trembles, in px. */
const [RADIUS, TREMBLING] = [20, 1.5]
/** Duration of a tap, of a long press and of a move, in ms. */
const [TAP, LONG_PRESS, MOVE] = [70, 650, 300]

async function middleOf(target: Locator): Promise<Point> {
  // Scrolls there, and waits until nothing covers it, such as a message.
  await target.click({ trial: true })
  // A list that has just scrolled takes no long press.
  await target.page().waitForTimeout(150)
  const { x, y, width, height } = (await target.boundingBox())!
  return [x + width / 2, y + height / 2]
}

/**
 * A finger on the middle of things. Unlike Playwright's clicks and taps it is wide, trembles and rests: browsers give
 * its tap to the innermost button within its width.
 */
export async function finger(phone: Page) {
  const devtools = await phone.context().newCDPSession(phone)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: Point) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: at ? [{ x: at[0], y: at[1], radiusX: RADIUS, radiusY: RADIUS }] : [],
    })

  async function press(at: Point, time: number): Promise<void> {
    await send('touchStart', at)
    let offset = TREMBLING
    for (const end = performance.now() + time; performance.now() < end; await phone.waitForTimeout(16)) {
      offset = -offset
      await send('touchMove', [at[0] + offset, at[1] + offset])
    }
  }

  /** A tap; with a longer `time`, in ms, a press. With `left` that many px beside the middle. */
  async function touch(target: Locator, { time = TAP, left = 0 } = {}): Promise<void> {
    const [x, y] = await middleOf(target)
    await press([x - left, y], time)
    await send('touchEnd')
  }

  /** Lifts something by a long press, and drops it on something else. */
  async function drag(target: Locator, goal: Locator): Promise<void> {
    const [from, to] = [await middleOf(target), await middleOf(goal)]
    await press(from, LONG_PRESS)
    const start = performance.now()
    for (let part = 0; part < 1; await phone.waitForTimeout(8)) {
      part = Math.min(1, (performance.now() - start) / MOVE)
      await send('touchMove', [from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part])
    }
    await send('touchEnd')
  }

  return { touch, drag }
}
