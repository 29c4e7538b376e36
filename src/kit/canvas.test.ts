import { expect, test } from 'vitest'
import { drawPicture } from './canvas'
import { imageInfo } from './media'

test('a drawing has the requested number of pixels, or the largest that a canvas can have', async () => {
  const draw = (context: CanvasRenderingContext2D) => context.fillRect(0, 0, 300, 100)
  const small = await imageInfo(await drawPicture({ width: 351, height: 240, ratio: 3, draw }))
  expect(small).toMatchObject({ width: 1053, height: 720 })
  const { width, height } = await imageInfo(await drawPicture({ width: 351, height: 20_000, ratio: 3, draw }))
  expect(width * height).toBeGreaterThan(16_000_000)
  expect(height / width).toBeCloseTo(20_000 / 351, 0)
})
