// Draws the sample video of the seed, backend/seed/clip.mp4.
// node scripts/run.mjs scripts/clip.ts
import { renderAsync } from '@resvg/resvg-js'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { drawClipFrame } from '../backend/seed/pictures'
import { findChromium } from './browsers.mjs'

const SECONDS = 4
const RATE = 24

const frames = await Promise.all(
  Array.from({ length: SECONDS * RATE }, async (_, i) => {
    const drawing = drawClipFrame(i / (SECONDS * RATE))
    const picture = await renderAsync(drawing, { font: { loadSystemFonts: false } })
    return `data:image/png;base64,${picture.asPng().toString('base64')}`
  }),
)

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
const video = await page.evaluate(record, { frames, rate: RATE })
await browser.close()
await writeFile(join(import.meta.dirname, '../backend/seed/clip.mp4'), Uint8Array.from(video))
console.log(`${Math.round(video.length / 1024)} KB`)

/** Runs in the browser, which has an encoder: shows the frames one after another and records them. */
async function record({ frames, rate }: { frames: string[]; rate: number }) {
  const pictures = await Promise.all(
    frames.map(async (frame) => createImageBitmap(await (await fetch(frame)).blob())),
  )
  const { width, height } = pictures[0]!
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')!
  const stream = canvas.captureStream(0)
  const [track] = stream.getVideoTracks() as CanvasCaptureMediaStreamTrack[]
  const recorder = new MediaRecorder(stream, {
    mimeType: 'video/mp4;codecs=avc1.42001f',
    videoBitsPerSecond: 1_500_000,
  })
  const chunks: Blob[] = []
  recorder.ondataavailable = ({ data }) => chunks.push(data)
  recorder.start()
  const start = performance.now()
  for (const [i, picture] of pictures.entries()) {
    context.drawImage(picture, 0, 0)
    track!.requestFrame()
    const next = start + ((i + 1) * 1000) / rate
    await new Promise((resolve) => setTimeout(resolve, next - performance.now()))
  }
  await new Promise((resolve) => {
    recorder.onstop = resolve
    recorder.stop()
  })
  return [...new Uint8Array(await new Blob(chunks).arrayBuffer())]
}
