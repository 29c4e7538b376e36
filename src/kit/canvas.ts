import { controlledAsync, KitFailure } from './controls'
import { elementOf, type Target } from './elements'
import { files } from './files'
import { MAX_PIXELS } from './media/jpeg'
import { withTimeout } from './with-timeout'

const LOADING_TIME = 10_000

/** To measure texts before the height of a drawing is known. */
export const measuringContext = (): CanvasRenderingContext2D =>
  document.createElement('canvas').getContext('2d')!

interface Drawing {
  /** In px, the unit of `draw`. */
  width: number
  height: number
  /** Pixels per px. Reduced if the drawing would be too large. */
  ratio?: number
  draw: (context: CanvasRenderingContext2D) => void | Promise<void>
}

/** Draws on a hidden canvas and returns the path of a PNG, which is kept until the cache is cleared. */
export const drawPicture = controlledAsync(
  'canvas.drawPicture',
  async ({ width, height, ratio = 1, draw }: Drawing): Promise<string> => {
    const scale = Math.min(ratio, Math.sqrt(MAX_PIXELS / (width * height)))
    const canvas = document.createElement('canvas')
    canvas.width = Math.floor(width * scale)
    canvas.height = Math.floor(height * scale)
    const context = canvas.getContext('2d')!
    context.scale(scale, scale)
    await draw(context)
    const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
    if (!picture) throw new KitFailure('drawPicture:fail cannot draw')
    return files.add('_cache', picture)
  },
)

/** A picture to draw. Always answers: an address that stays silent fails. */
export const loadPicture = controlledAsync('canvas.loadPicture', async (address: string) => {
  const load = async () => createImageBitmap(await files.read(address))
  const picture = await withTimeout(load(), LOADING_TIME)
  if (!picture) throw new KitFailure('loadPicture:fail timeout')
  return picture
})

/** An element as it looks on its page, as the path of a PNG with `ratio` pixels per px. */
export const captureElement = controlledAsync(
  'canvas.captureElement',
  async (target: Target, ratio: number): Promise<string> => {
    const element = elementOf(target)
    if (!element) throw new KitFailure('captureElement:fail no such element')
    const { domToBlob } = await import('modern-screenshot')
    return files.add('_cache', await domToBlob(element, { scale: ratio }))
  },
)
