import { expect, test } from 'vitest'
import { pause } from '../pause'
import { readVideo } from './pictures'

test('the duration of a recording that does not tell it is 0', async () => {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')!
  const recorder = new MediaRecorder(canvas.captureStream())
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const stopped = new Promise((resolve) => (recorder.onstop = resolve))
  // In parts its head is written before its end is known.
  recorder.start(50)
  for (let frame = 0; frame < 10; frame++) {
    context.fillRect(frame, 0, 1, 1)
    await pause(30)
  }
  recorder.stop()
  await stopped
  expect(await readVideo(URL.createObjectURL(new Blob(parts)))).toMatchObject({ duration: 0 })
})
