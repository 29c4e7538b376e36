// Upright pictures, 3 to 4.
import { at, cloud, glow, heart } from '../../scripts/assets/scenery'
import {
  aslant,
  box,
  bush,
  canvas,
  disc,
  faint,
  lantern,
  lights,
  line,
  many,
  mountain,
  oval,
  person,
  pick,
  pine,
  put,
  random,
  ring,
  shape,
  steam,
  tree,
} from './pictures-parts'
import { bicycle, boat, cup, frame, guitar, house, kite, leaves, pot, soft, tulip } from './pictures-things'

/**
 * A picture that needs other colours spreads one of these lights into a new object and replaces
 * its sky or water there, as ginkgo-road does with dawn. The shared light stays as it is for the
 * other pictures.
 */
const { dawn, day, dusk, night } = lights
/**
 * These helpers get the same 900 by 1200 that pictures.ts writes into the svg tag for this album.
 * That tag has no viewBox, so coordinates are plain pixels and both places must change together.
 */
const { ground, hills, skyline, sky, stars, sunbeam, water } = canvas(900, 1200)

/**
 * Pairs of colours for the tulips in flowers. It paints seven tulips and picks by i % 5, so the
 * sixth and seventh reuse the first two pairs. With fewer pairs the 5 there must shrink too.
 */
const tulipTints = [
  ['#ff9d9d', '#f2687a'],
  ['#ffd98a', '#f5ac3d'],
  ['#ffc3d1', '#f58aa6'],
  ['#fff3e6', '#ffc9b0'],
  ['#d6b9f5', '#a585e0'],
]

/**
 * Each entry is a function that joins SVG text, and what comes later in the sum covers what came
 * before, so the order runs from the sky to the foreground. The functions must stay lazy:
 * drawPicture calls shuffle(name) right before it draws, and random() belongs after that call. An
 * added, removed or moved random() shifts the numbers that the rest of the same picture gets. The
 * keys are the public names of the pictures; pictures.ts puts all albums into one map, where a
 * name used twice keeps only the later entry.
 */
