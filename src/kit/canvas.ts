import { controlledAsync, KitFailure } from './controls'
import type { Target } from './elements'
import { files } from './files'

/** Engines refuse to draw more pixels than this at once. */
const MOST_PIXELS = 16_700_000

/** For the breaking of texts, before the height of a drawing is known. */
export const measuringContext = (): CanvasRenderingContext2D =>
  document.createElement('canvas').getContext('2d')!

export interface Drawing {
  /** In px, as `draw` counts them. */
  width: number
  height: number
  /** Pixels for each px; fewer where the engine would refuse so many. */
  ratio?: number
  draw: (context: CanvasRenderingContext2D) => void | Promise<void>
}

/** Draws out of sight and answers the path of a PNG, which is kept until the cache is cleared. */
export const drawPicture = controlledAsync(
  'canvas.drawPicture',
  async ({ width, height, ratio = 1, draw }: Drawing): Promise<string> => {
    const scale = Math.min(ratio, Math.sqrt(MOST_PIXELS / (width * height)))
    const canvas = document.createElement('canvas')
    canvas.width = Math.floor(width * scale)
    canvas.height = Math.floor(height * scale)
    const context = canvas.getContext('2d')!
    context.scale(scale, scale)
    await draw(context)
    const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
    if (!picture) throw new KitFailure('drawPicture:fail the engine makes no picture of this')
    return files.add('_cache', picture)
  },
)

/** Still to come: an element as it shows on its page, `ratio` pixels for each px, as the path of a PNG. */
export const captureElement = controlledAsync(
  'canvas.captureElement',
  async (_target: Target, _ratio: number): Promise<string> => {
    throw new KitFailure('captureElement:fail not supported')
  },
)
