// What the painted photos are put together from. Light falls from the upper left.
import { at, cloud, glow } from '../../scripts/assets/scenery'

/** One colour, or some that run into each other. */
export type Colours = string | string[]
/**
 * Where a gradient begins and ends, in fractions of the box around the filled shape, not in
 * pixels: 0 0 is that box's upper left corner, 1 1 its lower right.
 */
type Run = [x1: number, y1: number, x2: number, y2: number]

const down: Run = [0, 0, 0, 1]
/**
 * The first colour of a list lies at the upper left, where the light comes from.
 */
export const aslant: Run = [0, 0, 1, 1]

/**
 * Shared by everything that calls `random`. A number depends on how many were taken since
 * `shuffle`, so one call more, or two calls swapped, changes what is drawn after it.
 */
let state = 0

/** From here on `random` gives the numbers that belong to this name, the same ones each time. */
export function shuffle(name: string) {
  // Math.imul keeps the product within 32 bits, where a plain `*` would outgrow what a number
  // holds exactly. Multiplying after each letter makes the order count, so "ab" and "ba" start
  // differently.
  state = [...name].reduce((hash, letter) => Math.imul(hash ^ letter.charCodeAt(0), 16777619), 2166136261)
}

/**
 * Moves `state` on by a fixed step, then scrambles a copy of it. The scrambled value is not
 * stored, so the sequence hangs on the starting state alone.
 */
export function random() {
  state = (state + 0x6d2b79f5) | 0
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
  // `>>> 0` reads the 32 bits as a number without a sign, at most 4294967295. The result is
  // therefore 0 or more and stays below 1, which keeps the index in `pick` inside a list that is
  // not empty.
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
}

/**
 * Calls `make` in order from 0, so random numbers taken inside it are handed out in that order
 * too.
 */
const times = <T>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))
export const many = (count: number, draw: (i: number) => string) => times(count, draw).join('')

/**
 * The same thing at several places, written "x y scale turn colours, x y …".
 * Scale and turn may be left out; the colours of a place are handed to `draw`.
 */
export function put(places: string, draw: string | ((...colours: string[]) => string)) {
  // Places are parted by a comma and a space. An empty string still counts as one place, at 0 0,
  // because Number('') is 0; `sky` therefore skips the call when it has no clouds.
  return places
    .split(', ')
    .map((place) => {
      const words = place.split(' ')
      const colours = words.filter((word) => word.startsWith('#'))
      // The position of a number decides its meaning, so a turn needs a scale before it. Colours
      // must come last, as their count is cut off the end: "10 20 0.5 #fff" gives x 10, y 20,
      // scale 0.5, turn 0 and one colour.
      const [x = 0, y = 0, scale = 1, turn = 0] = words.slice(0, words.length - colours.length).map(Number)
      // A string is repeated as it is; a function runs again for each place and may take fresh
      // random numbers.
      return at(x, y, scale, typeof draw === 'string' ? draw : draw(...colours), turn)
    })
    .join('')
}

/**
 * One decimal keeps the markup short: 12.34 becomes 12.3.
 */
const n = (value: number) => Math.round(value * 10) / 10

/** One of these, by chance. */
export const pick = <T>(choices: T[]) => choices[Math.floor(random() * choices.length)]!

/**
 * Gives two pieces of markup: the gradient, to be written before the shape, and the value for its
 * `fill`. A single colour needs no gradient, so the first piece is then empty.
 */
function paint(colours: Colours, run: Run) {
  if (typeof colours === 'string') return ['', colours] as const
  // Spelling the id from the colours and the run gives equal paint an equal id. A gradient
  // repeated in one picture then has the same content each time, so it does not matter which one
  // the `url` finds. ['#fff', '#000'] with `down` becomes "pfff0000001".
  const id = `p${[...colours, ...run].join('').replace(/[#.-]/g, (sign) => (sign === '.' ? '_' : ''))}`
  // Spreads the colours evenly: three of them stand at 0, 0.5 and 1. A list needs at least two,
  // since one would divide 0 by 0.
  const stops = colours.map(
    (colour, i) => `<stop offset="${i / (colours.length - 1)}" stop-color="${colour}"/>`,
  )
  const [x1, y1, x2, y2] = run
  const gradient = `<linearGradient id="${id}" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}">${stops.join('')}</linearGradient>`
  return [gradient, `url(#${id})`] as const
}

/**
 * The path data goes in as it is, unlike the measures in `box` and `oval`, which are rounded
 * there.
 */
export function shape(d: string, colours: Colours, run = down) {
  const [gradient, fill] = paint(colours, run)
  return `${gradient}<path d="${d}" fill="${fill}"/>`
}