export const upright = {
  'mountain-path': () =>
    sky(dawn, '252 240 52', '640 190 1.7, 180 330 1.2') +
    mountain(666, 744, 640, 430, ['#a9cfcb', '#7fb0b4'], '#fffaf2') +
    mountain(270, 768, 720, 350, ['#8fc2bb', '#63a09f'], '#fffaf2') +
    hills(744, 34, ['#8cc9a9', '#5fae93']) +
    hills(888, 30, ['#5fae8c', '#35846f']) +
    shape(
      'M378 1200C270 1080 702 1032 540 924C468 876 486 840 513 792C540 840 594 864 648 924C846 1056 540 1104 702 1200Z',
      '#f6e3bd',
    ) +
    put('90 936 1.3, 200 984 1.7, 800 912 1.1, 60 1116 2.1, 838 1128 1.9', pine('#3c967c', '#246a5f')) +
    put('558 1032 0.9', person({ top: '#ff8a6b', legs: '#3d4f73' }) + box(-22, -92, 44, 46, '#ffd07a', 12)),

  'old-street': () =>
    sky(dawn, '450 360 50') +
    skyline(696, 240, ['#b9d3cc', '#d9e2d4']) +
    shape('M0 144L360 432V792L0 1032Z', ['#f6d9b8', '#dfae86']) +
    shape('M900 96L558 432V792L900 1056Z', ['#e9bd9a', '#c98f70']) +
    shape('M0 72L387 396V456L0 240Z', '#5c6b7f') +
    shape('M900 24L531 396V456L900 204Z', '#4b596d') +
    shape('M0 1032L360 792H558L900 1056V1200H0Z', ['#dcd2c4', '#a99c94']) +
    put('34 408, 88 432, 142 456, 196 480', shape('M0 0l42 20v116l-42 14Z', '#8a5a4a')) +
    put('846 384, 756 420, 666 456', shape('M0 0l-52 24v134l52 18Z', ['#ffe0a0', '#f0b56c'])) +
    put('324 480 0.9', lantern()) +
    put('594 456 1.1', lantern()) +
    put('747 1164', bush(['#7fc9a0', '#3f9a7e'])) +
    oval(396, 1110, 190, 14, '#7d716e') +
    put('396 1110 1.5', bicycle),

  // Each string ends 72 below the point where its kite is put and 18 to the side: the first at 594
  // 432 for the kite at 612 360, the second at 270 312 for the one at 252 240. Move a kite and its
  // string must follow by hand. The dots come last, so they also lie over the two people.
  kites: () =>
    sky(day, '144 144 56', '640 170 2, 240 420 1.5, 760 560 1.2') +
    line('M297 996Q414 720 594 432', '#fff', 3) +
    line('M540 1032Q360 720 270 312', '#fff', 3, 0.7) +
    put('612 360 1.5 24', kite(['#ff8f7c', '#f2685f'], '#ffd07a')) +
    put('252 240 1 -18', kite(['#ffd36e', '#f5ac3d'], '#7fd8c4')) +
    hills(936, 36, ['#a6e0b8', '#6cc39a']) +
    hills(1044, 22, ['#6cc78e', '#38a37c']) +
    put('288 1152 1.3', person({ top: '#ffffff', legs: '#5c86c9' })) +
    put('540 1158 0.95', person({ top: '#ff9d86', legs: '#ffd07a', hair: '#4a342e' })) +
    many(26, () =>
      disc(random() * 900, 1080 + random() * 120, 4 + random() * 4, random() < 0.5 ? '#fff' : '#ffd36e'),
    ),

  // The beam is a triangle from the lamp at 612 300 to the left edge, painted before the tower so
  // that the tower covers its tip. The corners of the red bands follow the slanting walls: at y
  // 432, 84 of the tower's 528 down, the left wall has moved out by 23 * 84 / 528, about 4, from
  // 581 to 577. A change to the tower's outline means working out the bands again. The water's
  // last number, 216, repeats the x of the sun.
  lighthouse: () =>
    sky(dusk, '216 600 56', '700 190 1.7, 210 260 1.3') +
    water(696, dusk, 216) +
    shape('M270 1200C324 1008 450 888 576 864C720 828 828 864 900 840V1200Z', ['#7a5a8e', '#3a3566']) +
    '<path d="M612 300L0 144V432Z" fill="#fff1c6" fill-opacity=".28"/>' +
    shape('M558 876L581 348H662L684 876Z', ['#fff4ea', '#efc9c0'], aslant) +
    shape('M577 432H665L669 516H573ZM569 600H673L677 684H565ZM561 768H681L685 852H557Z', '#f2685f') +
    box(569, 330, 104, 18, '#3a3566', 8) +
    box(587, 264, 68, 67, '#fff1b0', 6) +
    glow(621, 298, 150, '#fff1b0', 0.9) +
    shape('M576 266L621 216L666 266Z', '#d9504f') +
    put('810 936 0.8', house(['#ffd9c0', '#e0a595'], '#4a4380')),

  'ferris-wheel': () =>
    sky(dusk, '180 744 50', '170 240 1.5, 780 340 1.2') +
    skyline(984, 200, '#9a6590') +
    line('M486 504L324 1056M486 504L648 1056', '#4a4480', 20) +
    put(
      '486 504',
      ring(0, 0, 300, '#fff1e0', 9) +
        ring(0, 0, 270, '#fff1e0', 9) +
        many(12, (i) => at(0, 0, 1, line('M0 0V-285', '#fff1e0', 5, 0.8), i * 30)) +
        disc(0, 0, 30, '#ffd36e'),
    ) +
    many(12, (i) => {
      // Twelve steps of 30 degrees make the full circle, the same angles at which the spokes are
      // turned.
      const turn = (i * Math.PI) / 6
      // Sine for x and minus cosine for y start at the top and run clockwise: cabin 0 hangs at 486
      // 204, cabin 3 at 786 504. The radius 300 must match the outer ring. The cabins are placed
      // one by one instead of being turned like the spokes, so they all hang upright. Three
      // colours go evenly into twelve, so the last cabin differs from the first beside it.
      return at(
        486 + Math.sin(turn) * 300,
        504 - Math.cos(turn) * 300,
        1,
        line('M0 0V20', '#fff1e0', 6) +
          box(
            -32,
            16,
            64,
            56,
            [
              ['#ff8f7c', '#e8625f'],
              ['#7fe3d2', '#2fb79c'],
              ['#ffd98a', '#f5ac3d'],
            ][i % 3]!,
            18,
          ) +
          box(-22, 26, 44, 20, '#fff6e0', 7),
      )
    }) +
    hills(1056, 14, ['#4d4580', '#2c2a56']) +
    put('144 1092 0.9, 270 1092 0.9, 774 1092 0.9', tree(['#5a5390', '#37356a'], '#262450')) +
    put('414 1164 0.9', person({ top: '#ffd07a', legs: '#23224a' })) +
    put('495 1164 0.66', person({ top: '#ff9d86', legs: '#23224a' })),

  'new-year': () =>
    ground(['#a9303a', '#d9504a', '#f5906a']) +
    glow(450, 600, 620, '#ffc98a', 0.6) +
    many(70, () => disc(random() * 900, random() * 1200, 2 + random() * 6, '#ffffffbb')) +
    shape('M-40 150C225 60 270 40 450 40S720 60 940 150V0H-40Z', '#6d2433') +
    shape('M-40 120C225 34 270 14 450 14S720 34 940 120V-10H-40Z', '#fffaf5') +
    put(
      '150 130 1.7, 450 60 2.3, 760 130 1.7',
      glow(0, 56, 120, '#ffd98a', 0.8) + lantern(['#ff8a5c', '#d92f38']),
    ) +
    put(
      '0 1200',
      shape('M0 0V-250C200 -330 300 -180 460 -230S760 -330 900 -240V0Z', ['#fffdfb', '#f5d9d0']),
    ) +
    put(
      '250 1140 1.7 #ffd07a, 480 1140 1.15 #7fd8c4, 680 1140 1.6 #ffffff',
      (top) => person({ top, legs: '#7a2f40' }) + line('M-22 -100Q0 -88 22 -100', '#d92f38', 13),
    ),

  'ginkgo-road': () =>
    sky({ ...dawn, sky: ['#bfe3ee', '#fff4d9', '#ffe5ae'] }, '450 408 44') +
    hills(648, 16, ['#f5d58a', '#eabb5f']) +
    shape('M423 648H477L756 1200H144Z', ['#f6e6cc', '#d9bd9c']) +
    put(
      '342 720 0.9, 558 720 0.9, 234 840 1.6, 666 840 1.6, 54 1080 3, 846 1080 3',
      tree(['#ffe07a', '#f2a93c'], '#80604c'),
    ) +
    many(70, () =>
      at(
        random() * 900,
        744 + random() * 456,
        0.5 + random() * 0.6,
        shape(
          'M0 0C-16 -6 -20 -20 -12 -26C-4 -24 4 -24 12 -26C20 -20 16 -6 0 0Z',
          random() < 0.5 ? '#ffd04d' : '#f2a93c',
        ),
        random() * 360,
      ),
    ) +
    put('414 1056 1.05', person({ top: '#e8795c', legs: '#5c5470' })) +
    put('504 1056 0.98', person({ top: '#5fa8a0', legs: '#4a5070', hair: '#6b4a3e' })) +
    line('M441 994Q459 1003 477 994', '#f3c3a4', 9),

  'cherry-blossom': () =>
    sky({ ...day, sky: ['#a9dcee', '#e3f3f3', '#fff1f0'] }, '162 144 46') +
    mountain(630, 816, 900, 330, ['#c9d9e9', '#a9c0d8'], '#ffffff') +
    water(816, { ...day, water: ['#d9eff0', '#9fd4da', '#6fb6c4'] }, 360) +
    line(
      'M945 432C720 360 540 240 270 264M738 372C630 480 504 504 414 504M594 282C540 168 450 120 378 96',
      '#7a5550',
      16,
    ) +
    many(58, (i) => {
      // Start x, start y, and the way to go in x and y, as fractions of 900 and 1200. Each row
      // follows one branch of the line above: 0.3 and 0.22 give 270 264, the tip of the first
      // branch. If a branch moves, its row must move too.
      const road = [
        [0.3, 0.22, 0.7, 0.1],
        [0.46, 0.42, 0.38, -0.1],
        [0.42, 0.08, 0.26, 0.16],
      ][i % 3]!
      // One number serves both x and y, which keeps the blossom near its branch; two separate ones
      // would scatter it over a whole rectangle.
      const along = random()
      // The point on the branch, pushed by up to 45 either way in each direction. Halfway along
      // the first branch, before the push, that is 0.65 * 900 = 585 and 0.27 * 1200 = 324.
      const [x, y] = [
        (road[0]! + road[2]! * along) * 900 + (random() - 0.5) * 90,
        (road[1]! + road[3]! * along) * 1200 + (random() - 0.5) * 90,
      ]
      // Five petals 72 degrees apart close the circle, so a random turn below 72 is enough to
      // reach every position. Each petal's oval ends at the centre, where the disc painted last
      // hides the meeting point.
      return at(
        x,
        y,
        0.7 + random() * 0.7,
        many(5, (k) => at(0, 0, 1, oval(0, -15, 11, 15, random() < 0.5 ? '#ffd3de' : '#ffb9cb'), k * 72)) +
          disc(0, 0, 6, '#f2879f'),
        random() * 72,
      )
    }) +
    many(26, () => oval(random() * 900, random() * 1200, 8, 5, '#ffc3d1')) +
    put('270 1080', boat('#ffffff', '#a0604a')),

  'autumn-moon': () =>
    sky({ ...night, sky: ['#12295a', '#2f5288', '#7a86ae'] }, '504 384 190', '180 420 1.9, 760 500 1.6') +
    stars(600, 50) +
    faint(
      0.12,
      disc(450, 336, 34, '#a8884c') + disc(567, 420, 48, '#a8884c') + disc(468, 480, 22, '#a8884c'),
    ) +
    line('M-20 240C144 192 270 240 378 144', '#4a3a44', 14) +
    many(26, (i) =>
      at(
        (i / 26) * 378,
        (0.18 - Math.sin(i) * 0.03) * 1200,
        1,
        oval(0, -20, 13, 30, i % 2 ? '#3f8f7c' : '#2b6f6a') +
          disc(8, 8, 7, '#ffcf5c') +
          disc(-6, 14, 6, '#ffb93c'),
        random() * 180 - 90,
      ),
    ) +
    box(0, 960, 900, 240, ['#7a4a4a', '#4a2f42']) +
    oval(450, 1020, 290, 52, ['#e9f3f2', '#a9c8cc']) +
    put(
      '320 982 1, 450 966 1, 580 982 1, 384 1012 1, 516 1012 1',
      box(-56, -26, 112, 52, ['#d98f4c', '#a85f34'], 16) +
        oval(0, -26, 56, 21, ['#f5bd74', '#dd924c']) +
        `<ellipse cx="0" cy="-26" rx="36" ry="12" fill="none" stroke="#b5703a" stroke-width="5"/>`,
    ) +
    put(
      '774 1008 1.1',
      heart(0, 0, 0.1, '#fff') +
        shape('M-36 0C-44 -44 -20 -58 0 -58C20 -58 44 -44 36 0Z', ['#ffffff', '#d6e4ee']) +
        oval(-12, -108, 9, 32, '#fff') +
        oval(12, -108, 9, 32, '#fff') +
        disc(0, -72, 28, ['#ffffff', '#e6eff5']) +
        disc(-9, -74, 3.5, '#d9504f') +
        disc(9, -74, 3.5, '#d9504f'),
    ),

  'rainy-window': () =>
    ground(['#4b5f7d', '#2f3d58']) +
    frame(
      70,
      60,
      760,
      864,
      ground(['#5f7a99', '#8fa5b8', '#c9b9b0']) +
        skyline(936, 560, ['#5a7390', '#46597a']) +
        many(26, () =>
          glow(
            random() * 900,
            360 + random() * 540,
            30 + random() * 60,
            pick(['#ffd98a', '#ff9f7c', '#8fe3d2']),
            0.75,
          ),
        ) +
        many(70, () => {
          // The radius lies between 3 and 10 and is kept in a variable because the next line needs
          // it twice.
          const [x, y, r] = [random() * 900, random() * 960, 3 + random() * 7]
          // The height is 1.3 times the width, so a radius of 5 gives a drop 10 wide and 13 high.
          return oval(x, y, r, r * 1.3, '#ffffff77')
        }) +
        many(12, () => {
          // A start above 600 and a length below 220 end each streak above 820, short of the
          // frame's lower edge at 924.
          const [x, y] = [random() * 900, random() * 600]
          // The lowercase q counts from the start point, so the streak ends 2 to the left and 100
          // to 220 below it.
          return line(`M${x} ${y}q6 60 -2 ${100 + random() * 120}`, '#fff', 5, 0.3)
        }),
      '#f3e6d6',
    ) +
    box(438, 50, 24, 888, '#f3e6d6') +
    box(0, 1008, 900, 192, ['#d9a679', '#9f6e52']) +
    put('270 1062 1.7', soft(6, 2, 80, 10) + cup(['#ff9d86', '#e06a5c'])) +
    steam(270, 888, 150) +
    put(
      '666 1068 1.5',
      box(-130, -26, 260, 30, ['#7fd8c4', '#3fa997'], 5) +
        box(-110, -54, 220, 30, ['#ffd98a', '#eab05c'], 5) +
        box(-120, -80, 230, 28, ['#a7b8ff', '#7c8be0'], 5),
    ),

  // A block instead of a single sum, since the shelves need a loop; it still returns one piece of
  // SVG text like the others.
  library: () => {
    const spines = ['#e8795c', '#f0b25c', '#5cb8a4', '#7c8be0', '#c96f8f', '#fff1dc', '#4f7fa8']
    // Here y is the top of the board, and the books grow upwards from it. Shelves stand 220 apart;
    // the board takes 22 and the tallest book stays under 186, which leaves at least 12 free below
    // the board above.
    const shelf = (y: number) => {
      let row = ''
      // The header has no step because each book moves x by its own width. The last book starts
      // before 800 and is narrower than 48, so it ends before 848 and clears the side panel at
      // 854.
      for (let x = 70; x < 800;) {
        // Widths from 22 to 48 and heights from 130 to 186. The width has to stay above 10, or the
        // label below would get none.
        const [width, height] = [22 + random() * 26, 130 + random() * 56]
        // The spine's foot is at y. The pale label sits 20 below its top and is 5 narrower on
        // either side.
        row +=
          box(x, y - height, width, height, spines[Math.floor(random() * spines.length)]!, 4) +
          box(x + 5, y - height + 20, width - 10, 7, '#ffffff77', 3)
        // About one book in eight is followed by a gap of 46, the others by 3. The step is at
        // least 25, so the loop always ends.
        x += width + (random() < 0.12 ? 46 : 3)
      }
      // The board reaches from 40 to 860, and the side panels painted later cover 6 of it at each
      // end.
      return row + box(40, y, 820, 22, ['#a8704c', '#7f4f3a'], 4)
    }
    // The floor is painted after the shelves and the ladder, so it hides the ladder's feet and
    // nearly all of the fifth shelf, whose board is at 1100. The nine rungs climb by 108, from y
    // 1008 to 144, and their left ends move right by 9 each time because the left rail leans.
    return (
      ground(['#8a5a46', '#6b4238']) +
      many(5, (i) => shelf(220 + i * 220)) +
      box(0, 0, 46, 1200, '#7a4d3c') +
      box(854, 0, 46, 1200, '#7a4d3c') +
      line('M558 1080L630 40M720 1080L738 40', '#f0c48a', 17) +
      many(9, (i) =>
        line(
          `M${(0.628 + i * 0.01) * 900} ${(0.84 - i * 0.09) * 1200}H${(0.802 + i * 0) * 900}`,
          '#f0c48a',
          13,
        ),
      ) +
      glow(270, 792, 560, '#ffd98a', 0.7) +
      box(0, 1032, 900, 168, ['#d99f6c', '#a66f4c']) +
      put(
        '216 1044 1.4',
        oval(0, 0, 60, 12, '#3f5f6c') +
          line('M0 0V-150', '#3f5f6c', 12) +
          shape('M-90 -146L-44 -224H44L90 -146Z', ['#7fd8c4', '#3fa997']),
      ) +
      put(
        '468 1080 1.3',
        shape('M0 -16C-50 -50 -110 -46 -150 -30V14C-110 -2 -50 -4 0 26Z', ['#fff', '#f0e3d3']) +
          shape('M0 -16C50 -50 110 -46 150 -30V14C110 -2 50 -4 0 26Z', ['#fffaf2', '#e6d6c4']) +
          line(
            'M-120 -18Q-70 -28 -24 -8M-120 -2Q-70 -12 -24 8M24 -8Q70 -28 120 -18M24 8Q70 -12 120 -2',
            '#b9a08c',
            4,
            0.7,
          ),
      ) +
      put('756 1080 1.1', cup(['#fff', '#e6d3c4']))
    )
  },

  // The tulips come before the vase, which then covers whatever of them lies below its rim at 696.
  flowers: () =>
    ground(['#e9f6f0', '#cfeadf']) +
    glow(120, 60, 760, '#fffbe9', 0.9) +
    sunbeam() +
    box(0, 936, 900, 264, ['#fff6ea', '#ecd6bf']) +
    soft(495, 1050, 200, 22) +
    many(7, (i) => {
      // One bend for each of the seven tulips, like the scales below. An eighth tulip needs an
      // entry in both lists, since the exclamation marks only quiet the type checker.
      const bend = [-3, -58, 52, -28, 28, 78, -86][i]!
      // Only 0.3 of the bend moves the foot of the stem: bends of -86 and 78 give x 424 and 473,
      // well inside the vase's mouth from 366 to 534. The full bend goes to the tulip itself.
      return at(
        450 + bend * 0.3,
        756,
        [1.6, 1.45, 1.5, 1.75, 1.66, 1.2, 1.2][i]!,
        tulip(tulipTints[i % 5]!, bend),
      )
    }) +
    shape(
      'M366 696H534C520 792 580 864 560 996C546 1056 354 1056 340 996C320 864 380 792 366 696Z',
      ['#9fe0d3', '#4fae9f'],
      aslant,
    ) +
    oval(400, 900, 17, 70, '#ffffff55') +
    put(
      '738 1092 1.2',
      soft(0, 4, 90, 9) +
        box(-80, -22, 160, 24, ['#ff9d86', '#e8795c'], 5) +
        box(-70, -44, 150, 24, ['#fff', '#e6dccf'], 5),
    ) +
    put(
      '180 1104',
      many(3, (i) => oval(i * 44 - 44, -i * 6, 24, 13, ['#ffc3d1', '#ff9d9d', '#ffd98a'][i]!)),
    ),

  // The wall picture's disc at 200 230 lies within its frame, which covers 90 to 320 across and
  // 120 to 420 down. The soft shadow has to come before the guitar that stands on it.
  guitar: () =>
    ground(['#d6ece6', '#b3d9d0']) +
    sunbeam('#fffbe9') +
    box(0, 984, 900, 216, ['#e0b58c', '#c08c62']) +
    frame(
      90,
      120,
      230,
      300,
      ground(['#ffe3c4', '#ffb9a0']) + disc(200, 230, 46, '#fff3d6') + hills(340, 20, '#e8795c'),
      '#fffaf2',
    ) +
    soft(522, 1080, 200, 18) +
    put('504 744 1.4 8', guitar) +
    put('144 1104 1.9', pot(['#ffb39c', '#e8795c'], leaves(['#4fae8c', '#38957a'], 9, 170))) +
    put(
      '792 1128 1.1',
      box(-90, -40, 180, 42, ['#fff', '#e6dccf'], 8) + box(-80, -78, 160, 40, ['#7c8be0', '#5f6cc0'], 8),
    ),

  // Sixteen bars, 57 apart, run from x 22 to 888. They reach down to 912, and the lower rail,
  // painted after them at 900, covers their ends. The function for the clothes gets the colour
  // written in each place of the list. In the flower pot i % 3 sets both height and colour, so
  // each of the three rows of blossoms has one colour.
  balcony: () =>
    ground(day.sky) +
    glow(160, 120, 420, '#fff9dd', 0.95) +
    cloud(640, 210, 2, '#fff', 0.9) +
    cloud(260, 380, 1.3, '#fff', 0.8) +
    skyline(792, 330, ['#d3ebe8', '#a9d3d3']) +
    box(0, 792, 900, 408, ['#f3e0c9', '#d9b894']) +
    many(16, (i) => box(22 + i * 57, 600, 11, 312, '#ffffff', 5)) +
    box(0, 576, 900, 24, ['#ffffff', '#dfe9e9'], 10) +
    box(0, 900, 900, 19, '#ffffff', 8) +
    line('M0 70H900', '#8fa5a8', 7) +
    put('120 74 1.2 #ff9d86, 280 74 1.2 #ffffff, 430 74 1.2 #ffd98a', (colour) =>
      shape('M-50 0L-74 40L-50 56L-44 44V120H44V44L50 56L74 40L50 0Q0 22 -50 0Z', colour),
    ) +
    put(
      '126 1104 2',
      soft(0, 2, 60, 8) + pot(['#ffb39c', '#e8795c'], leaves(['#5cb88c', '#38957a'], 7, 170)),
    ) +
    put(
      '738 1128 2.2',
      soft(0, 2, 60, 8) +
        pot(
          ['#8fdccb', '#4fae9f'],
          put('0 -70 1.3', bush(['#7fcf9a', '#38977a'])) +
            many(9, (i) =>
              disc(-70 + i * 17, -96 - (i % 3) * 19, 11, ['#ff8fa0', '#fff', '#ffc3d1'][i % 3]!),
            ),
        ),
    ) +
    put(
      '432 1152 1.4',
      soft(0, 2, 60, 8) + pot(['#ffd98a', '#f0b25c'], leaves(['#5cb88c', '#38957a'], 7, 100)),
    ),

  'airplane-window': () =>
    ground(['#f3f5f6', '#d3dbe0'], aslant) +
    box(150, 120, 600, 960, ['#c4ced6', '#ffffff'], 260) +
    '<clipPath id="porthole"><rect x="196" y="166" width="508" height="868" rx="220"/></clipPath><g clip-path="url(#porthole)">' +
    ground(['#3f78b8', '#8fc3e3', '#ffe3cc', '#ffc9ac']) +
    glow(330, 400, 330, '#fff3d2', 0.95) +
    disc(330, 400, 44, '#fffaf0') +
    many(9, (i) =>
      cloud((i * 171) % 900, (0.62 + (i % 3) * 0.05) * 1200, 1.9 + (i % 3) * 0.4, '#fff6ee', 0.85),
    ) +
    box(0, 864, 900, 360, ['#fff3ea', '#f5d6c9']) +
    shape('M900 920V770L380 706L330 716Z', ['#f7fafb', '#a9bccb']) +
    shape('M380 706L344 620H310L330 716Z', ['#5fe0c6', '#19b797']) +
    line('M470 728L900 806', '#8fa5b5', 5, 0.6) +
    '</g>' +
    box(390, 76, 120, 15, '#b3bfc8', 8),
}
