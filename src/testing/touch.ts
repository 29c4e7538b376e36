import { cdp } from 'vitest/browser'
import { pause } from '@/kit/pause'

export interface Finger {
  x: number
  y: number
}

/** Sends a real touch event with the positions of all fingers on the screen. */
export function touch(type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', ...fingers: Finger[]) {
  // Tests run in an iframe that is scaled to fit the window.
  const scale = window.frameElement!.getBoundingClientRect().width / innerWidth
  const touchPoints = fingers.map(({ x, y }, id) => ({ x: x * scale, y: y * scale, id }))
  return cdp().send('Input.dispatchTouchEvent', { type, touchPoints })
}

/** Puts a finger down, waits for `hold` ms and moves it. The finger stays down. */
export async function drag(from: Finger, to: Finger, { hold = 0, steps = 10 } = {}): Promise<void> {
  await touch('touchStart', from)
  if (hold) await pause(hold)
  for (let step = 1; step <= steps; step++) {
    const progress = step / steps
    await touch('touchMove', {
      x: from.x + (to.x - from.x) * progress,
      y: from.y + (to.y - from.y) * progress,
    })
  }
}