export function box(
  x: number,
  y: number,
  width: number,
  height: number,
  colours: Colours,
  radius = 0,
  run = down,
) {
  const [gradient, fill] = paint(colours, run)
  return `${gradient}<rect x="${n(x)}" y="${n(y)}" width="${n(width)}" height="${n(height)}" rx="${radius}" fill="${fill}"/>`
}

export function oval(x: number, y: number, rx: number, ry: number, colours: Colours, run = down) {
  const [gradient, fill] = paint(colours, run)
  return `${gradient}<ellipse cx="${n(x)}" cy="${n(y)}" rx="${n(rx)}" ry="${n(ry)}" fill="${fill}"/>`
}

export const disc = (x: number, y: number, r: number, colours: Colours, run = aslant) =>
  oval(x, y, r, r, colours, run)

/**
 * Without `fill="none"` SVG would fill the area inside a bent line with black.
 */
export function line(d: string, colour: string, width: number, opacity = 1) {
  return `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-opacity="${opacity}" stroke-linecap="round" stroke-linejoin="round"/>`
}

export const ring = (x: number, y: number, r: number, colour: string, width: number, opacity = 1) =>
  `<circle cx="${x}" cy="${y}" r="${n(r)}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-opacity="${opacity}"/>`

/**
 * The opacity belongs to the group, so shapes that overlap fade as one and do not show through
 * each other.
 */
export const faint = (opacity: number, shapes: string) => `<g opacity="${opacity}">${shapes}</g>`

/**
 * The lists run from top to bottom. `sun` has to be written with six digits, because `water` adds
 * two more for the opacity.
 */
interface Light {
  sky: string[]
  /** The sun, or the moon. */
  sun: string
  cloud: string
  water: string[]
}

/**
 * `satisfies` checks the entries but keeps their names in the type, so a misspelt light does not
 * compile.
 */
export const lights = {
  dawn: {
    sky: ['#9fd3df', '#d9ebe2', '#ffe6cf', '#ffd0b0'],
    sun: '#fff3d2',
    cloud: '#fff6ec',
    water: ['#ffdcc0', '#a6d3d0', '#5fa9b2'],
  },
  day: {
    sky: ['#6cc3e8', '#b5e4f3', '#eefaf4'],
    sun: '#fff9dd',
    cloud: '#ffffff',
    water: ['#b6eae8', '#58c3cd', '#2797b0'],
  },
  dusk: {
    sky: ['#565a9c', '#b673a0', '#ff9f86', '#ffd7a0'],
    sun: '#fff1c6',
    cloud: '#ffc9b4',
    water: ['#ffcb9b', '#c77a93', '#595490'],
  },
  night: {
    sky: ['#0c1c40', '#1b3a6b', '#3c6a97'],
    sun: '#fdf3cf',
    cloud: '#5f86ac',
    water: ['#4f86ab', '#255079', '#112b51'],
  },
  rain: {
    sky: ['#7f9bb0', '#a9bfca', '#d6e2e4'],
    sun: '#eef4f4',
    cloud: '#c9d6dc',
    water: ['#b7cbd0', '#7b9faa', '#4f7885'],
  },
} satisfies Record<string, Light>

