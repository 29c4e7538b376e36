// The tabs: outlined, or filled if chosen, with a short animation that ends as the filled icon.
import { type Assets, palette } from './drawing.ts'
import { accentGradient, disc, glyph, icon } from './icon-styles.ts'
import { bounce, box, circle, frames, lottie, type Part, pictureAt } from './motion.ts'

/**
 * The paths below are written for a square of 48 and do not follow this constant. Changing it
 * alone would resize the frame and move the default pivot, which is half of it, but not the
 * shapes.
 */
const SIZE = 48
const STROKE = 4
const { white, grey } = palette

/** A heart centred at x y, 40 wide at scale 1. */
function heart(x: number, y: number, scale: number) {
  // Six numbers per curve: two handles and the end point, as offsets from the centre. This half
  // climbs from the lower tip at 0 17 over the left lobe to the dip at 0 -12; the other half
  // mirrors it on the way back.
  const half = [
    [-8, 11, -20, 3, -20, -7],
    [-20, -14, -15, -18, -10, -18],
    [-5, -18, -2, -15, 0, -12],
  ]
  const otherHalf = [
    [2, -15, 5, -18, 10, -18],
    [15, -18, 20, -14, 20, -7],
    [20, 3, 8, 11, 0, 17],
  ]
  // Even places are x, odd ones y. With heart(24, 27, 0.5) the last point 0 17 becomes 24 35.5,
  // where the path also starts, so outlines in motion.ts can merge the two.
  const curves = [...half, ...otherHalf].map(
    (points) => `C${points.map((value, i) => (i % 2 ? y : x) + value * scale).join(' ')}`,
  )
  return `M${x} ${y + 17 * scale}${curves.join('')}Z`
}
/**
 * Opposite corners add up to 48 48, so the needle is symmetric about 24 24. That is the default
 * pivot, so a turn spins it on the spot.
 */
const needle = 'M31.6 16.4L27.2 27.2L16.4 31.6L20.8 20.8Z'

/**
 * Changes only the width, around the default pivot in the middle, so both pages unfold from the
 * spine. As bounce peaks near 1.1, the width passes 1 by about 0.07 before it settles.
 */
const opens = (moment: number) => ({ scale: [0.3 + 0.7 * bounce(moment, 0, 0.7), 1] as [number, number] })
const pops = (from: number, to: number) => (moment: number) => {
  const share = bounce(moment, from, to)
  return { scale: [share, share] as [number, number] }
}
const lands = (moment: number) => {
  const share = 0.7 + 0.3 * bounce(moment, 0, 0.6)
  return { scale: [share, share] as [number, number] }
}

interface Tab {
  idle: Part[]
  /**
   * Later parts lie on top. Colours must be hex with six digits, since lottie reads them in pairs,
   * and each move must end as drawn, so that the animation stops on the still picture.
   */
  chosen: Part[]
}

const line = (shape: string): Part => ({ shape, paint: grey, stroke: STROKE })

