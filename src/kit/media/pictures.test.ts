import { expect, test } from 'vitest'
import { closeLayers } from '../layers'
import { pause } from '../pause'
import { previewImage } from '.'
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

test('a picture whose viewer was still loading does not open after the user has left the app', async () => {
  const opening = previewImage({ urls: ['data:image/gif;base64,R0lGODlhAQABAAAAACw='] })
  closeLayers()
  await expect(opening).rejects.toMatchObject({ errMsg: expect.stringContaining('closed') })
  expect(document.querySelector('.van-image-preview')).toBeNull()
})
