import { expect, test, vi } from 'vitest'
import { runPages } from '@/testing/pages'
import { closeLayers, closeTopLayer } from '../layers'
import { leave, topPage } from '../pages/stack'
import { pause } from '../pause'
import { previewImage } from '.'
import { encode } from './jpeg'
import { readVideo } from './pictures'

test('the duration of a recording that does not tell it is 0', async ({ skip }) => {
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
  const recording = new Blob(parts)
  skip(recording.size === 0, 'this browser records nothing')
  expect(await readVideo(URL.createObjectURL(recording))).toMatchObject({ duration: 0 })
})

const PICTURE = { urls: ['data:image/gif;base64,R0lGODlhAQABAAAAACw='] }

test.each([
  ['the app', closeLayers],
  ['its page', () => void leave([topPage()!])],
])('a picture whose viewer was still loading does not open after the user has left %s', async (_, goAway) => {
  await runPages({}, ['home'])
  const opening = previewImage(PICTURE)
  goAway()
  await expect(opening).rejects.toMatchObject({ errMsg: expect.stringContaining('closed') })
  expect(document.querySelector('.van-image-preview')).toBeNull()
})

test('a picture closes with its page', async () => {
  await runPages({}, ['home'])
  await previewImage(PICTURE)
  const isShown = () => document.querySelector('.van-image-preview')!.getClientRects().length > 0
  await expect.poll(isShown).toBe(true)
  void leave([topPage()!])
  await expect.poll(isShown).toBe(false)
})

test('a picture tapped twice while its viewer was loading leaves nothing above the page', async () => {
  await Promise.all([previewImage(PICTURE), previewImage(PICTURE)])
  closeLayers()
  await expect.poll(closeTopLayer).toBe(false)
})

test('a photo with more pixels than an iPhone can draw is made smaller', async () => {
  const photo = new OffscreenCanvas(5000, 4000)
  photo.getContext('2d')
  const file = await photo.convertToBlob()
  const toBlob = OffscreenCanvas.prototype.convertToBlob
  vi.spyOn(OffscreenCanvas.prototype, 'convertToBlob').mockImplementation(function (
    this: OffscreenCanvas,
    options,
  ) {
    if (this.width * this.height > 4096 * 4096) return Promise.reject(new Error('too large'))
    return toBlob.call(this, options)
  })
  const { width, height } = await createImageBitmap(await encode({ file, quality: 0.8 }))
  expect(width / height).toBeCloseTo(1.25, 2)
  vi.restoreAllMocks()
})