const tabs: Record<string, Tab> = {
  varnel: {
    idle: [
      line(
        'M24 14.4C21 11.2 16.2 10 9.6 10C7.6 10 6 11.6 6 13.600L6 32.400C6 34.400 7.6 36 9.600 36C16 36 21 36.800 24 40',
      ),
      line(
        'M24 14.4C27 11.2 31.8 10 38.4 10C40.4 10 42 11.6 42 13.600L42 32.400C42 34.400 40.4 36 38.400 36C32 36 27 36.800 24 40L24 14.4',
      ),
    ],
    chosen: [
      {
        shape:
          'M22.2 13.400C19.2 9.600 14.4 8 8.400 8C6 8 4 10 4 12.400L4 33.600C4 36 6 38 8.400 38C14.4 38 19.2 38.800 22.2 42Z',
        paint: accentGradient,
        moves: opens,
      },
      {
        shape:
          'M25.8 13.400C28.8 9.600 33.6 8 39.600 8C42 8 44 10 44 12.400L44 33.600C44 36 42 38 39.600 38C33.6 38 28.800 38.800 25.8 42Z',
        paint: accentGradient,
        moves: opens,
      },
      ...[18, 25.5].map((y, i): Part => ({
        shape: `M31.500 ${y}L${i ? 36 : 38} ${y}`,
        paint: white,
        stroke: 3.2,
        pivot: [30, y],
        // The two lines are staggered: the first grows from 0.35 to 0.85, the second from 0.5 to
        // 1. The pivot at x 30 lies at their round left end, so they extend to the right.
        moves: (moment) => ({ scale: [bounce(moment, 0.35 + i * 0.15, 0.85 + i * 0.15), 1] }),
      })),
    ],
  },
  day: {
    idle: [
      line(box(7, 10, 34, 32, 8)),
      line('M16 6L16 12M32 6L32 12'),
      { shape: heart(24, 27, 0.36), paint: grey },
    ],
    chosen: [
      { shape: 'M15.500 6L15.500 12M32.500 6L32.500 12', paint: '#31d6b6', stroke: 5, moves: lands },
      { shape: box(5, 8.5, 38, 35.5, 10), paint: accentGradient, moves: lands },
      { shape: heart(24, 27, 0.5), paint: white, pivot: [24, 28], moves: pops(0.25, 1) },
    ],
  },
  find: {
    idle: [line(circle(24, 24, 18)), { shape: needle, paint: grey }, { ...line(needle), stroke: 1.6 }],
    chosen: [
      { shape: circle(24, 24, 20), paint: accentGradient, moves: lands },
      ...[undefined, 2.4].map((stroke): Part => ({
        shape: needle,
        paint: white,
        stroke,
        // Fill and outline share this move; otherwise the outline that rounds the corners would
        // come off the needle. It starts at -200 degrees, passes 0 by about 20 and returns.
        moves: (moment) => ({ turn: -200 * (1 - bounce(moment, 0.1, 1)) }),
      })),
      { shape: circle(24, 24, 2.6), paint: palette.accent },
    ],
  },
  me: {
    idle: [line(circle(24, 15.5, 8.5)), line('M7 41C8.500 34 15 30.500 24 30.500C33 30.500 39.500 34 41 41')],
    chosen: [
      {
        shape:
          'M24 27.500C34 27.500 42 32.500 43 39.500C43.400 42.200 41.400 44 39 44L9 44C6.600 44 4.600 42.200 5 39.500C6 32.500 14 27.500 24 27.500Z',
        paint: accentGradient,
        pivot: [24, 44],
        moves: (moment) => ({ scale: [1, 0.6 + 0.4 * bounce(moment, 0, 0.7)] }),
      },
      {
        shape: circle(24, 14.5, 10.5),
        paint: accentGradient,
        moves: (moment) => ({ shift: [0, 9 * (1 - bounce(moment, 0.1, 0.9))] }),
      },
      {
        shape: 'M19.600 15.500C21 19.200 27 19.200 28.400 15.500',
        paint: white,
        stroke: 2.8,
        pivot: [24, 16],
        moves: pops(0.4, 1),
      },
    ],
  },
}

const tabPictures = Object.entries(tabs).map(([name, { idle, chosen }]) => ({
  [`tabbar/home_tab_${name}_unselect.png`]: { width: SIZE, height: SIZE, svg: pictureAt(idle, SIZE) },
  [`tabbar/home_tab_${name}_select.png`]: { width: SIZE, height: SIZE, svg: pictureAt(chosen, SIZE) },
  [`tabbar/anim/home_tab_${name}.json`]: { json: lottie(chosen, SIZE) },
}))

const demo = tabs.varnel!.chosen
/**
 * Counted in frames of 60 per second. The Lottie file lasts 36 + 1 + 60 = 97 frames, about 1.6 s;
 * the GIF has half that rate, with 19 pictures of motion and 30 of rest.
 */
const PAUSE = 60
/**
 * GIF has no partial transparency, so the smooth edges need this opaque ground.
 */
const demoFrames = frames(demo, SIZE, PAUSE).map(
  (svg) => `<rect width="100%" height="100%" fill="${white}"/>${svg}`,
)
const add = icon(104, disc(glyph('plus', white, 'bold'), accentGradient, 0.52))

export const tabBar: Assets = Object.assign(
  {
    'tabbar/home_tab_add_publish.png': add,
    'tabbar/home_tab_add_write.png': add,
    'tabbar/home_tab_add_keyday.png': icon(
      104,
      disc(glyph('calendar-plus', white, 'bold'), accentGradient, 0.54),
    ),
    'tabbar/home_tab_lottie.json': { json: lottie(demo, SIZE, PAUSE) },
    'tabbar/anim/home_tab_anim_home.gif': {
      width: SIZE,
      height: SIZE,
      density: 6,
      frames: demoFrames,
      delay: 33,
    },
  },
  ...tabPictures,
)
