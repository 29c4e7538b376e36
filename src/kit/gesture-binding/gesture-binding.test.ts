import './index'
import type { BindingEvent } from '@contract/shell'
import { expect, test } from 'vitest'
import { pause } from '../pause'
import { plugin } from '../plugins'

test('a pan ends with the speed of the finger, or with none after a rest', async () => {
  const anchor = document.documentElement
  const events: BindingEvent[] = []
  plugin('gesture-binding')!.bind({ anchor, eventType: 'pan', props: [] }, (event) => events.push(event))
  const send = (type: string, clientX: number) =>
    anchor.dispatchEvent(new PointerEvent(type, { clientX, isPrimary: true, bubbles: true }))
  for (const rest of [0, 200]) {
    send('pointerdown', 100)
    send('pointermove', 300)
    if (rest) await pause(rest)
    send('pointerup', 300)
  }
  const [moving, resting] = events.filter(({ state }) => state === 'end')
  expect(moving!.velocityX).toBeGreaterThan(0)
  expect(resting).toMatchObject({ deltaX: 200, velocityX: 0 })
})