/** What depends on the size of the picture. Lengths are in its pixels. */
export function canvas(width: number, height: number) {
  const ground = (colours: Colours, run = down) => box(0, 0, width, height, colours, 0, run)

  /** The sun, or the moon, stands at "x y radius"; clouds are spread. */
  function sky({ sky: colours, sun, cloud: white }: Light, light = '', clouds = '') {
    // An empty `light` splits into one empty word, which becomes x 0; the radius falls back to 0,
    // and that leaves out the sun.
    const [x = 0, y = 0, r = 0] = light.split(' ').map(Number)
    // Painted from back to front: the glow lies under the disc, and clouds may pass before the
    // sun.
    return (
      ground(colours) +
      (r ? glow(x, y, r * 4.6, sun, 0.75) + disc(x, y, r, sun) : '') +
      (clouds && put(clouds, cloud(0, 0, 1, white, 0.75)))
    )
  }

  // Takes four random numbers a star, 280 for the usual 70, so another `count` also changes what
  // is drawn afterwards.
  const stars = (foot: number, count = 70) =>
    many(count, () =>
      disc(
        random() * width,
        random() * foot,
        1.5 + random() * 2.6,
        random() < 0.5 ? '#ffffff77' : '#ffffffdd',
      ),
    )

  /** A soft line of hills from side to side, around `y`, filled down to `foot`. */
  function hills(y: number, rise: number, colours: Colours, foot = height) {
    // Six points, a fifth of the width apart, from edge to edge. With `y` 300 and `rise` 40 they
    // lie between 260 and 340.
    const points = times(6, (i) => [(i / 5) * width, y + (random() - 0.5) * 2 * rise] as const)
    const curves = points.slice(1).map(([x, here], i) => {
      // `slice(1)` dropped the first point but `i` still starts at 0, so this is the neighbour on
      // the left.
      const [left, before] = points[i]!
      const middle = n((left + x) / 2)
      // Both handles stand halfway across, at the height of their own end. The curve is level at
      // each point, so the pieces join without a kink.
      return `C${middle} ${n(before)} ${middle} ${n(here)} ${n(x)} ${n(here)}`
    })
    return shape(`M0 ${n(points[0]![1])}${curves.join('')}V${foot}H0Z`, colours)
  }

  /** Water from `y` down, with the light of a sun at `sunX` on it. */
  function water(y: number, { water: colours, sun }: Light, sunX: number) {
    const depth = height - y
    return (
      box(0, y, width, depth, colours) +
      many(26, (i) => {
        // How far down the streak lies, from about 0.02 to 0.98. Within this callback the name
        // hides the gradient run `down`.
        const down = (i + 0.5) / 26
        const lit = i % 2 === 0
        // Streaks grow towards the viewer. Halfway down a lit one measures 105 times 0.6 to 1.4,
        // so 63 to 147.
        const length = (lit ? 40 + down * 130 : 50 + down * 60) * (0.6 + random() * 0.8)
        // Lit streaks keep around the sun in a path that widens downwards, 80 to either side at
        // half depth; the others lie anywhere.
        const x = lit ? sunX + (random() - 0.5) * (60 + down * 200) : random() * width
        return box(
          x - length / 2,
          y + 6 + down * (depth - 20),
          length,
          3 + down * 6,
          lit ? `${sun}80` : '#ffffff29',
          4,
        )
      })
    )
  }

  /** Houses side by side, up to `rise` high; windows are lit when there is a colour for them. */
  function skyline(foot: number, rise: number, colours: Colours, lit = '') {
    let houses = ''
    let windows = ''
    // Starts outside the picture so that the left edge cuts through a house. The step is at the
    // end of the body, because it depends on the width drawn there.
    for (let x = -20; x < width;) {
      const w = 54 + random() * 62
      const top = n(foot - rise * (0.35 + random() * 0.65))
      const right = n(x + w)
      houses += `M${n(x)} ${foot}V${random() < 0.3 ? top + 26 : top}L${right} ${top}V${foot}Z`
      // The mast begins 14 below the roof's high side. A slanting roof is 13 lower in the middle,
      // so no gap opens, and 46 stand out above `top`.
      if (random() < 0.22) houses += `M${n(x + w / 2)} ${top + 14}v-60h6v60Z`
      // Without `lit` the loop takes no random numbers, so the same name gives other houses with
      // windows than without.
      for (let y = top + 40; lit && y < foot - 20; y += 26)
        for (let column = x + 11; column < x + w - 16; column += 20)
          if (random() < 0.42) windows += `M${n(column)} ${n(y)}h9v13h-9Z`
      x += w + (random() < 0.3 ? 12 : 0)
    }
    // The houses are one path, so the colours run over the whole row and not over each house.
    return shape(houses, colours) + (lit && shape(windows, `${lit}cc`))
  }

  /** A table seen from above, by a window. */
  const tabletop = (colours: Colours, grain = '#00000010') =>
    ground(colours, aslant) +
    many(7, (i) => line(`M0 ${n((height / 7) * (i + 0.5))}H${width}`, grain, 4)) +
    glow(width * 0.1, height * 0.05, width * 0.8, '#ffffff', 0.42)

  /** Light that falls into a room through a window. */
  const sunbeam = (colour = '#fff6d6') =>
    shape(`M0 ${height * 0.06}L${width * 0.44} 0H${width * 0.7}L${width * 0.2} ${height}H0Z`, `${colour}29`)

  return { ground, sky, stars, hills, water, skyline, tabletop, sunbeam }
}

/** A mountain with its lit and its shaded side, and snow where it is high. */
export function mountain(
  x: number,
  foot: number,
  width: number,
  height: number,
  [lit, shade]: [string, string],
  snow = '',
) {
  const half = width / 2
  const top = foot - height
  const cap = height * 0.3
  // Three tenths of the way down, a flank is about three tenths of its reach from the middle. This
  // puts the corners of the snow close to the mountain's outline.
  const [left, right] = [half * 0.3, half * 0.3]
  // The shaded side is laid over the full outline, and the snow over both. The snow repeats the
  // rounded summit, so the two edges match there.
  return (
    shape(
      `M${x - half} ${foot}L${x - 8} ${top + 6}Q${x} ${top - 4} ${x + 8} ${top + 6}L${x + half} ${foot}Z`,
      lit,
    ) +
    shape(
      `M${x + 2} ${top}Q${x + 5} ${top + 2} ${x + 8} ${top + 6}L${x + half} ${foot}H${x + half * 0.1}L${x + half * 0.24} ${foot - height * 0.36}L${x - half * 0.04} ${foot - height * 0.6}Z`,
      shade,
    ) +
    (snow &&
      shape(
        `M${x - left} ${top + cap}L${x - 8} ${top + 6}Q${x} ${top - 4} ${x + 8} ${top + 6}L${x + right} ${top + cap}L${x + right * 0.5} ${top + cap * 0.82}L${x + right * 0.1} ${top + cap * 1.2}L${x - left * 0.4} ${top + cap * 0.8}Z`,
        snow,
      ))
  )
}

