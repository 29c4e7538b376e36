// A sign for each topic of the community, in the order in which the topics are listed.
import { at, cloud, glow, heart } from '../../scripts/assets/scenery'
import { aslant, box, type Colours, disc, lantern, line, oval, put, shape, steam } from './pictures-parts'
import {
  bicycle,
  cat,
  cup,
  dumpling,
  graduateCap,
  guitar,
  house,
  leaves,
  pot,
  shoe,
  sofa,
  stall,
  tent,
} from './pictures-things'

/**
 * Draws a 600 by 600 picture for a topic number by setting one sign on a coloured ground. The
 * signs are strings of SVG markup around 0 0, some built here and some taken from the shared
 * things. A list pairs each with its ground colours and a scale, and drawTopic picks an entry by
 * its place and wraps it. The signs are built once, when the module loads, so a topic keeps the
 * same sign on later calls.
 */
const paperAndPen =
  box(-90, -116, 180, 224, ['#ffffff', '#f3e9da'], 16) +
  line('M-58 -72H58M-58 -34H58M-58 4H20', '#c9bba9', 11) +
  heart(46, 66, 46, '#ff8f7c') +
  put(
    '64 40 1 -48',
    box(-100, -12, 170, 24, ['#5f8fd9', '#3f6cb5'], 10) + shape('M-100 -12L-134 0L-100 12Z', '#f3c88a'),
  )

/**
 * The bowl's front is painted after the noodles and egg and hides their lower parts, so they seem
 * to lie inside. Steam goes behind everything.
 */
const bowl = (colours: [string, string]) =>
  steam(0, -66, 130) +
  oval(0, -44, 128, 30, '#fff3dc') +
  line('M-92 -50q30 -22 60 0t60 0t60 -2M-76 -36q26 -18 50 0t50 0t50 0', '#f5c46b', 12) +
  disc(-44, -60, 22, ['#ffffff', '#f5e6d6']) +
  disc(-42, -59, 10, '#ffb03d') +
  shape('M-130 -42H130C126 40 70 86 34 92H-34C-70 86 -126 40 -130 -42Z', colours, aslant) +
  line('M60 -60L150 -170M40 -64L120 -182', '#a8503f', 10)

/**
 * The turn is around the middle of the card. The land repeats the rounded lower corners of the sky
 * box, ending at 56 as it does, so resize them together.
 */
const photo = (turn: number, sky: Colours, land: string) =>
  at(
    0,
    0,
    1,
    box(-86, -100, 172, 204, '#fffdf8', 10) +
      box(-70, -84, 140, 140, sky, 6) +
      disc(26, -40, 20, '#fff3d6') +
      shape('M-70 14C-30 -14 20 24 70 0V50Q70 56 64 56H-64Q-70 56 -70 50Z', land),
    turn,
  )

/**
 * The line retraces the flap's two lower edges, and the seal sits near their meeting point at 0
 * 30.
 */
const envelope =
  box(-130, -84, 260, 176, ['#fffaf0', '#f5dcc0'], 18) +
  shape('M-122 -78L0 30L122 -78Q118 -84 112 -84H-112Q-118 -84 -122 -78Z', ['#ffffff', '#ffe6cc']) +
  line('M-122 -78L0 30L122 -78', '#e8b58c', 7) +
  disc(0, 26, 32, ['#ff9d86', '#e8584f']) +
  heart(0, 28, 28, '#fff')

/**
 * The second box shares the bottom edge and corner radius of the first, so its top at 6 reads as
 * the level of the filling.
 */
const bottle =
  box(-56, -60, 112, 168, ['#ffffff', '#dff1ee'], 30) +
  box(-56, 6, 112, 102, ['#fff6e0', '#ffe3b8'], 30) +
  line('M16 -20H44M16 12H44M16 44H44', '#8fc9bd', 8) +
  box(-62, -88, 124, 36, ['#7fe0cc', '#37b9a0'], 12) +
  shape('M-34 -88C-34 -116 -16 -118 -14 -140C-10 -156 10 -156 14 -140C16 -118 34 -116 34 -88Z', [
    '#ffd9a8',
    '#f5b06c',
  ])

/**
 * Both pages share the fold from 0 -64 to 0 88, and the right one mirrors the left.
 */
const book =
  shape('M0 -64C-50 -100 -120 -94 -160 -74V70C-120 52 -50 52 0 88Z', ['#ffffff', '#f0e6d6']) +
  shape('M0 -64C50 -100 120 -94 160 -74V70C120 52 50 52 0 88Z', ['#fffaf0', '#e6d9c4']) +
  line(
    'M-126 -48Q-70 -62 -30 -40M-126 -12Q-70 -26 -30 -4M30 -40Q70 -62 126 -48M30 -4Q70 -26 126 -12',
    '#c9b59c',
    9,
  ) +
  shape('M70 -90L106 -88V-10L88 -26L70 -8Z', '#ff8f7c')

/**
 * The darker fold shares the edge from 136 -110 to -14 40 with the wings.
 */
