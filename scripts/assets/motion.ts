import { linearGradient } from './drawing.ts'

// A drawing with moving parts, as a picture of any moment and as a Lottie animation.

/** Position of a part at a moment. Missing fields: as drawn. */
export interface Pose {
  scale?: [number, number]
  turn?: number
  shift?: [number, number]
}

export interface Part {
  /** An SVG path with absolute M, L, C and Z. */
  shape: string
  /** One colour, or the three colours of a gradient over the whole drawing. */
  paint: string | string[]
  /** Draws a line of this width with round ends instead of a fill. */
  stroke?: number
  /** Centre of rotation and scaling. */
  pivot?: [number, number]
  /** The pose at a moment from 0 to 1. At 1 it is as drawn. */
  moves?: (moment: number) => Pose
}

const FRAMES = 36
const FRAMES_PER_SECOND = 60
const FRAMES_PER_KEY = 2

/** Progress between two moments, going slightly beyond 1 before it ends at 1. */
export function bounce(moment: number, from = 0, to = 1) {
  const left = 1 - Math.min(1, Math.max(0, (moment - from) / (to - from)))
  return 1 - 2.7 * left ** 3 + 1.7 * left ** 2
}

/** A rectangle with round corners, as a path. */
export function box(x: number, y: number, width: number, height: number, radius: number) {
  const [right, foot, bow] = [x + width, y + height, radius * 0.4477]
  return (
    `M${x + radius} ${y}L${right - radius} ${y}C${right - bow} ${y} ${right} ${y + bow} ${right} ${y + radius}` +
    `L${right} ${foot - radius}C${right} ${foot - bow} ${right - bow} ${foot} ${right - radius} ${foot}` +
    `L${x + radius} ${foot}C${x + bow} ${foot} ${x} ${foot - bow} ${x} ${foot - radius}` +
    `L${x} ${y + radius}C${x} ${y + bow} ${x + bow} ${y} ${x + radius} ${y}Z`
  )
}

export function circle(x: number, y: number, radius: number) {
  return box(x - radius, y - radius, radius * 2, radius * 2, radius)
}

/** The drawing at a moment, in a square of `size`. */
export function pictureAt(parts: Part[], size: number, moment = 1) {
  const drawn = parts.map(({ shape, paint, stroke, pivot: [x, y] = [size / 2, size / 2], moves }, i) => {
    const { scale = [1, 1], turn = 0, shift = [0, 0] } = moves?.(moment) ?? {}
    const transform = `translate(${x + shift[0]} ${y + shift[1]}) rotate(${turn}) scale(${scale.join()}) translate(${-x} ${-y})`
    const isGradient = Array.isArray(paint)
    const colour = isGradient ? `url(#part${i})` : paint
    const look = stroke
      ? `fill="none" stroke="${colour}" stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round"`
      : `fill="${colour}"`
    const gradient = isGradient
      ? linearGradient(`part${i}`, paint, [0, 0, size, size]).replace('>', ' gradientUnits="userSpaceOnUse">')
      : ''
    return `${gradient}<path d="${shape}" transform="${transform}" ${look}/>`
  })
  return drawn.join('')
}

/** The frames of an animation with 30 pictures per second. `pause` is a number of frames. */
export function frames(parts: Part[], size: number, pause = 0) {
  const keys = FRAMES / FRAMES_PER_KEY
  const count = keys + 1 + pause / FRAMES_PER_KEY
  return Array.from({ length: count }, (_, key) => pictureAt(parts, size, Math.min(1, key / keys)))
}