/** Trees stand with their foot at 0 0 and are about 200 high. */
export const pine = (lit: string, shade: string) =>
  box(-7, -30, 14, 32, '#6b4a3e', 3) +
  [0, 1, 2]
    .map((i) => {
      // Three tiers from the bottom up, narrower each time and overlapping the one below. Their
      // tips are at -112, -156 and -200, which makes the full height.
      const [y, half, height] = [-26 - i * 50, 58 - i * 13, 86 - i * 6]
      return (
        shape(
          `M${-half} ${y}Q${-half * 0.3} ${y - height * 0.5} 0 ${y - height}Q${half * 0.3} ${y - height * 0.5} ${half} ${y}Q0 ${y + 15} ${-half} ${y}Z`,
          lit,
        ) +
        shape(
          `M0 ${y - height}Q${half * 0.3} ${y - height * 0.5} ${half} ${y}Q${half * 0.5} ${y + 6} ${half * 0.1} ${y + 7}Q${half * 0.24} ${y - height * 0.4} 0 ${y - height}Z`,
          shade,
        )
      )
    })
    .join('')

/**
 * The trunk comes first so that the crown hides the ends of its branches.
 */
export const tree = (crown: [string, string], trunk = '#7a5546') =>
  shape('M-10 2C-6 -40 -8 -70 -26 -100L-16 -106L-2 -84L14 -112L24 -106C8 -74 6 -40 12 2Z', trunk) +
  shape(
    'M-66 -84C-96 -92 -98 -136 -66 -144C-68 -186 -14 -206 10 -180C44 -198 84 -168 70 -134C98 -120 86 -82 58 -82C44 -66 16 -66 4 -78C-14 -64 -48 -64 -66 -84Z',
    crown,
    aslant,
  )

export const bush = (colours: Colours) =>
  shape('M-70 0C-84 -34 -52 -52 -34 -44C-26 -74 22 -74 30 -46C56 -54 82 -30 70 0Z', colours, aslant)

interface Clothes {
  top: string
  legs?: string
  hair?: string
  skin?: string
}

/** Somebody seen from behind, 150 high, with the feet at 0 0. */
export const person = ({ top, legs = '#4a5878', hair = '#3a2d2f', skin = '#f3c3a4' }: Clothes) =>
  line('M-9 -46V-6M9 -46V-6', legs, 14) +
  line('M-22 -88C-32 -74 -33 -62 -30 -50M22 -88C32 -74 33 -62 30 -50', top, 12) +
  disc(-30, -47, 6, skin) +
  disc(30, -47, 6, skin) +
  shape('M-25 -88C-25 -106 25 -106 25 -88L21 -40Q0 -34 -21 -40Z', top) +
  box(-6, -112, 12, 16, skin, 5) +
  disc(0, -126, 21, hair)

export const steam = (x: number, y: number, height: number) =>
  [-34, 0, 34]
    .map((shift, i) => {
      // The middle plume has the full height and the outer two 0.74 of it: 74, 100 and 74 for a
      // height of 100.
      const h = height * (i === 1 ? 1 : 0.74)
      return line(`M${x + shift} ${y}c-22 ${-h * 0.3} 22 ${-h * 0.5} 0 ${-h}`, '#fff', 12, 0.5)
    })
    .join('')

/** A lantern of silk hanging from 0 0, 130 high. */
export const lantern = (colours: Colours = ['#ff7a5f', '#e2433d']) =>
  line('M0 0V20M0 92V128', '#f3b34c', 4) +
  line('M-6 104V126M6 104V126', '#f3b34c', 3) +
  oval(0, 56, 44, 37, colours) +
  `<path d="M-22 24C-32 44 -32 68 -22 88M0 19V93M22 24C32 44 32 68 22 88" fill="none" stroke="#ffd9a0" stroke-opacity=".5" stroke-width="3"/>` +
  box(-20, 15, 40, 9, '#f3b34c', 4) +
  box(-20, 88, 40, 9, '#f3b34c', 4)