const plane =
  shape('M-150 10L136 -110L40 124L-14 40Z', ['#ffffff', '#e6f4f8']) +
  shape('M136 -110L-14 40L-22 122L14 74Z', '#a9d3e0')

const tick =
  box(-112, -100, 224, 212, ['#ffffff', '#eef7f4'], 34) +
  box(-112, -100, 224, 62, ['#4fe0c3', '#12b394'], 30) +
  line('M-56 -118V-84M56 -118V-84', '#ffffff', 15) +
  line('M-50 32L-12 68L58 -8', '#ff8f7c', 26)

/**
 * The box covers the disc below 12, which makes the sun look half sunk.
 */
const sunset =
  disc(0, -20, 92, ['#fff3c9', '#ffc45c']) +
  box(-170, 12, 340, 110, ['#ff9f86', '#c9708f'], 40) +
  put('0 34, -40 62, 30 90', box(-60, -6, 120, 11, '#ffe9bd', 5))

/**
 * Place in the list decides the topic, so an entry put in between shifts those after it. Offsets
 * in put count in the sign's own units, before scaling: the house stands on 0 and is lowered by 76
 * to bring its middle near the centre. The stall draws its random sizes here, at load.
 */
const signs: [ground: [string, string], scale: number, sign: string][] = [
  [['#ffeccb', '#ffc27a'], 1, put('0 20', bowl(['#6fb8a9', '#3a8577']))],
  [['#d6f5ec', '#8fdcc8'], 1.5, put('0 76', house(['#fff6e6', '#f3dcc0'], '#ff8a6b'))],
  [
    ['#fbe3d0', '#f0b994'],
    1.05,
    put('-34 6', photo(-12, ['#cfe3d9', '#e9dfc0'], '#a9bf94')) +
      put('46 0', photo(9, ['#f7cfb0', '#e89f8c'], '#b5707a')),
  ],
  [['#ffe0d4', '#f5a08a'], 2.1, dumpling(0, 0, 1)],
  [['#d9effc', '#8cc9ee'], 1.2, put('0 100', bicycle)],
  [['#fff0d0', '#ffd27f'], 1.6, put('-12 54', cat(['#ffc98f', '#f0a05c'], '#7a4a36'))],
  [['#e6e3ff', '#aaa2f5'], 1.1, envelope],
  [['#ffe6ee', '#ffb0c5'], 1.1, put('0 16', bottle)],
  [['#d9f3e6', '#8fd0b0'], 1, book],
  [['#48558f', '#2a315f'], 1, put('0 20', bowl(['#ff9d86', '#d95a50']))],
  [['#cdeffa', '#7cc8e8'], 1, plane],
  [['#bfe6fb', '#79bdf0'], 2.4, disc(26, -22, 30, ['#fff3c9', '#ffc95c']) + cloud(-6, 30, 1, '#ffffff')],
  [['#ffe3da', '#ff9f8c'], 0.8, put('0 60', shoe(['#5fe0c6', '#19b797']))],
  [['#fff1d6', '#ffcb85'], 1.25, put('0 96', stall('#1fc0a0'))],
  [['#b9a9e8', '#7f74c9'], 1, sunset],
  [
    ['#e3f7d9', '#a5dc95'],
    1.35,
    put('0 94', pot(['#ffb39c', '#e8795c'], leaves(['#5cb88c', '#38957a'], 7, 120))),
  ],
  [['#e9efe0', '#b9cfa5'], 1.6, put('-12 54', steam(0, -96, 70) + cup(['#8fdccb', '#3fa997']))],
  [['#ffd9cf', '#f2836f'], 1.9, put('0 -64', lantern())],
  [['#dbe9fb', '#92b8ec'], 1.9, graduateCap],
  [['#f7e6d0', '#e0b48a'], 0.66, put('-10 90 1 16', guitar)],
  [['#e0f5f0', '#9bdccb'], 0.52, put('0 110', sofa(['#ffb39c', '#f08a73'], '#d96c57'))],
  [['#39588a', '#1d3360'], 0.95, put('0 96', glow(0, -60, 230, '#ffb45c', 0.6) + tent)],
  [['#fbeadb', '#f3c6a0'], 1.05, paperAndPen],
  [['#d3f7ee', '#7fe0ca'], 1.05, tick],
]

/**
 * Taken from the list, so the wrap-around follows when signs are added.
 */
const topicCount = signs.length

export function drawTopic(number: number) {
  // Numbers start at 1 and wrap after the last sign, so with 24 signs number 25 gives the first
  // again. Zero gives index -1, which finds no entry and makes the destructuring throw.
  const [ground, scale, sign] = signs[(number - 1) % topicCount]!
  return (
    box(0, 0, 600, 600, ground, 0, aslant) +
    glow(130, 100, 330, '#ffffff', 0.5) +
    disc(300, 300, 214, '#ffffff33') +
    at(300, 300, scale * 1.18, sign)
  )
}