/** A Lottie animation of 600 ms that ends as drawn. Use `pause` if it repeats. */
export function lottie(parts: Part[], size: number, pause = 0) {
  const end = FRAMES + 1 + pause
  const layers = parts.map((part) => {
    const { pivot = [size / 2, size / 2] } = part
    const pose = (moment: number): Pose => part.moves?.(moment) ?? {}
    return {
      ty: 4,
      ip: 0,
      op: end,
      st: 0,
      ks: {
        o: fixed(100),
        a: fixed(pivot),
        p: keyed((moment) => (pose(moment).shift ?? [0, 0]).map((by, i) => pivot[i]! + by)),
        r: keyed((moment) => [pose(moment).turn ?? 0]),
        s: keyed((moment) => (pose(moment).scale ?? [1, 1]).map((share) => share * 100)),
      },
      shapes: [{ ty: 'gr', it: [...outlines(part.shape), lottiePaint(part, size), unmoved] }],
    }
  })
  // In a Lottie file the first layer is on top.
  return {
    v: '5.7.0',
    fr: FRAMES_PER_SECOND,
    ip: 0,
    op: end,
    w: size,
    h: size,
    assets: [],
    layers: layers.reverse(),
  }
}

const round = (value: number) => Math.round(value * 100) / 100

function fixed(value: number | number[]) {
  return { a: 0, k: Array.isArray(value) ? value.map(round) : round(value) }
}

const unmoved = {
  ty: 'tr',
  p: fixed([0, 0]),
  a: fixed([0, 0]),
  s: fixed([100, 100]),
  r: fixed(0),
  o: fixed(100),
}

const linear = { i: { x: 1, y: 1 }, o: { x: 0, y: 0 } }

function keyed(valueAt: (moment: number) => number[]) {
  const keys = []
  for (let t = 0; t <= FRAMES; t += FRAMES_PER_KEY)
    keys.push({ t, s: valueAt(t / FRAMES).map(round), ...linear })
  const last = keys.at(-1)!.s
  const isStill = keys.every(({ s }) => s.every((value, i) => value === last[i]))
  return isStill ? fixed(last.length > 1 ? last : last[0]!) : { a: 1, k: keys }
}

function lottiePaint({ paint, stroke }: Part, size: number) {
  if (Array.isArray(paint)) {
    const stops = paint.flatMap((colour, i) => [i / (paint.length - 1), ...channels(colour)])
    return {
      ty: 'gf',
      t: 1,
      r: 1,
      o: fixed(100),
      s: fixed([0, 0]),
      e: fixed([size, size]),
      g: { p: paint.length, k: { a: 0, k: stops } },
    }
  }
  const colour = { c: { a: 0, k: [...channels(paint), 1] }, o: fixed(100) }
  return stroke ? { ty: 'st', ...colour, w: fixed(stroke), lc: 2, lj: 2 } : { ty: 'fl', ...colour, r: 1 }
}

function channels(colour: string) {
  return [1, 3, 5].map((at) => Math.round((parseInt(colour.slice(at, at + 2), 16) / 255) * 1000) / 1000)
}

/** Converts a path to Lottie: points, and the handles of their curves relative to the points. */
function outlines(path: string) {
  return path.split(/(?=M)/).map((outline) => {
    const [points, into, out]: [number[][], number[][], number[][]] = [[], [], []]
    for (const [, command, list = ''] of outline.matchAll(/([MLC])([^MLCZ]*)/g)) {
      const numbers = list.trim().split(/[ ,]+/).map(Number)
      const [x, y] = numbers.slice(-2) as [number, number]
      const before = points.at(-1)
      const isCurve = command === 'C'
      if (isCurve && before)
        out[out.length - 1] = [numbers[0]! - before[0]!, numbers[1]! - before[1]!].map(round)
      points.push([x, y].map(round))
      into.push(isCurve ? [numbers[2]! - x, numbers[3]! - y].map(round) : [0, 0])
      out.push([0, 0])
    }
    const closed = outline.includes('Z')
    const [first, last] = [points[0]!, points.at(-1)!]
    if (closed && points.length > 1 && first.every((value, i) => Math.abs(value - last[i]!) < 0.02)) {
      points.pop()
      out.pop()
      into[0] = into.pop()!
    }
    return { ty: 'sh', ks: { a: 0, k: { c: closed, v: points, i: into, o: out } } }
  })
}
