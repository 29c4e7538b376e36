import { drawPicture, loadPicture, measuringContext } from '@/kit/canvas'
import { getSystemInfoCached } from '@/utils/system-info'
import { wrapPosterText } from './text'

/** What the poster shows. A picture that could not be loaded is missing. */
interface PosterContent {
  title: string
  name: string
  date: string
  avatar?: ImageBitmap
  /** In their order: texts, and groups of pictures. */
  blocks: (string | ImageBitmap[])[]
}

/** All lengths are in layout units; `y` is the upper edge of a part. */
interface Part {
  height: number
  draw: (y: number) => void
}

const MARGIN = 48
const CARD = { inset: 24, radius: 24, paddingTop: 40, paddingBottom: 32 }
const TEXT_LEFT = 56
const GAP = 16
const COLUMNS = 3
const LAST_GAP = 24
const LOGO_SIZE = 96

const loadIfPossible = (address: string) => loadPicture(address).catch(() => undefined)

/** Draws a story as a poster and returns the path of the PNG. */
export async function drawSharePoster({ title, name, date, avatar, blocks }: PosterContent): Promise<string> {
  const { windowWidth, pixelRatio = 3 } = getSystemInfoCached()
  const unit = windowWidth / 750
  const widthInPx = Math.round(702 * unit)
  const width = widthInPx / unit
  const column = width - 2 * TEXT_LEFT
  const right = TEXT_LEFT + column
  const [topPicture, logo] = await Promise.all(
    ['/static/share/share_top_bg.png', '/static/logo.png'].map(loadIfPossible),
  )
  /** Measures texts; the drawing's own context replaces it. */
  let context = measuringContext()

  const setFont = (size: number, colour: string) => {
    context.font = `${size}px sans-serif`
    context.fillStyle = colour
  }
  const linesOf = (text: string, size: number) => {
    setFont(size, '')
    return wrapPosterText(context, text, column)
  }
  const write = (text: string, size: number, colour: string, x: number, y: number) => {
    setFont(size, colour)
    context.fillText(text, x, y)
  }
  const line = (y: number, colour: string, dashes: number[] = []) => {
    context.strokeStyle = colour
    context.lineWidth = 1
    context.setLineDash(dashes)
    context.beginPath()
    context.moveTo(TEXT_LEFT, y)
    context.lineTo(right, y)
    context.stroke()
    context.setLineDash([])
  }
  const box = (x: number, y: number, boxWidth: number, height: number, radius: number, colour: string) => {
    context.fillStyle = colour
    context.beginPath()
    context.roundRect(x, y, boxWidth, height, radius)
    context.fill()
  }
  /** Fills a square with the middle of the picture. */
  const square = (
    picture: ImageBitmap | undefined,
    [x, y, size, radius]: [number, number, number, number],
    background: string,
  ) => {
    context.save()
    box(x, y, size, size, radius, background)
    context.clip()
    if (picture) {
      const side = Math.min(picture.width, picture.height)
      const [left, top] = [(picture.width - side) / 2, (picture.height - side) / 2]
      context.drawImage(picture, left, top, side, side, x, y, size, size)
    }
    context.restore()
  }

  const author: Part = {
    height: 112,
    draw(y) {
      square(avatar, [TEXT_LEFT, y, 80, 40], '#eeeeee')
      write(name, 32, '#333333', TEXT_LEFT + 100, y + 36)
      write(date, 24, '#999999', TEXT_LEFT + 100, y + 68)
    },
  }

  const textPart = (text: string): Part => {
    const lines = linesOf(text, 28)
    return {
      height: lines.length * 50 + LAST_GAP,
      draw: (y) => lines.forEach((text, index) => write(text, 28, '#333333', TEXT_LEFT, y + index * 50 + 38)),
    }
  }

  const titlePart = (): Part => {
    const lines = linesOf(title, 36)
    const dividerY = lines.length * 56 + 24
    return {
      height: dividerY + 32,
      draw(y) {
        lines.forEach((text, index) => write(text, 36, '#1f1f1f', TEXT_LEFT, y + index * 56 + 40))
        line(y + dividerY, '#f0f0f0')
      },
    }
  }

  const grid = (pictures: ImageBitmap[]): Part => {
    const size = (column - (COLUMNS - 1) * GAP) / COLUMNS
    const rows = Math.ceil(pictures.length / COLUMNS)
    return {
      height: rows * (size + GAP) - GAP + LAST_GAP,
      draw: (y) =>
        pictures.forEach((picture, index) => {
          const x = TEXT_LEFT + (index % COLUMNS) * (size + GAP)
          square(picture, [x, y + Math.floor(index / COLUMNS) * (size + GAP), size, 8], '#f0f0f0')
        }),
    }
  }

  const footer: Part = {
    height: 200,
    draw(y) {
      line(y + 64, '#eeeeee', [4, 4])
      write('@Mivra', 28, 'rgba(31, 31, 31, 0.65)', TEXT_LEFT, y + 104 + 36)
      write('人生值得被认真记录', 22, '#999999', TEXT_LEFT, y + 104 + 84)
      square(logo, [right - LOGO_SIZE, y + 104, LOGO_SIZE, 0], logo ? 'transparent' : '#f0f0f0')
    },
  }

  const parts = [
    author,
    ...(title.trim() ? [titlePart()] : []),
    ...blocks.filter(({ length }) => length).map((b) => (typeof b === 'string' ? textPart(b) : grid(b))),
    footer,
  ]
  const contentHeight = parts.reduce((sum, { height }) => sum + height, 0)
  const cardHeight = CARD.paddingTop + contentHeight + CARD.paddingBottom
  const heightInPx = Math.ceil((cardHeight + 2 * MARGIN) * unit)

  return drawPicture({
    width: widthInPx,
    height: heightInPx,
    ratio: pixelRatio,
    draw(drawing) {
      context = drawing
      context.scale(unit, unit)
      box(0, 0, width, heightInPx / unit, 32, '#D2EEE9')
      if (topPicture) {
        context.save()
        context.clip()
        context.drawImage(topPicture, 0, 0, width, (width * topPicture.height) / topPicture.width)
        context.restore()
      }
      box(CARD.inset, MARGIN, width - 2 * CARD.inset, cardHeight, CARD.radius, '#ffffff')
      context.strokeStyle = '#ffffff'
      context.lineWidth = 4
      context.stroke()
      let y = MARGIN + CARD.paddingTop
      for (const { height, draw } of parts) {
        draw(y)
        y += height
      }
    },
  })
}
