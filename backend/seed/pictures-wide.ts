// Wide pictures, 16 to 9.
import { at, cloud, glow, heart } from '../../scripts/assets/scenery'
import {
  box,
  canvas,
  disc,
  lights,
  line,
  many,
  mountain,
  oval,
  person,
  pick,
  put,
  random,
  ring,
  shape,
  tree,
} from './pictures-parts'
import { boat, camel, firework, frame, house, karst, reeds, sitter, soft } from './pictures-things'

/**
 * Fireworks, rainbow and dunes replace the sky colours in a copy of a light, so the shared one
 * keeps its own.
 */
const { dawn, day, dusk, night } = lights
/**
 * The same 1200 by 675 stands beside this album in pictures.ts, and the two must agree.
 */
const { ground, hills, skyline, sky, stars, water } = canvas(1200, 675)

/**
 * Later parts of a sum cover earlier ones. In sea-dusk the water is painted twice: the second
 * layer begins at 392, the number also given to the hills, so the strip of land stands between two
 * stretches of sea. In sea-dusk, city-bay and river-raft the last number given to water repeats
 * the x of the sun, 744, 288 and 624; move one and the other has to follow.
 */
export const wide = {
  'sea-dusk': () =>
    sky(dusk, '744 351 66', '230 150 1.9, 980 200 1.5, 600 110 1.1') +
    water(378, dusk, 744) +
    hills(371, 20, '#7d5388', 392) +
    water(392, dusk, 744) +
    put('360 527 1.1', boat('#ff8f7c')),

  'city-bay': () =>
    sky(dusk, '288 338 50', '860 140 1.8, 420 190 1.3') +
    skyline(459, 210, '#a4698f') +
    shape('M672 472V190L678 150L686 60L695 150L706 190V472Z', ['#7a5a98', '#4a4480']) +
    shape('M816 472V250Q846 170 876 250V472Z', ['#8a6299', '#4a4480']) +
    skyline(479, 200, ['#5d4a86', '#3d3a70'], '#ffe0a0') +
    water(472, dusk, 288) +
    shape('M0 675V608C360 567 600 662 1200 608V675Z', '#2e2c58') +
    put('984 635', tree(['#5a5390', '#33325f'], '#2a2850')) +
    put('144 641 0.92', person({ top: '#ff9d86', legs: '#272650', hair: '#231f44' })) +
    put('204 641 0.86', person({ top: '#7fd8c4', legs: '#272650', hair: '#231f44' })),

  // Each place in a list can carry a colour, which put hands to the drawing function; here it
  // becomes the colour of the person's top. The water gets its own copy of night with another sun
  // colour, apart from the copy with the changed sky.
  fireworks: () =>
    sky({ ...night, sky: ['#0c1538', '#232a68', '#5a4a8c'] }, '0 0 0') +
    stars(338, 50) +
    put('330 190 1.6 #ffd36e, 700 150 1.3 #ff8fa0, 960 240 1.5 #7fe3d2, 560 300 0.9 #a7b8ff', firework) +
    skyline(527, 190, ['#2b2f66', '#1c2250'], '#ffd98a') +
    water(527, { ...night, sun: '#ffc9a0' }, 600) +
    put('432 668 0.9 #ff8a6b, 516 668 0.84 #ffd07a, 600 668 0.78 #7fd8c4', (top) =>
      person({ top, legs: '#191c40', hair: '#15142c' }),
    ),

  'river-raft': () =>
    sky(dawn, '624 230 44') +
    put('90 432 3.3 #b9d8d4, 330 432 2.6 #a9cfcb, 820 432 3.3 #b3d5d0, 1080 432 2.9 #9cc8c2', karst) +
    put('210 446 1.95 #7fb8aa, 980 446 2.3 #7fb8aa, 1180 446 2.2 #7fb8aa', karst) +
    water(432, dawn, 624) +
    put(
      '528 574 1.05',
      oval(0, 14, 170, 9, '#3f7f85') +
        box(-160, -6, 320, 15, ['#d9b380', '#a97c50'], 7) +
        put(
          '40 -6 0.95',
          person({ top: '#5c86a6', legs: '#3a4a5c' }) + shape('M-40 -128Q0 -172 40 -128Z', '#e8c78c'),
        ) +
        line('M74 -150L112 60', '#8a6a4a', 6) +
        shape('M-110 -6C-112 -44 -66 -44 -66 -6Z', '#c98f5c'),
    ) +
    put('40 685', reeds('#4d9a83')) +
    put('1060 685', reeds('#4d9a83')),

  // Six whole rings share the centre 672 662, with radii from 470 down to 365. Each is 22 thick
  // but only 21 smaller than the one before, so neighbours overlap by 1 and no gap shows. The
  // hills come afterwards and hide the lower part of the rings.
  rainbow: () =>
    sky({ ...day, sky: ['#8ccbe3', '#cdebf2', '#fdf8e8'] }, '120 108 44', '950 150 1.9, 260 240 1.6') +
    many(6, (i) =>
      ring(
        672,
        662,
        470 - i * 21,
        ['#ff9d8f', '#ffc98a', '#ffe99a', '#a9e8b8', '#9ccff5', '#c3b8f5'][i]!,
        22,
        0.7,
      ),
    ) +
    hills(446, 28, ['#b0e2b4', '#86cf9c']) +
    hills(527, 24, ['#86d09a', '#4fb286']) +
    put('240 540 1.2', tree(['#7fcf9a', '#38977a'])) +
    put('888 527 0.8', house(['#fff6e6', '#f3dcc0'], '#ff8a6b')) +
    hills(621, 14, ['#5cbd8c', '#2f9a78']) +
    many(30, () =>
      disc(random() * 1200, 621 + random() * 54, 5 + random() * 5, pick(['#fff', '#ffd36e', '#ff9db0'])),
    ),

  // Nine layers from back to front. Each is filled down to the bottom edge, and the next covers
  // all but a strip of about 47, so the order must run downwards.
  terraces: () =>
    sky(dawn, '816 135 46', '280 130 1.6') +
    hills(230, 40, ['#a9cfc0', '#c9e0cc']) +
    many(9, (i) => {
      // From 283.5 for the first layer to 661.5 for the ninth, just above the bottom at 675.
      const y = (0.42 + i * 0.07) * 675
      // The sign changes from layer to layer, so neighbouring edges swing in opposite directions
      // and the strips vary in width.
      const bend = (i % 2 ? 1 : -1) * 26
      // An open curve, moved down as a whole by dy; the caller closes it along the bottom. It runs
      // from -10 to 1210, so its ends lie outside the picture. The S takes its first control point
      // as the mirror of the last one, which keeps the bend at 792 smooth.
      const edge = (dy: number) =>
        `M-10 ${y + dy}C300 ${y - 44 + dy + bend} 540 ${y + 46 + dy} 792 ${y + dy - bend}S1080 ${y - 20 + dy} 1210 ${y + dy + 10}`
      // The same outline twice, the second time 10 lower, leaves a dark rim of 10 along each edge.
      // Layers 0, 3 and 6 get the green pair.
      return (
        shape(`${edge(0)}V675H-10Z`, ['#4fa07c', '#3f8c70']) +
        shape(`${edge(10)}V675H-10Z`, i % 3 ? ['#ffe3c4', '#a9d8cf'] : ['#a9dca0', '#7cc48c'])
      )
    }) +
    put('264 378 0.62', house(['#e8c9a0', '#c99f74'], '#7a6a5c')) +
    put('336 385 0.5', house(['#e8c9a0', '#c99f74'], '#7a6a5c')) +
    put(
      '912 567 0.9',
      person({ top: '#5c86a6', legs: '#44506a' }) + shape('M-40 -128Q0 -172 40 -128Z', '#e8c78c'),
    ),

  // The light and the dark slope share the crest from 552 446 to 1200 405. The dark shape runs
  // back along the same curve with its control points in reverse order, so the two meet without a
  // gap; change both or neither.
  dunes: () =>
    sky({ ...dusk, sky: ['#2f3a78', '#8c5f98', '#f09a84', '#ffd9a8'] }, '864 297 54') +
    stars(203, 50) +
    hills(392, 30, ['#f5b98c', '#e39c7a']) +
    shape('M0 500C240 419 408 405 552 446C768 500 960 446 1200 405V675H0Z', ['#f2a67c', '#c9706c']) +
    shape('M552 446C504 540 720 581 600 675H1200V405C960 446 768 500 552 446Z', ['#c9706c', '#8a4f70']) +
    put('240 449 0.62, 324 438 0.62, 408 428 0.62', camel),

  'harbour-ferry': () =>
    sky(day, '168 135 50', '520 120 1.8, 1010 190 1.4') +
    hills(338, 40, ['#a3d8c4', '#7fc4b0']) +
    skyline(405, 170, ['#f3f8f6', '#cfe3e3']) +
    water(405, day, 240) +
    put(
      '648 540 1.4',
      oval(0, 30, 210, 12, '#2b8ca3') +
        shape('M-190 -30H200L170 30H-160Z', ['#1fb99a', '#0f8f7c']) +
        box(-150, -76, 290, 48, '#ffffff', 10) +
        box(-110, -116, 200, 42, ['#ffffff', '#e6eff0'], 10) +
        many(7, (i) => box(-134 + i * 38, -64, 24, 20, '#7fc9dc', 6)) +
        many(5, (i) => box(-96 + i * 36, -104, 22, 17, '#7fc9dc', 6)) +
        box(40, -160, 34, 46, ['#ff8f7c', '#e8625f'], 5),
    ) +
    put('220 200, 290 160, 800 240', line('M-30 -8Q-14 -22 0 0Q14 -22 30 -8', '#fff', 7)),

  // What the four passengers hold is put at the same place and scale as the passenger, for
  // instance 168 527 1.5, and after them so that it lies on top. Moving a passenger means changing
  // both lists. The windows are 336 wide and 396 apart, which leaves 60 between them. The pole
  // comes last and stands in front of everything.
  subway: () =>
    ground(['#eef5f4', '#cfdfdf']) +
    many(3, (i) =>
      frame(
        56 + i * 396,
        120,
        336,
        240,
        ground(['#1b3a6b', '#3c5f90']) +
          many(9, () =>
            line(
              `M${random() * 1200} ${140 + random() * 200}h${80 + random() * 120}`,
              pick(['#ffd98a', '#7fe3d2', '#ff9f8f']),
              7,
              0.7,
            ),
          ),
      ),
    ) +
    box(0, 0, 1200, 60, ['#1fb99a', '#17a085']) +
    line('M0 92H1200', '#9fb5b5', 11) +
    many(9, (i) =>
      at(
        70 + i * 132,
        92,
        1,
        line('M0 0V40', '#8fa5a8', 7) +
          `<circle cx="0" cy="62" r="23" fill="none" stroke="#ffb546" stroke-width="9"/>`,
      ),
    ) +
    box(0, 459, 1200, 60, ['#5cc9b0', '#2f9f89'], 10) +
    box(0, 513, 1200, 70, ['#3fae98', '#26806f'], 10) +
    box(0, 587, 1200, 88, ['#b9c9cb', '#8fa3a8']) +
    put(
      '168 527 1.5 #ff9d86 #3a2d2f, 384 527 1.5 #ffd98a #6b4a3e, 720 527 1.5 #8fa5f0 #2f2a3c, 1008 527 1.5 #ffffff #4a342e',
      sitter,
    ) +
    put('168 527 1.5', shape('M-20 -20H20V14H-20Z', '#c9823a')) +
    put('384 527 1.5', box(-26, -30, 52, 38, '#7fd8c4', 4) + line('M0 -30V8', '#fff', 3)) +
    put('720 527 1.5', box(-11, -34, 22, 36, '#2f3d58', 5)) +
    put(
      '1008 527 1.5',
      line('M-32 -104C-34 -146 34 -146 32 -104', '#ff8f7c', 7) +
        disc(-32, -100, 9, '#ff8f7c') +
        disc(32, -100, 9, '#ff8f7c'),
    ) +
    line('M552 60V675', '#c9d6d6', 15),

  'train-window': () =>
    ground(['#f3f1ea', '#dcd6ca']) +
    frame(
      90,
      60,
      1020,
      446,
      ground(dawn.sky) +
        glow(840, 200, 300, '#fff3d2', 0.8) +
        disc(840, 200, 46, '#fff3d2') +
        cloud(300, 170, 1.6, '#fff', 0.7) +
        mountain(380, 400, 620, 190, ['#a9cfcb', '#8bb9ba']) +
        hills(360, 24, ['#b9dfae', '#8fcf9c']) +
        hills(420, 16, ['#f5d98a', '#e9bf66']) +
        many(5, (i) => at(170 + i * 230, 450, 0.7, tree(['#7fc99a', '#3f9a7c']))) +
        line('M90 250Q380 300 640 250T1200 250', '#5c6f7f', 4, 0.5),
      ['#ffffff', '#c9c3b6'],
    ) +
    box(0, 567, 1200, 108, ['#d9b48c', '#b98a62']) +
    put(
      '264 621 1.25',
      soft(4, 2, 80, 9) +
        box(-46, -116, 92, 118, ['#ff9d86', '#e8695c'], 12) +
        box(-52, -128, 104, 20, '#fff', 8) +
        heart(0, -56, 36, '#fff', 0.95),
    ) +
    put(
      '864 628 1.2',
      soft(0, 4, 130, 9) +
        box(-120, -20, 240, 22, ['#5cb8a4', '#379682'], 5) +
        line('M-60 -28L80 -34', '#ffd36e', 11),
    ) +
    box(0, 0, 46, 472, ['#8fd3c4', '#5cae9e'], 20),
}
