/*
 * Builds outdoor scenes as strings of SVG markup, one function for each name in a single record. A
 * scene lays down a background over the full size and joins its parts from back to front, because
 * later markup paints over earlier. Smaller figures are drawn round their own 0 0 and moved,
 * scaled and turned into place with `at`. Chance comes in through the `random` that is handed in,
 * and its calls follow the order of drawing, so an additional call early in a scene changes
 * whatever is drawn from chance after it.
 */
import {
  aslant,
  at,
  box,
  bush,
  cloud,
  disc,
  faint,
  glow,
  heart,
  hills,
  lantern,
  lights,
  line,
  many,
  mountain,
  oval,
  person,
  pine,
  shape,
  skyline,
  stars,
  times,
  tree,
  water,
  type Light,
  type Random,
} from './pictures-parts.ts'

/**
 * Returns markup without an enclosing svg element. `random` must give numbers from 0 up to but not
 * including 1: some scenes multiply it to pick from a list, and a full 1 would point past the end.
 */
export type Draw = (width: number, height: number, random: Random) => string

/**
 * These palettes are shared by the scenes. One that needs other colours spreads the palette into a
 * new object, as in `{ ...night, sky: [...] }`, and so leaves it unchanged for the rest.
 */
const { dawn, day, dusk, night, rain } = lights

/**
 * The third number of the sun is its radius, and 0 means none, as `night-market` and `fireworks`
 * ask for. The field `cloud` has to be renamed here: under its own name it would hide the imported
 * cloud() that the body calls. Each cloud is a row of x, y and size, and without any rows nothing
 * is added.
 */
function sky(
  width: number,
  height: number,
  { sky: colours, sun, cloud: white }: Light,
  [x, y, r]: number[],
  clouds: number[][] = [],
) {
  // The brackets round the sun are needed, as + binds tighter than the question mark and would
  // otherwise make the background part of the condition. The glow goes under the disc and reaches
  // 4.6 times as far: the radius of 190 in `autumn-moon` gives 874. Clouds come last and may cross
  // the sun.
  return (
    box(0, 0, width, height, colours) +
    (r ? glow(x!, y!, r * 4.6, sun, 0.75) + disc(x!, y!, r, sun) : '') +
    clouds.map(([cx, cy, size]) => cloud(cx!, cy!, size!, white, 0.75)).join('')
  )
}

/**
 * The hull runs from -12 to 26, so the point given to `at` lies a little below its upper edge,
 * about where the water should be. It is joined last to cover the foot of the mast, and the sails
 * end at -24, clear of it.
 */
const boat = (sail: string, hull = '#7a4a3f') =>
  line('M0 -6V-150', '#6b4a3e', 6) +
  shape('M8 -146C60 -110 72 -60 70 -24H8Z', sail) +
  shape('M-8 -128C-40 -90 -50 -56 -50 -24H-8Z', '#fff4e2') +
  shape('M-76 -12H84C76 16 58 26 40 26H-38C-58 26 -70 12 -76 -12Z', hull)

/**
 * The stems grow upwards from 0, as y counts downwards. `river-raft` places them at h + 10, which
 * puts their roots just below the picture's edge.
 */
const reeds = (colour: string, random: Random, count = 9) =>
  many(count, (i) => {
    // Stems start 15 apart plus up to 10, so neighbours stay more than 5 apart and in order. Each
    // takes two random numbers, first for x and then for a height from 90 to 180.
    const [x, height] = [i * 15 + random() * 10, 90 + random() * 90]
    // The bend lies 4 to the left at half height and the tip 12 to the right: x 30 and height 100
    // give M30 0Q26 -50 42 -100.
    return line(`M${x} 0Q${x - 4} ${-height / 2} ${x + 12} ${-height}`, colour, 5)
  })

/**
 * Unlike the figures placed with `at`, this takes picture coordinates directly, and `size` is half
 * the width. The lower oval is the rim: at size 100 it reaches 8 + 34 = 42 below the middle and
 * the upper one 33, so a strip of 9 shows in front. The four veins are one path that returns to
 * the middle with each M, and they stop short of the edge. `dark` suits leaves further off.
 */
const lotusLeaf = (x: number, y: number, size: number, dark = false) =>
  oval(x, y + size * 0.08, size, size * 0.34, dark ? '#177663' : '#1d8470') +
  oval(x, y, size, size * 0.33, dark ? ['#4fb597', '#2a9079'] : ['#8fdcb4', '#41ad8d'], aslant) +
  line(
    `M${x} ${y}L${x - size * 0.8} ${y - size * 0.08}M${x} ${y}L${x + size * 0.7} ${y - size * 0.14}M${x} ${y}L${x + size * 0.4} ${y + size * 0.24}M${x} ${y}L${x - size * 0.4} ${y + size * 0.24}`,
    '#d9f6e4',
    3,
    0.55,
  )

/**
 * A plain string, built once and used again wherever it is placed. The order of the turns matters:
 * the outer pair at 62 degrees comes first, the pair at 34 overlaps it, and the upright petal
 * covers both. A tip 116 from the turning point ends about 102 to the side at 62 degrees, so the
 * blossom is some 205 wide. The stem hangs down to 150 below the origin, so leave room there.
 */
const lotus =
  line('M0 4Q8 70 -4 150', '#3a9a7c', 11) +
  [-62, 62, -34, 34]
    .map((turn) =>
      at(0, 10, 1, shape('M0 0C-34 -30 -30 -86 0 -116C30 -86 34 -30 0 0Z', ['#ffc7d3', '#f58aa6']), turn),
    )
    .join('') +
  shape('M0 12C-36 -20 -32 -80 0 -112C32 -80 36 -20 0 12Z', ['#ffe9ee', '#ffafc2']) +
  oval(0, 4, 40, 11, '#f58aa6')

/**
 * The tail starts at 74, inside the body that ends at 78, and is drawn first so that the body
 * hides the joint. The whole diamond takes the first colour and the second is laid over its right
 * half, which leaves no seam. The string to the hand is left to the scene.
 */
const kite = (colours: [string, string], tail: string) =>
  line('M0 74C20 110 -24 140 2 184C22 216 -6 240 0 262', tail, 5) +
  shape('M0 -84L56 -14L0 78L-56 -14Z', colours[0]) +
  shape('M0 -84L56 -14L0 78Z', colours[1]) +
  line('M0 -84V78M-56 -14H56', '#fff', 4, 0.8)

/**
 * The foot of the stall is at 0, so `at` takes the ground line. Six strips of 40 make an awning
 * from -120 to 120, 16 wider than the stall on either side, in `awning` and cream by turns. The
 * five goods are 39 apart with a radius below 19, so they never touch; each takes one random
 * number, and a sixth would need a sixth colour.
 */
const stall = (awning: string, random: Random) =>
  box(-104, -150, 208, 150, ['#ffdf9f', '#e89a5c']) +
  box(-104, -66, 208, 70, ['#8d5148', '#5d3540'], 6) +
  many(5, (i) =>
    disc(-78 + i * 39, -74, 15 + random() * 4, ['#ff9a5c', '#7fd39a', '#ffd36e', '#ff7d7d', '#f6b0c9'][i]!),
  ) +
  many(6, (i) =>
    shape(
      `M${-120 + i * 40} -196H${-80 + i * 40}V-152C${-80 + i * 40} -128 ${-120 + i * 40} -128 ${-120 + i * 40} -152Z`,
      i % 2 ? '#fff3e0' : awning,
    ),
  )

/**
 * The three shapes share the peak at -20 -210, so a change to it has to be made in each of them
 * and in the line. The shaded side and then the opening are laid over the full outline, and the
 * ground is at 0.
 */
const tent =
  shape('M-190 0L-20 -210L180 0Z', ['#ffc36b', '#f08a4b'], aslant) +
  shape('M-20 -210L180 0H60Z', '#d96f3f') +
  shape('M-20 -210L-76 0H34Z', ['#fff1bf', '#ffd27a']) +
  line('M-20 -210L-20 0', '#e89a5c', 4)

/**
 * The glow comes first to stay behind the flames, the pale inner flame lies on the outer one, and
 * the crossed logs are last to cover the rounded bottom of both.
 */
const fire =
  glow(0, -40, 190, '#ffb45c', 0.8) +
  shape('M0 -124C14 -84 50 -66 44 -28C40 2 -40 2 -44 -28C-48 -60 -14 -74 0 -124Z', ['#ffca5f', '#ff7a45']) +
  shape('M2 -70C8 -50 24 -40 22 -20C18 -2 -18 -2 -22 -20C-24 -38 -4 -46 2 -70Z', '#fff0b8') +
  line('M-50 4L50 -12M-50 -12L50 4', '#5c3d3a', 15)

/**
 * Wall and door reach 2 below 0, so no gap shows where the house meets the ground. The roof is
 * drawn after the wall, covers its top 18 and juts out 24 on either side. `glow_` is the colour of
 * the window, with an underscore to keep it apart from the imported glow(). The bars cross at -33
 * -51, the middle of the window, and must move with it.
 */
const house = (wall: [string, string], roof: string, glow_ = '#ffd98a') =>
  box(-80, -110, 160, 112, wall) +
  shape('M-104 -100L-6 -178Q0 -183 6 -178L104 -100Q104 -92 94 -92H-94Q-104 -92 -104 -100Z', roof) +
  box(-54, -72, 42, 42, glow_, 5) +
  box(16, -74, 38, 76, '#8a5a48', 5) +
  line('M-33 -72V-30M-54 -51H-12', '#b9825c', 4)

/**
 * The wheels are written as bare circles because they need an outline without a filling. Their
 * middles come from i * 176 - 88, so -88 and 88, and the tyres touch the ground near 0: -56 + 54
 * and half the stroke. The frame is joined to these same points, and the flowers follow the basket
 * to hang over its rim.
 */
const bicycle =
  many(
    2,
    (i) =>
      `<circle cx="${i * 176 - 88}" cy="-56" r="54" fill="none" stroke="#3b4660" stroke-width="9"/><circle cx="${i * 176 - 88}" cy="-56" r="9" fill="#3b4660"/>`,
  ) +
  line('M-88 -56L-34 -142H62L-6 -56ZM-88 -56H-6L-46 -160M62 -142L88 -56M62 -142L52 -180H84', '#1fb99a', 10) +
  line('M-66 -164H-26', '#5c4038', 15) +
  box(50, -192, 74, 46, ['#e0b27c', '#b98552'], 10) +
  [66, 88, 110].map((x, i) => disc(x, -200, 15, ['#ff8f86', '#ffd36e', '#f6b0c9'][i]!)).join('')

/**
 * Any string passes as a key for the type, so a name that is not listed gives undefined at run
 * time. Fractions of `w` and `h` move with the size, but plain numbers do not: the trees of
 * `mountain-path` have a fixed x and a height in fractions, so a scene only holds together near
 * the width it was laid out for. In `sea-dusk` the water is drawn twice, since the hills stand on
 * the first stretch and the second, from 0.58, covers their foot. It gets the same w * 0.62 as the
 * sun.
 */
export const outdoors: Record<string, Draw> = {
  'sea-dusk': (w, h, random) =>
    sky(
      w,
      h,
      dusk,
      [w * 0.62, h * 0.52, 66],
      [
        [230, 150, 1.9],
        [980, 200, 1.5],
        [600, 110, 1.1],
      ],
    ) +
    water(w, h * 0.56, h, dusk, w * 0.62, random) +
    hills(w, h * 0.55, 20, h * 0.58, '#7d5388', random) +
    water(w, h * 0.58, h, dusk, w * 0.62, random) +
    at(w * 0.3, h * 0.78, 1.1, boat('#ff8f7c')),

  'mountain-path': (w, h, random) =>
    sky(
      w,
      h,
      dawn,
      [w * 0.28, h * 0.2, 52],
      [
        [640, 190, 1.7],
        [180, 330, 1.2],
      ],
    ) +
    mountain(w * 0.74, h * 0.62, 640, 430, ['#a9cfcb', '#7fb0b4'], '#fffaf2') +
    mountain(w * 0.3, h * 0.64, 720, 350, ['#8fc2bb', '#63a09f'], '#fffaf2') +
    hills(w, h * 0.62, 34, h, ['#8cc9a9', '#5fae93'], random) +
    hills(w, h * 0.74, 30, h, ['#5fae8c', '#35846f'], random) +
    shape(
      `M${w * 0.42} ${h}C${w * 0.3} ${h * 0.9} ${w * 0.78} ${h * 0.86} ${w * 0.6} ${h * 0.77}C${w * 0.52} ${h * 0.73} ${w * 0.54} ${h * 0.7} ${w * 0.57} ${h * 0.66}C${w * 0.6} ${h * 0.7} ${w * 0.66} ${h * 0.72} ${w * 0.72} ${h * 0.77}C${w * 0.94} ${h * 0.88} ${w * 0.6} ${h * 0.92} ${w * 0.78} ${h}Z`,
      '#f6e3bd',
    ) +
    [
      [90, 0.78, 1.3],
      [200, 0.82, 1.7],
      [800, 0.76, 1.1],
      [60, 0.93, 2.1],
      [838, 0.94, 1.9],
    ]
      .map(([x, y, s]) => at(x!, h * y!, s!, pine('#3c967c', '#246a5f')))
      .join('') +
    at(
      w * 0.62,
      h * 0.86,
      0.9,
      person({ top: '#ff8a6b', legs: '#3d4f73' }) + box(-22, -92, 44, 46, '#ffd07a', 12),
    ),

  'night-market': (w, h, random) =>
    sky(w, h, night, [0, 0, 0]) +
    stars(w, h * 0.4, random, 40) +
    skyline(w, h * 0.66, 380, ['#1e3d68', '#2b4f7c'], random, '#ffd98a') +
    glow(w / 2, h * 0.66, 640, '#ff9d5c', 0.6) +
    box(0, h * 0.74, w, h * 0.26, ['#5a3a58', '#33264a']) +
    line(`M-20 150Q${w * 0.25} 290 ${w * 0.5} 190T${w + 20} 150`, '#2a2342', 5) +
    [90, 250, 410, 600, 780, 950, 1110]
      .map((x, i) =>
        at(x, [196, 230, 216, 168, 148, 152, 156][i]!, 0.86, glow(0, 56, 96, '#ff8f5c', 0.6) + lantern()),
      )
      .join('') +
    [
      ['#ff6f61', 170],
      ['#1fc0a0', 470],
      ['#ffb546', 770],
      ['#6f8bff', 1060],
    ]
      .map(([colour, x]) => at(x as number, h * 0.8, 1.2, stall(colour as string, random)))
      .join('') +
    [
      ['#7fd8c4', 330],
      ['#ffd07a', 620],
      ['#f5a3b8', 690],
      ['#a7b8ff', 920],
    ]
      .map(([top, x], i) =>
        at(x as number, h * (0.95 + (i % 2) * 0.02), 1.25, person({ top: top as string, hair: '#2b2138' })),
      )
      .join(''),

  'old-street': (w, h, random) =>
    sky(w, h, dawn, [w * 0.5, h * 0.3, 50]) +
    skyline(w, h * 0.58, 240, ['#b9d3cc', '#d9e2d4'], random) +
    shape(`M0 ${h * 0.12}L${w * 0.4} ${h * 0.36}V${h * 0.66}L0 ${h * 0.86}Z`, ['#f6d9b8', '#dfae86']) +
    shape(`M${w} ${h * 0.08}L${w * 0.62} ${h * 0.36}V${h * 0.66}L${w} ${h * 0.88}Z`, ['#e9bd9a', '#c98f70']) +
    shape(`M0 ${h * 0.06}L${w * 0.43} ${h * 0.33}V${h * 0.38}L0 ${h * 0.2}Z`, '#5c6b7f') +
    shape(`M${w} ${h * 0.02}L${w * 0.59} ${h * 0.33}V${h * 0.38}L${w} ${h * 0.17}Z`, '#4b596d') +
    shape(`M0 ${h * 0.86}L${w * 0.4} ${h * 0.66}H${w * 0.62}L${w} ${h * 0.88}V${h}H0Z`, [
      '#dcd2c4',
      '#a99c94',
    ]) +
    times(4, (i) => `M${w * 0.06 * (i + 1) - 20} ${h * (0.34 + i * 0.018)}l42 20v${130 - i * 16}l-42 14Z`)
      .map((d) => shape(d, '#8a5a4a'))
      .join('') +
    times(3, (i) => `M${w * (0.94 - i * 0.1)} ${h * (0.32 + i * 0.03)}l-52 24v${150 - i * 20}l52 18Z`)
      .map((d) => shape(d, ['#ffe0a0', '#f0b56c']))
      .join('') +
    at(w * 0.36, h * 0.4, 0.9, lantern()) +
    at(w * 0.66, h * 0.38, 1.1, lantern()) +
    at(w * 0.83, h * 0.97, 1, bush(['#7fc9a0', '#3f9a7e'])) +
    oval(w * 0.44, h * 0.925, 190, 14, '#7d716e') +
    at(w * 0.44, h * 0.925, 1.5, bicycle),

  'lotus-pond': (w, h, random) =>
    box(0, 0, w, h, ['#bfeadf', '#7fd0c0', '#3fa79d']) +
    glow(200, 60, 620, '#ffffff', 0.7) +
    many(14, () => oval(random() * w, h * 0.2 + random() * h * 0.75, 70 + random() * 90, 3, '#ffffff55')) +
    many(9, (i) => lotusLeaf((i * 173 + 60) % w, h * (0.3 + (i % 4) * 0.07), 60 + random() * 36, true)) +
    at(w * 0.24, h * 0.44, 0.86, lotus) +
    at(w * 0.78, h * 0.4, 0.72, lotus) +
    many(6, (i) => lotusLeaf(70 + i * 230, h * (0.66 + (i % 2) * 0.12), 130 + random() * 40)) +
    at(w * 0.56, h * 0.6, 1.7, lotus) +
    lotusLeaf(w * 0.46, h * 0.93, 190) +
    lotusLeaf(w * 0.88, h * 0.97, 170),

  'city-bay': (w, h, random) =>
    sky(
      w,
      h,
      dusk,
      [w * 0.24, h * 0.5, 50],
      [
        [860, 140, 1.8],
        [420, 190, 1.3],
      ],
    ) +
    skyline(w, h * 0.68, 210, '#a4698f', random) +
    shape(
      `M${w * 0.56} ${h * 0.7}V190L${w * 0.565} 150L${w * 0.572} 60L${w * 0.579} 150L${w * 0.588} 190V${h * 0.7}Z`,
      ['#7a5a98', '#4a4480'],
    ) +
    shape(`M${w * 0.68} ${h * 0.7}V250Q${w * 0.705} 170 ${w * 0.73} 250V${h * 0.7}Z`, [
      '#8a6299',
      '#4a4480',
    ]) +
    skyline(w, h * 0.71, 200, ['#5d4a86', '#3d3a70'], random, '#ffe0a0') +
    water(w, h * 0.7, h, dusk, w * 0.24, random) +
    shape(
      `M0 ${h}V${h * 0.9}C${w * 0.3} ${h * 0.84} ${w * 0.5} ${h * 0.98} ${w} ${h * 0.9}V${h}Z`,
      '#2e2c58',
    ) +
    at(w * 0.82, h * 0.94, 1, tree(['#5a5390', '#33325f'], '#2a2850')) +
    at(w * 0.12, h * 0.95, 0.92, person({ top: '#ff9d86', legs: '#272650', hair: '#231f44' })) +
    at(w * 0.17, h * 0.95, 0.86, person({ top: '#7fd8c4', legs: '#272650', hair: '#231f44' })),

  'snow-village': (w, h, random) =>
    sky(w, h, { ...night, sky: ['#2a4a7c', '#6f93bd', '#cfe0ee'] }, [w * 0.78, h * 0.2, 46]) +
    mountain(w * 0.3, h * 0.6, 760, 320, ['#dbe8f3', '#a9c3dc']) +
    mountain(w * 0.75, h * 0.62, 820, 250, ['#cfdfed', '#9cb8d3']) +
    hills(w, h * 0.62, 20, h, ['#e9f2f9', '#cbdcec'], random) +
    [
      [120, 0.66, 0.8],
      [1090, 0.66, 0.9],
      [980, 0.65, 0.6],
    ]
      .map(([x, y, s]) => at(x!, h * y!, s!, pine('#e9f3f7', '#9dbccf')))
      .join('') +
    [
      [330, 0.73, 1],
      [620, 0.7, 0.8],
      [860, 0.76, 1.2],
    ]
      .map(([x, y, s]) =>
        at(x!, h * y!, s!, glow(-20, -50, 190, '#ffcf7a', 0.5) + house(['#b9785c', '#935a4e'], '#fdfeff')),
      )
      .join('') +
    hills(w, h * 0.82, 22, h, ['#ffffff', '#d6e4f1'], random) +
    [
      [70, 0.95, 1.5],
      [1150, 0.97, 1.7],
    ]
      .map(([x, y, s]) => at(x!, h * y!, s!, pine('#f5fafc', '#a8c4d6')))
      .join('') +
    at(
      w * 0.42,
      h * 0.92,
      1,
      disc(0, -40, 46, ['#ffffff', '#dbe8f3']) +
        disc(0, -108, 33, ['#ffffff', '#e3edf6']) +
        disc(-11, -114, 4, '#33445c') +
        disc(11, -114, 4, '#33445c') +
        shape('M0 -106L34 -100L0 -96Z', '#ff9a4d') +
        line('M-30 -84Q0 -70 30 -84M20 -78V-48', '#ff6f61', 13),
    ) +
    many(60, () => disc(random() * w, random() * h, 2 + random() * 5, '#ffffffcc')),

  // Both strings come before the kites, so their upper ends vanish beneath them: one ends at 0.66
  // 0.36 and its kite sits at 0.68 0.3. Whoever moves a kite must move its string too. The 26
  // flowers come last, in the bottom tenth, and may cover feet. Each takes four random numbers,
  // for x, y, radius and colour.
  kites: (w, h, random) =>
    sky(
      w,
      h,
      day,
      [w * 0.16, h * 0.12, 56],
      [
        [640, 170, 2],
        [240, 420, 1.5],
        [760, 560, 1.2],
      ],
    ) +
    line(`M${w * 0.33} ${h * 0.83}Q${w * 0.46} ${h * 0.6} ${w * 0.66} ${h * 0.36}`, '#fff', 3) +
    line(`M${w * 0.6} ${h * 0.86}Q${w * 0.4} ${h * 0.6} ${w * 0.3} ${h * 0.26}`, '#fff', 3, 0.7) +
    at(w * 0.68, h * 0.3, 1.5, kite(['#ff8f7c', '#f2685f'], '#ffd07a'), 24) +
    at(w * 0.28, h * 0.2, 1, kite(['#ffd36e', '#f5ac3d'], '#7fd8c4'), -18) +
    hills(w, h * 0.78, 36, h, ['#a6e0b8', '#6cc39a'], random) +
    hills(w, h * 0.87, 22, h, ['#6cc78e', '#38a37c'], random) +
    at(w * 0.32, h * 0.96, 1.3, person({ top: '#ffffff', legs: '#5c86c9' })) +
    at(w * 0.6, h * 0.965, 0.95, person({ top: '#ff9d86', legs: '#ffd07a', hair: '#4a342e' })) +
    many(26, () =>
      disc(random() * w, h * 0.9 + random() * h * 0.1, 4 + random() * 4, random() < 0.5 ? '#fff' : '#ffd36e'),
    ),

  // The stars reach down to 0.6, and the mountains and hills drawn after them hide the lowest. The
  // wide glow falls on the pines, which are already there, but stays behind the tent at the same w
  // * 0.46. The fire brings its own glow, so it needs none here.
  camping: (w, h, random) =>
    sky(w, h, night, [w * 0.84, h * 0.16, 40]) +
    stars(w, h * 0.6, random, 110) +
    mountain(w * 0.22, h * 0.7, 800, 330, ['#335f85', '#24486c']) +
    mountain(w * 0.7, h * 0.72, 900, 260, ['#2b5478', '#1d3f60']) +
    hills(w, h * 0.72, 20, h, ['#1f4a5c', '#153447'], random) +
    [
      [60, 0.8, 1.9],
      [190, 0.78, 1.4],
      [1130, 0.8, 1.8],
      [1010, 0.77, 1.2],
    ]
      .map(([x, y, s]) => at(x!, h * y!, s!, pine('#1d5a63', '#123d4b')))
      .join('') +
    glow(w * 0.46, h * 0.78, 420, '#ffb45c', 0.55) +
    at(w * 0.46, h * 0.87, 1.45, tent) +
    at(w * 0.78, h * 0.92, 1, fire) +
    at(w * 0.68, h * 0.95, 1, person({ top: '#7fd8c4', legs: '#26384f', hair: '#1b1a2c' })),

  // The thirteen roof lines fan out: their tops step by 0.036 and their feet by 0.049, so the
  // first leans from 0.31 to 0.24 and the last from 0.742 to 0.828, within the slopes of the roof.
  // The window bars use half the window's size, 0.055 across and 0.575 down. The ground starts at
  // 0.74, where wall and door end. The fruits have fixed places while the tree follows `w`: at a
  // width of 1200 it stands at 1032, amid fruits from 900 to 1130.
  courtyard: (w, h, random) =>
    sky(w, h, { ...dawn, sky: ['#bfe3ea', '#fdf0dc', '#ffe3c4'] }, [w * 0.14, h * 0.16, 46]) +
    hills(w, h * 0.42, 30, h, ['#b5d8c0', '#9ccbb2'], random) +
    box(w * 0.22, h * 0.42, w * 0.62, h * 0.32, ['#fff6e6', '#f0dcc0']) +
    shape(
      `M${w * 0.16} ${h * 0.44}C${w * 0.22} ${h * 0.42} ${w * 0.26} ${h * 0.32} ${w * 0.3} ${h * 0.28}H${w * 0.76}C${w * 0.8} ${h * 0.32} ${w * 0.84} ${h * 0.42} ${w * 0.9} ${h * 0.44}Z`,
      ['#7d8b9c', '#56657a'],
    ) +
    many(13, (i) =>
      line(`M${w * (0.31 + i * 0.036)} ${h * 0.29}L${w * (0.24 + i * 0.049)} ${h * 0.43}`, '#46556a', 4, 0.5),
    ) +
    box(w * 0.46, h * 0.52, w * 0.14, h * 0.22, ['#b5654c', '#8f4a40'], 6) +
    line(`M${w * 0.53} ${h * 0.52}V${h * 0.74}`, '#6d3733', 5) +
    [0.29, 0.67]
      .map(
        (x) =>
          box(w * x, h * 0.52, w * 0.11, h * 0.11, ['#ffe3a6', '#f5bf78'], 6) +
          line(
            `M${w * (x + 0.055)} ${h * 0.52}V${h * 0.63}M${w * x} ${h * 0.575}H${w * (x + 0.11)}`,
            '#a0604a',
            6,
          ),
      )
      .join('') +
    box(0, h * 0.74, w, h * 0.26, ['#e9d3b2', '#cdae88']) +
    at(w * 0.86, h * 0.84, 2.6, tree(['#8fc98c', '#4a9a6e'])) +
    [
      [930, 420],
      [1010, 360],
      [1090, 440],
      [980, 500],
      [1130, 520],
      [1050, 470],
      [900, 480],
    ]
      .map(([x, y]) => disc(x!, y!, 17, ['#ffb463', '#f2793f']))
      .join('') +
    at(
      w * 0.2,
      h * 0.92,
      1.2,
      oval(0, 2, 90, 9, '#b9966f') +
        line('M-44 0L-36 -54H36L44 0M-36 -54L-46 -128H46L36 -54', '#b07a4c', 12) +
        shape('M-40 -62H40V-48H-40Z', '#d9a66c'),
    ) +
    at(
      w * 0.37,
      h * 0.92,
      1.2,
      oval(0, 2, 70, 8, '#b9966f') +
        line('M-30 0V-46M30 0V-46', '#9a6a44', 11) +
        box(-58, -58, 116, 14, '#c98f5c', 6) +
        shape('M-18 -58C-22 -88 22 -88 18 -58Z', '#e9f5f0') +
        disc(34, -68, 10, '#fff'),
    ) +
    at(
      w * 0.62,
      h * 0.95,
      1,
      shape('M-60 0C-70 -34 -30 -50 -8 -40C10 -66 44 -60 46 -36C62 -30 54 0 40 0Z', ['#ffc98f', '#e8965c']) +
        shape('M20 -54L24 -78L38 -60Z', '#e8965c') +
        disc(32, -42, 3.5, '#4a342e') +
        line('M-58 -8C-90 -20 -84 -50 -70 -54', '#e8965c', 12),
    ),

  // The beam is a bare path for the sake of its opacity and precedes the tower, so its point at
  // 0.68 0.25 disappears behind the lamp room. The red bands follow the widening of the tower:
  // each side moves out by 0.06 of the width per unit of height. For y 0.64 the left edge is 0.641
  // - 0.28 * 0.06 = 0.6242, beside a wall at about 0.625. If the tower's corners change, these
  // numbers must follow.
  lighthouse: (w, h, random) =>
    sky(
      w,
      h,
      dusk,
      [w * 0.24, h * 0.5, 56],
      [
        [700, 190, 1.7],
        [210, 260, 1.3],
      ],
    ) +
    water(w, h * 0.58, h, dusk, w * 0.24, random) +
    shape(
      `M${w * 0.3} ${h}C${w * 0.36} ${h * 0.84} ${w * 0.5} ${h * 0.74} ${w * 0.64} ${h * 0.72}C${w * 0.8} ${h * 0.69} ${w * 0.92} ${h * 0.72} ${w} ${h * 0.7}V${h}Z`,
      ['#7a5a8e', '#3a3566'],
    ) +
    `<path d="M${w * 0.68} ${h * 0.25}L0 ${h * 0.12}V${h * 0.36}Z" fill="#fff1c6" fill-opacity=".28"/>` +
    shape(
      `M${w * 0.62} ${h * 0.73}L${w * 0.645} ${h * 0.29}H${w * 0.735}L${w * 0.76} ${h * 0.73}Z`,
      ['#fff4ea', '#efc9c0'],
      aslant,
    ) +
    [0.36, 0.5, 0.64]
      .map((y) =>
        shape(
          `M${w * (0.641 - (y - 0.36) * 0.06)} ${h * y}H${w * (0.739 + (y - 0.36) * 0.06)}L${w * (0.743 + (y - 0.36) * 0.06)} ${h * (y + 0.07)}H${w * (0.637 - (y - 0.36) * 0.06)}Z`,
          '#f2685f',
        ),
      )
      .join('') +
    box(w * 0.632, h * 0.275, w * 0.116, 18, '#3a3566', 8) +
    box(w * 0.652, h * 0.22, w * 0.076, h * 0.056, '#fff1b0', 6) +
    glow(w * 0.69, h * 0.248, 150, '#fff1b0', 0.9) +
    shape(`M${w * 0.64} ${h * 0.222}L${w * 0.69} ${h * 0.18}L${w * 0.74} ${h * 0.222}Z`, '#d9504f') +
    at(w * 0.9, h * 0.78, 0.8, house(['#ffd9c0', '#e0a595'], '#4a4380')),

  // The bursts are finished before the skyline and the water, which therefore cover whatever hangs
  // too low. They use no chance, so a change to them leaves the windows and waves as they were.
  // The water gets a warm `sun` although none is drawn, and the people shrink from 0.9 to 0.78.
  fireworks: (w, h, random) =>
    sky(w, h, { ...night, sky: ['#0c1538', '#232a68', '#5a4a8c'] }, [0, 0, 0]) +
    stars(w, h * 0.5, random, 50) +
    [
      [330, 190, 160, '#ffd36e'],
      [700, 150, 130, '#ff8fa0'],
      [960, 240, 150, '#7fe3d2'],
      [560, 300, 90, '#a7b8ff'],
    ]
      .map(([x, y, r, colour]) => {
        // Each row mixes numbers with a colour, so its values are typed as either. The casts only
        // tell the compiler which one it is and convert nothing.
        const size = r as number
        // 18 rays of 20 degrees close the circle, and an even count keeps long and short ones
        // alternating where it closes. For size 160 a ray runs from 48 to 112 or 144, with its dot
        // further out at about 138 or 170. Changing the count means changing the turn as well.
        const rays = many(18, (i) =>
          at(
            0,
            0,
            1,
            line(`M0 ${-size * 0.3}V${-size * (0.7 + (i % 2) * 0.2)}`, colour as string, 6) +
              disc(0, -size * (0.86 + (i % 2) * 0.2), 6, '#fff'),
            i * 20,
          ),
        )
        // The burst is built round 0 0 and moved as a whole. The glow reaches 1.5 times the size,
        // 240 for the first one, so it extends past the outermost dots.
        return at(x as number, y as number, 1, glow(0, 0, size * 1.5, colour as string, 0.5) + rays)
      })
      .join('') +
    skyline(w, h * 0.78, 190, ['#2b2f66', '#1c2250'], random, '#ffd98a') +
    water(w, h * 0.78, h, { ...night, sun: '#ffc9a0' }, w * 0.5, random) +
    [0.36, 0.43, 0.5]
      .map((x, i) =>
        at(
          w * x,
          h * 0.99,
          0.9 - i * 0.06,
          person({ top: ['#ff8a6b', '#ffd07a', '#7fd8c4'][i]!, legs: '#191c40', hair: '#15142c' }),
        ),
      )
      .join(''),

  'river-raft': (w, h, random) =>
    sky(w, h, dawn, [w * 0.52, h * 0.34, 44]) +
    [
      [90, 330, 300, '#b9d8d4'],
      [330, 260, 250, '#a9cfcb'],
      [820, 300, 330, '#b3d5d0'],
      [1080, 240, 360, '#9cc8c2'],
    ]
      .map(([x, width, height, colour]) =>
        shape(
          `M${(x as number) - (width as number) / 2} ${h * 0.64}C${(x as number) - (width as number) * 0.4} ${h * 0.64 - (height as number) * 1.25} ${(x as number) + (width as number) * 0.3} ${h * 0.64 - (height as number) * 1.25} ${(x as number) + (width as number) / 2} ${h * 0.64}Z`,
          [colour as string, '#e6efe4'],
        ),
      )
      .join('') +
    [
      [210, 200, 190],
      [980, 240, 230],
      [1180, 260, 170],
    ]
      .map(([x, width, height]) =>
        shape(
          `M${x! - width! / 2} ${h * 0.66}C${x! - width! * 0.42} ${h * 0.66 - height! * 1.3} ${x! + width! * 0.34} ${h * 0.66 - height! * 1.2} ${x! + width! / 2} ${h * 0.66}Z`,
          ['#6fae9f', '#a9cfc0'],
        ),
      )
      .join('') +
    water(w, h * 0.64, h, dawn, w * 0.52, random) +
    at(
      w * 0.44,
      h * 0.85,
      1.05,
      oval(0, 14, 170, 9, '#3f7f85') +
        box(-160, -6, 320, 15, ['#d9b380', '#a97c50'], 7) +
        at(
          40,
          -6,
          0.95,
          person({ top: '#5c86a6', legs: '#3a4a5c' }) + shape('M-40 -128Q0 -172 40 -128Z', '#e8c78c'),
        ) +
        line('M74 -150L112 60', '#8a6a4a', 6) +
        shape('M-110 -6C-112 -44 -66 -44 -66 -6Z', '#c98f5c'),
    ) +
    at(40, h + 10, 1, reeds('#4d9a83', random)) +
    at(1060, h + 10, 1, reeds('#4d9a83', random)),

  // The flower and the plant are built once per picture and the same strings repeated 43 times, so
  // plants differ only in place and size.
  sunflowers: (w, h, random) => {
    // The twelve petals lie between 18 and 82 from the middle, and the brown disc of 34 covers
    // their inner ends. The smaller disc sits 8 up and left, as if lit from there.
    const flower =
      many(12, (i) => at(0, 0, 1, oval(0, -50, 15, 32, ['#ffd95c', '#ffb02e']), i * 30)) +
      disc(0, 0, 34, ['#8a5a36', '#5c3a2a']) +
      disc(-8, -8, 17, '#a06c42')
    // The origin is the middle of the blossom, not the foot: `at` sets the height of the head and
    // the stem hangs 320 below it. The flower is joined last to cover the top of the stem.
    const plant =
      line('M0 20Q12 110 0 320', '#4a9a5c', 13) +
      shape('M4 130C50 90 90 110 96 130C70 160 30 160 4 130Z', '#5cb06c') +
      shape('M2 180C-44 140 -84 160 -90 180C-64 210 -24 210 2 180Z', '#4a9a5c') +
      flower
    // The rows run from far to near, at sizes 0.34, 0.72 and 1.35, and each covers the stems of
    // the one behind. In the far row the remainder by `w` brings a plant that would pass the right
    // edge back to the left. The front row uses no chance; its heights alternate between 0.76 and
    // 0.82.
    return (
      sky(
        w,
        h,
        day,
        [w * 0.16, h * 0.16, 56],
        [
          [760, 170, 2.2],
          [1050, 270, 1.3],
        ],
      ) +
      hills(w, h * 0.5, 26, h, ['#9cd8a4', '#7cc48c'], random) +
      many(26, (i) => at((i * 47 + random() * 20) % w, h * 0.56 + (i % 3) * 16, 0.34, plant)) +
      many(11, (i) => at(50 + i * 112, h * 0.68 + random() * 24, 0.72, plant)) +
      many(6, (i) => at(100 + i * 214, h * (0.76 + (i % 2) * 0.06), 1.35, plant))
    )
  },

  'ferris-wheel': (w, h, random) =>
    sky(
      w,
      h,
      dusk,
      [w * 0.2, h * 0.62, 50],
      [
        [170, 240, 1.5],
        [780, 340, 1.2],
      ],
    ) +
    skyline(w, h * 0.82, 200, '#9a6590', random) +
    line(
      `M${w * 0.54} ${h * 0.42}L${w * 0.36} ${h * 0.88}M${w * 0.54} ${h * 0.42}L${w * 0.72} ${h * 0.88}`,
      '#4a4480',
      20,
    ) +
    at(
      w * 0.54,
      h * 0.42,
      1,
      [300, 270].map((r) => `<circle r="${r}" fill="none" stroke="#fff1e0" stroke-width="9"/>`).join('') +
        many(12, (i) => at(0, 0, 1, line('M0 0V-285', '#fff1e0', 5, 0.8), i * 30)) +
        disc(0, 0, 30, '#ffd36e'),
    ) +
    many(12, (i) => {
      // Steps of 30 degrees in radians, matching the twelve spokes. With sine for x and minus
      // cosine for y, 0 is the top and the count goes clockwise.
      const turn = (i * Math.PI) / 6
      // The place on the rim is worked out instead of turning the cabin with `at` as the spokes
      // are, so the cabins hang upright all round. The 300 must equal the outer circle. The cabin
      // starts at 16 and its hanger ends at 20, so they overlap, and twelve cabins in three
      // colours repeat without a break.
      return at(
        w * 0.54 + Math.sin(turn) * 300,
        h * 0.42 - Math.cos(turn) * 300,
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
    hills(w, h * 0.88, 14, h, ['#4d4580', '#2c2a56'], random) +
    [0.16, 0.3, 0.86].map((x) => at(w * x, h * 0.91, 0.9, tree(['#5a5390', '#37356a'], '#262450'))).join('') +
    at(w * 0.46, h * 0.97, 0.9, person({ top: '#ffd07a', legs: '#23224a' })) +
    at(w * 0.55, h * 0.97, 0.66, person({ top: '#ff9d86', legs: '#23224a' })),

  'new-year': (w, h, random) =>
    box(0, 0, w, h, ['#a9303a', '#d9504a', '#f5906a']) +
    glow(w * 0.5, h * 0.5, 620, '#ffc98a', 0.6) +
    many(70, () => disc(random() * w, random() * h, 2 + random() * 6, '#ffffffbb')) +
    shape(
      `M-40 150C${w * 0.25} 60 ${w * 0.3} 40 ${w * 0.5} 40S${w * 0.8} 60 ${w + 40} 150V0H-40Z`,
      '#6d2433',
    ) +
    shape(
      `M-40 120C${w * 0.25} 34 ${w * 0.3} 14 ${w * 0.5} 14S${w * 0.8} 34 ${w + 40} 120V-10H-40Z`,
      '#fffaf5',
    ) +
    [
      [150, 130, 1.7],
      [450, 60, 2.3],
      [760, 130, 1.7],
    ]
      .map(([x, y, s]) => at(x!, y!, s!, glow(0, 56, 120, '#ffd98a', 0.8) + lantern(['#ff8a5c', '#d92f38'])))
      .join('') +
    at(0, h, 1, shape(`M0 0V-250C200 -330 300 -180 460 -230S760 -330 ${w} -240V0Z`, ['#fffdfb', '#f5d9d0'])) +
    [
      [250, '#ffd07a', 1.7],
      [480, '#7fd8c4', 1.15],
      [680, '#ffffff', 1.6],
    ]
      .map(([x, top, s]) =>
        at(
          x as number,
          h - 60,
          s as number,
          person({ top: top as string, legs: '#7a2f40' }) + line('M-22 -100Q0 -88 22 -100', '#d92f38', 13),
        ),
      )
      .join(''),

  // The bands are whole circles whose lower part the hills cover afterwards. Their radii fall by
  // 21 from 470 to 365 while the stroke is 22, so neighbours overlap by 1 and no sky shows between
  // them. Tree and house come before the last hill, which may hide their surroundings but not the
  // flowers sown on top of it. The colour of a flower is the whole part of random() * 3, so 0, 1
  // or 2.
  rainbow: (w, h, random) =>
    sky(
      w,
      h,
      { ...day, sky: ['#8ccbe3', '#cdebf2', '#fdf8e8'] },
      [w * 0.1, h * 0.16, 44],
      [
        [950, 150, 1.9],
        [260, 240, 1.6],
      ],
    ) +
    ['#ff9d8f', '#ffc98a', '#ffe99a', '#a9e8b8', '#9ccff5', '#c3b8f5']
      .map(
        (colour, i) =>
          `<circle cx="${w * 0.56}" cy="${h * 0.98}" r="${470 - i * 21}" fill="none" stroke="${colour}" stroke-width="22" stroke-opacity=".7"/>`,
      )
      .join('') +
    hills(w, h * 0.66, 28, h, ['#b0e2b4', '#86cf9c'], random) +
    hills(w, h * 0.78, 24, h, ['#86d09a', '#4fb286'], random) +
    at(w * 0.2, h * 0.8, 1.2, tree(['#7fcf9a', '#38977a'])) +
    at(w * 0.74, h * 0.78, 0.8, house(['#fff6e6', '#f3dcc0'], '#ff8a6b')) +
    hills(w, h * 0.92, 14, h, ['#5cbd8c', '#2f9a78'], random) +
    many(30, () =>
      disc(
        random() * w,
        h * 0.92 + random() * h * 0.08,
        5 + random() * 5,
        ['#fff', '#ffd36e', '#ff9db0'][Math.floor(random() * 3)]!,
      ),
    ),

  'ginkgo-road': (w, h, random) =>
    sky(w, h, { ...dawn, sky: ['#bfe3ee', '#fff4d9', '#ffe5ae'] }, [w * 0.5, h * 0.34, 44]) +
    hills(w, h * 0.54, 16, h, ['#f5d58a', '#eabb5f'], random) +
    shape(`M${w * 0.47} ${h * 0.54}H${w * 0.53}L${w * 0.84} ${h}H${w * 0.16}Z`, ['#f6e6cc', '#d9bd9c']) +
    [
      [0.38, 0.6, 0.9],
      [0.62, 0.6, 0.9],
      [0.26, 0.7, 1.6],
      [0.74, 0.7, 1.6],
      [0.06, 0.9, 3],
      [0.94, 0.9, 3],
    ]
      .map(([x, y, s]) => at(w * x!, h * y!, s!, tree(['#ffe07a', '#f2a93c'], '#80604c')))
      .join('') +
    many(70, () =>
      at(
        random() * w,
        h * 0.62 + random() * h * 0.38,
        0.5 + random() * 0.6,
        shape(
          'M0 0C-16 -6 -20 -20 -12 -26C-4 -24 4 -24 12 -26C20 -20 16 -6 0 0Z',
          random() < 0.5 ? '#ffd04d' : '#f2a93c',
        ),
        random() * 360,
      ),
    ) +
    at(w * 0.46, h * 0.88, 1.05, person({ top: '#e8795c', legs: '#5c5470' })) +
    at(w * 0.56, h * 0.88, 0.98, person({ top: '#5fa8a0', legs: '#4a5070', hair: '#6b4a3e' })) +
    line(`M${w * 0.49} ${h * 0.828}Q${w * 0.51} ${h * 0.836} ${w * 0.53} ${h * 0.828}`, '#f3c3a4', 9),

  'cherry-blossom': (w, h, random) =>
    sky(w, h, { ...day, sky: ['#a9dcee', '#e3f3f3', '#fff1f0'] }, [w * 0.18, h * 0.12, 46]) +
    mountain(w * 0.7, h * 0.68, 900, 330, ['#c9d9e9', '#a9c0d8'], '#ffffff') +
    water(w, h * 0.68, h, { ...day, water: ['#d9eff0', '#9fd4da', '#6fb6c4'] }, w * 0.4, random) +
    line(
      `M${w * 1.05} ${h * 0.36}C${w * 0.8} ${h * 0.3} ${w * 0.6} ${h * 0.2} ${w * 0.3} ${h * 0.22}M${w * 0.82} ${h * 0.31}C${w * 0.7} ${h * 0.4} ${w * 0.56} ${h * 0.42} ${w * 0.46} ${h * 0.42}M${w * 0.66} ${h * 0.235}C${w * 0.6} ${h * 0.14} ${w * 0.5} ${h * 0.1} ${w * 0.42} ${h * 0.08}`,
      '#7a5550',
      16,
    ) +
    many(58, (i) => {
      // Start x, start y, and how far to go in each direction, as fractions of the picture. The
      // three rows follow the branches drawn above, so a branch that moves needs its row changed.
      // Blossoms take the rows by turns: 20, 19 and 19.
      const road = [
        [0.3, 0.22, 0.7, 0.1],
        [0.46, 0.42, 0.38, -0.1],
        [0.42, 0.08, 0.26, 0.16],
      ][i % 3]!
      // One number serves both x and y. With two, the blossoms would spread over a rectangle
      // instead of following the branch.
      const along = random()
      // Halfway along the first branch is w * 0.65 and h * 0.27, then up to 45 to either side in
      // plain units.
      const [x, y] = [
        w * (road[0]! + road[2]! * along) + (random() - 0.5) * 90,
        h * (road[1]! + road[3]! * along) + (random() - 0.5) * 90,
      ]
      // Five petals 72 degrees apart look the same after each 72, so a turn below that covers
      // every position. Each petal draws its own colour, and a blossom uses ten random numbers in
      // all, counting those for its place.
      return at(
        x,
        y,
        0.7 + random() * 0.7,
        many(5, (k) => at(0, 0, 1, oval(0, -15, 11, 15, random() < 0.5 ? '#ffd3de' : '#ffb9cb'), k * 72)) +
          disc(0, 0, 6, '#f2879f'),
        random() * 72,
      )
    }) +
    many(26, () => oval(random() * w, random() * h, 8, 5, '#ffc3d1')) +
    at(w * 0.3, h * 0.9, 1, boat('#ffffff', '#a0604a')),

  // The nine steps are painted from the top down, and as each is filled to the bottom of the
  // picture, it covers the lower part of those before it. Houses and farmer must therefore follow
  // the loop.
  terraces: (w, h, random) =>
    sky(w, h, dawn, [w * 0.68, h * 0.2, 46], [[280, 130, 1.6]]) +
    hills(w, h * 0.34, 40, h, ['#a9cfc0', '#c9e0cc'], random) +
    many(9, (i) => {
      // Runs from 0.42 to 0.948 of the height: at 900 the first edge is at 378 and each next one
      // 59.4 lower.
      const y = h * (0.42 + i * 0.066)
      // Changes sign from step to step, -26 for the first, so that neighbouring edges do not run
      // parallel.
      const bend = (i % 2 ? 1 : -1) * 26
      // Gives an open path from left to right, which the caller closes along the bottom. It starts
      // and ends 10 outside the picture to keep its ends out of sight. `dy` shifts the whole edge
      // without changing its form.
      const edge = (dy: number) =>
        `M-10 ${y + dy}C${w * 0.25} ${y - 44 + dy + bend} ${w * 0.45} ${y + 46 + dy} ${w * 0.66} ${y + dy - bend}S${w * 0.9} ${y - 20 + dy} ${w + 10} ${y + dy + 10}`
      // The same edge is filled twice, the second time 10 lower, which leaves a green strip of 10
      // as the bank. Steps 0, 3 and 6 get the green field, since i % 3 is 0 there; the others get
      // the pale one that looks like water.
      return (
        shape(`${edge(0)}V${h}H-10Z`, ['#4fa07c', '#3f8c70']) +
        shape(`${edge(10)}V${h}H-10Z`, i % 3 ? ['#ffe3c4', '#a9d8cf'] : ['#a9dca0', '#7cc48c'])
      )
    }) +
    at(w * 0.22, h * 0.56, 0.62, house(['#e8c9a0', '#c99f74'], '#7a6a5c')) +
    at(w * 0.28, h * 0.57, 0.5, house(['#e8c9a0', '#c99f74'], '#7a6a5c')) +
    at(
      w * 0.76,
      h * 0.84,
      0.9,
      person({ top: '#5c86a6', legs: '#44506a' }) + shape('M-40 -128Q0 -172 40 -128Z', '#e8c78c'),
    ),

  // The light and the dark dune share the ridge from 0.46 0.66 to the right edge: the second path
  // runs the same curve backwards. Both must be changed together or a gap opens. The three figures
  // rise by 0.016 from one to the next, to 0.633, because the slope climbs to the right beneath
  // them. They are drawn in one colour, so legs, body and neck merge into a silhouette.
  dunes: (w, h, random) =>
    sky(w, h, { ...dusk, sky: ['#2f3a78', '#8c5f98', '#f09a84', '#ffd9a8'] }, [w * 0.72, h * 0.44, 54]) +
    stars(w, h * 0.3, random, 50) +
    hills(w, h * 0.58, 30, h, ['#f5b98c', '#e39c7a'], random) +
    shape(
      `M0 ${h * 0.74}C${w * 0.2} ${h * 0.62} ${w * 0.34} ${h * 0.6} ${w * 0.46} ${h * 0.66}C${w * 0.64} ${h * 0.74} ${w * 0.8} ${h * 0.66} ${w} ${h * 0.6}V${h}H0Z`,
      ['#f2a67c', '#c9706c'],
    ) +
    shape(
      `M${w * 0.46} ${h * 0.66}C${w * 0.42} ${h * 0.8} ${w * 0.6} ${h * 0.86} ${w * 0.5} ${h}H${w}V${h * 0.6}C${w * 0.8} ${h * 0.66} ${w * 0.64} ${h * 0.74} ${w * 0.46} ${h * 0.66}Z`,
      ['#c9706c', '#8a4f70'],
    ) +
    [0.2, 0.27, 0.34]
      .map((x, i) =>
        at(
          w * x,
          h * (0.665 - i * 0.016),
          0.62,
          line('M-34 0V-44M-20 0V-44M24 0V-44M38 0V-44', '#5a3658', 9) +
            shape(
              'M-50 -40C-50 -66 -36 -70 -30 -90C-20 -104 -8 -92 -4 -74C0 -74 4 -74 8 -76C12 -104 28 -104 34 -80C46 -72 50 -60 48 -40Z',
              '#5a3658',
            ) +
            line('M48 -56C70 -56 66 -92 78 -100L94 -98', '#5a3658', 13),
        ),
      )
      .join(''),

  // Sky and water take their colours from here, but the sun and its place in the water share w *
  // 0.22. The pillars end at -16, 2 inside the platform that starts at -18, and the roof covers
  // their tops. The 44 leaves go by turns to three columns near the hanging strands, up to 13 to
  // either side and tilted by up to 30 degrees, so moving a strand means changing its fraction in
  // that list too.
  pavilion: (w, h, random) =>
    sky(w, h, { ...rain, sky: ['#a9d3d6', '#dfeee6', '#fdf3e0'] }, [w * 0.22, h * 0.22, 44]) +
    hills(w, h * 0.46, 40, h, ['#b0d3c8', '#cfe5d8'], random) +
    hills(w, h * 0.54, 26, h, ['#8fc0b2', '#b5d8c8'], random) +
    water(w, h * 0.58, h, { ...dawn, water: ['#d6ebe2', '#8fcac4', '#55a5a6'] }, w * 0.22, random) +
    at(
      w * 0.64,
      h * 0.68,
      1.5,
      oval(0, 12, 190, 20, '#6fa89c') +
        box(-150, -18, 300, 26, ['#e6ddca', '#b9ab98'], 8) +
        [-104, -40, 40, 104].map((x) => box(x - 8, -150, 16, 134, ['#d9584c', '#a83c40'], 3)).join('') +
        shape(
          'M-176 -138C-130 -152 -100 -180 -70 -214H70C100 -180 130 -152 176 -138C120 -146 -120 -146 -176 -138Z',
          ['#5f7d8c', '#3d5a6c'],
        ) +
        shape('M-106 -214C-70 -224 -36 -250 0 -292C36 -250 70 -224 106 -214C60 -220 -60 -220 -106 -214Z', [
          '#6f8d9c',
          '#46647a',
        ]) +
        disc(0, -296, 11, '#f3b34c') +
        [-140, 140].map((x) => at(x, -142, 0.4, lantern())).join(''),
    ) +
    line(
      `M${w * 0.12} 0C${w * 0.16} ${h * 0.1} ${w * 0.1} ${h * 0.3} ${w * 0.14} ${h * 0.44}M${w * 0.06} 0C${w * 0.1} ${h * 0.16} ${w * 0.04} ${h * 0.3} ${w * 0.06} ${h * 0.5}M${w * 0.2} 0C${w * 0.22} ${h * 0.12} ${w * 0.18} ${h * 0.2} ${w * 0.2} ${h * 0.32}`,
      '#5cab7c',
      9,
    ) +
    many(44, (i) =>
      at(
        w * [0.13, 0.07, 0.2][i % 3]! + (random() - 0.5) * 26,
        random() * h * 0.44,
        1,
        oval(0, 0, 6, 20, i % 2 ? '#7cc98f' : '#4f9f78'),
        (random() - 0.5) * 60,
      ),
    ) +
    lotusLeaf(w * 0.2, h * 0.88, 110) +
    lotusLeaf(w * 0.34, h * 0.95, 90) +
    at(w * 0.26, h * 0.84, 0.6, lotus),

  'harbour-ferry': (w, h, random) =>
    sky(
      w,
      h,
      day,
      [w * 0.14, h * 0.2, 50],
      [
        [520, 120, 1.8],
        [1010, 190, 1.4],
      ],
    ) +
    hills(w, h * 0.5, 40, h, ['#a3d8c4', '#7fc4b0'], random) +
    skyline(w, h * 0.6, 170, ['#f3f8f6', '#cfe3e3'], random) +
    water(w, h * 0.6, h, day, w * 0.2, random) +
    at(
      w * 0.54,
      h * 0.8,
      1.4,
      oval(0, 30, 210, 12, '#2b8ca3') +
        shape('M-190 -30H200L170 30H-160Z', ['#1fb99a', '#0f8f7c']) +
        box(-150, -76, 290, 48, '#ffffff', 10) +
        box(-110, -116, 200, 42, ['#ffffff', '#e6eff0'], 10) +
        many(7, (i) => box(-134 + i * 38, -64, 24, 20, '#7fc9dc', 6)) +
        many(5, (i) => box(-96 + i * 36, -104, 22, 17, '#7fc9dc', 6)) +
        box(40, -160, 34, 46, ['#ff8f7c', '#e8625f'], 5),
    ) +
    [
      [220, 200],
      [290, 160],
      [800, 240],
    ]
      .map(([x, y]) =>
        line(
          `M${x! - 30} ${y! - 8}Q${x! - 14} ${y! - 22} ${x} ${y}Q${x! + 14} ${y! - 22} ${x! + 30} ${y! - 8}`,
          '#fff',
          7,
        ),
      )
      .join(''),

  'basketball-court': (w, h, random) =>
    sky(w, h, dusk, [w * 0.78, h * 0.46, 50], [[250, 170, 1.7]]) +
    skyline(w, h * 0.66, 230, '#8f6093', random, '#ffe0a0') +
    box(0, h * 0.66, w, h * 0.34, ['#d98a6c', '#a85c5c']) +
    line(
      `M0 ${h * 0.76}H${w}M${w * 0.2} ${h}C${w * 0.24} ${h * 0.8} ${w * 0.5} ${h * 0.8} ${w * 0.54} ${h}`,
      '#fff1e0',
      9,
      0.85,
    ) +
    box(w * 0.26, h * 0.3, 17, h * 0.48, '#453f72', 6) +
    box(w * 0.2, h * 0.12, 210, 150, '#fff6ec', 12) +
    `<rect x="${w * 0.2 + 66}" y="${h * 0.12 + 58}" width="78" height="60" fill="none" stroke="#f2685f" stroke-width="9"/>` +
    line(`M${w * 0.2 + 60} ${h * 0.12 + 136}H${w * 0.2 + 152}`, '#f2685f', 12) +
    line(
      `M${w * 0.2 + 66} ${h * 0.12 + 140}L${w * 0.2 + 86} ${h * 0.12 + 206}L${w * 0.2 + 106} ${h * 0.12 + 140}L${w * 0.2 + 126} ${h * 0.12 + 206}L${w * 0.2 + 146} ${h * 0.12 + 140}`,
      '#fff',
      5,
      0.9,
    ) +
    at(
      w * 0.5,
      h * 0.24,
      1,
      disc(0, 0, 42, ['#ffae5c', '#e8743c']) +
        line('M-42 0H42M0 -42V42M-29 -30Q-6 0 -29 30M29 -30Q6 0 29 30', '#8a4638', 4),
    ) +
    at(w * 0.62, h * 0.92, 1.7, person({ top: '#1fc0a0', legs: '#ffffff' })) +
    at(w * 0.82, h * 0.9, 1.5, person({ top: '#ffd07a', legs: '#453f72' })),

  'beach-day': (w, h, random) =>
    box(0, 0, w, h, ['#3fb9c9', '#7fd8d4']) +
    many(18, () => oval(random() * w, random() * h * 0.4, 60 + random() * 60, 4, '#ffffff55')) +
    shape(
      `M0 ${h * 0.5}C${w * 0.2} ${h * 0.4} ${w * 0.34} ${h * 0.58} ${w * 0.56} ${h * 0.48}S${w * 0.86} ${h * 0.4} ${w} ${h * 0.46}V${h}H0Z`,
      '#c9f2ea',
    ) +
    shape(
      `M0 ${h * 0.54}C${w * 0.2} ${h * 0.44} ${w * 0.34} ${h * 0.62} ${w * 0.56} ${h * 0.52}S${w * 0.86} ${h * 0.44} ${w} ${h * 0.5}V${h}H0Z`,
      ['#ffeccb', '#fadcae'],
    ) +
    at(
      w * 0.3,
      h * 0.78,
      1,
      faint(0.16, disc(22, 26, 150, '#8a5a36')) +
        many(8, (i) =>
          at(0, 0, 1, shape('M0 0L-58 -140Q0 -168 58 -140Z', i % 2 ? '#fffaf0' : '#ff8f7c'), i * 45),
        ) +
        disc(0, 0, 12, '#ffd36e'),
    ) +
    at(
      w * 0.6,
      h * 0.78,
      1,
      box(-64, -110, 128, 230, ['#7fe0cc', '#2fb79c'], 12) +
        [-70, -30, 10, 50].map((y) => box(-64, y, 128, 15, '#fff')).join('') +
        disc(0, -76, 24, '#ffd9bf'),
      16,
    ) +
    at(
      w * 0.84,
      h * 0.72,
      1,
      disc(0, 0, 46, '#fff') +
        many(3, (i) =>
          at(
            0,
            0,
            1,
            shape('M0 0L-24 -39A46 46 0 0 1 24 -39Z', ['#ff8f7c', '#ffd36e', '#5cb8ff'][i]!),
            i * 120,
          ),
        ),
    ) +
    at(
      w * 0.88,
      h * 0.9,
      1,
      many(5, (i) => at(0, 0, 1, oval(0, -22, 12, 24, '#ff9d6b'), i * 72)),
    ),

  'dog-meadow': (w, h, random) =>
    sky(
      w,
      h,
      day,
      [w * 0.84, h * 0.16, 48],
      [
        [240, 170, 2],
        [690, 240, 1.3],
      ],
    ) +
    hills(w, h * 0.56, 30, h, ['#b3e3b4', '#8fd3a0'], random) +
    at(w * 0.14, h * 0.64, 1.5, tree(['#86d09a', '#3f9f7c'])) +
    hills(w, h * 0.72, 16, h, ['#8ad49a', '#4fb286'], random) +
    at(
      w * 0.56,
      h * 0.9,
      2.1,
      oval(0, 4, 90, 9, '#3d9a74') +
        line('M62 -56C92 -62 98 -92 84 -104', '#e0a566', 17) +
        shape('M-46 0C-56 -60 -30 -92 10 -92C56 -92 76 -50 70 0Z', ['#f5c78c', '#dd9f5f']) +
        box(-42, -34, 20, 36, '#f5c78c', 9) +
        box(-8, -34, 20, 36, '#fff1dc', 9) +
        disc(-34, -112, 40, ['#fad7a4', '#eab474']) +
        shape(
          'M-66 -138C-90 -136 -88 -92 -72 -88C-62 -100 -60 -124 -66 -138ZM-2 -138C22 -136 20 -92 4 -88C-6 -100 -8 -124 -2 -138Z',
          '#b9794a',
        ) +
        oval(-38, -98, 19, 15, '#fff6e6') +
        oval(-39, -104, 7, 5, '#4a342e') +
        disc(-52, -118, 4.5, '#4a342e') +
        disc(-20, -118, 4.5, '#4a342e') +
        shape('M-44 -92Q-38 -70 -32 -92Z', '#ff8f86') +
        line('M-58 -76Q-30 -62 0 -80', '#f2685f', 10),
    ) +
    many(34, () =>
      at(
        random() * w,
        h * 0.8 + random() * h * 0.2,
        0.7,
        disc(0, -10, 8, '#fff') + disc(0, -10, 4, '#ffd36e'),
      ),
    ),

  // The fish, leaves and ripples have fixed places; only the background and the loose petals
  // follow `w` and `h`.
  goldfish: (w, h, random) => {
    // The fish looks to the left, with its eye at -52 and its tail out to 134. This matters for
    // the turn: 24 points it left and up, 110 nearly straight up, 200 to the right and slightly
    // down. The tail starts at 44 and is drawn first, so the body, which ends at 62, covers its
    // root. Tail and fins use only the first colour, and the tail fades into a translucent white.
    const fish = (colours: string[]) =>
      shape(
        'M44 0C90 -60 128 -50 134 -34C116 -16 116 16 134 34C128 50 90 60 44 0Z',
        [colours[0]!, '#ffffff66'],
        aslant,
      ) +
      shape('M-80 0C-60 -46 20 -50 62 0C20 50 -60 46 -80 0Z', colours, aslant) +
      shape('M-14 -32C0 -62 30 -58 34 -40L20 -24Z', colours[0]!) +
      shape('M-10 30C0 56 26 54 28 40L14 24Z', colours[0]!) +
      disc(-52, -9, 5.5, '#3a2d2f')
    // The order goes up through the water: ripples, shadows, fish, then the leaves, blossom and
    // petals on the surface. A shadow is the same fish in one dark colour, with the size and turn
    // of its owner but moved, the first by 30 and 60. Change a fish and its shadow together. The
    // ripples are ellipses 1.3 times as wide as high, so 70 gives 91 across.
    return (
      box(0, 0, w, h, ['#8fd8d0', '#3f9fa3', '#1f6f80']) +
      glow(200, 100, 620, '#ffffff', 0.5) +
      [
        [300, 360, 1],
        [700, 640, 1],
      ]
        .map(([x, y]) =>
          [70, 130, 200]
            .map(
              (r) =>
                `<ellipse cx="${x}" cy="${y}" rx="${r * 1.3}" ry="${r}" fill="none" stroke="#fff" stroke-opacity=".25" stroke-width="5"/>`,
            )
            .join(''),
        )
        .join('') +
      faint(
        0.15,
        at(330, 420, 1.7, fish(['#0b3a44', '#0b3a44']), 24) +
          at(700, 700, 1.4, fish(['#0b3a44', '#0b3a44']), 200),
      ) +
      at(300, 360, 1.7, fish(['#ff9a5c', '#f2583f']), 24) +
      at(690, 640, 1.4, fish(['#fff6ea', '#ffb48a']), 200) +
      at(660, 250, 1.1, fish(['#ffca6b', '#f58a3c']), 110) +
      lotusLeaf(130, 800, 170) +
      lotusLeaf(880, 130, 160) +
      lotusLeaf(900, 900, 150, true) +
      at(190, 700, 1, lotus) +
      many(8, () => oval(random() * w, random() * h, 10, 6, '#ffc3d1'))
    )
  },
  'autumn-moon': (w, h, random) =>
    sky(
      w,
      h,
      { ...night, sky: ['#12295a', '#2f5288', '#7a86ae'] },
      [w * 0.56, h * 0.32, 190],
      [
        [180, 420, 1.9],
        [760, 500, 1.6],
      ],
    ) +
    stars(w, h * 0.5, random, 50) +
    faint(
      0.12,
      disc(w * 0.5, h * 0.28, 34, '#a8884c') +
        disc(w * 0.63, h * 0.35, 48, '#a8884c') +
        disc(w * 0.52, h * 0.4, 22, '#a8884c'),
    ) +
    line(
      `M-20 ${h * 0.2}C${w * 0.16} ${h * 0.16} ${w * 0.3} ${h * 0.2} ${w * 0.42} ${h * 0.12}`,
      '#4a3a44',
      14,
    ) +
    many(26, (i) =>
      at(
        w * (i / 26) * 0.42,
        h * (0.18 - Math.sin(i) * 0.03),
        1,
        oval(0, -20, 13, 30, i % 2 ? '#3f8f7c' : '#2b6f6a') +
          disc(8, 8, 7, '#ffcf5c') +
          disc(-6, 14, 6, '#ffb93c'),
        random() * 180 - 90,
      ),
    ) +
    box(0, h * 0.8, w, h * 0.2, ['#7a4a4a', '#4a2f42']) +
    oval(w * 0.5, h * 0.85, 290, 52, ['#e9f3f2', '#a9c8cc']) +
    [
      [-130, -14],
      [0, -30],
      [130, -14],
      [-66, 16],
      [66, 16],
    ]
      .map(([x, y]) =>
        at(
          w * 0.5 + x!,
          h * 0.83 + y!,
          1,
          box(-56, -26, 112, 52, ['#d98f4c', '#a85f34'], 16) +
            oval(0, -26, 56, 21, ['#f5bd74', '#dd924c']) +
            `<ellipse cx="0" cy="-26" rx="36" ry="12" fill="none" stroke="#b5703a" stroke-width="5"/>`,
        ),
      )
      .join('') +
    at(
      w * 0.86,
      h * 0.84,
      1.1,
      heart(0, 0, 0.1, '#fff') +
        shape('M-36 0C-44 -44 -20 -58 0 -58C20 -58 44 -44 36 0Z', ['#ffffff', '#d6e4ee']) +
        oval(-12, -108, 9, 32, '#fff') +
        oval(12, -108, 9, 32, '#fff') +
        disc(0, -72, 28, ['#ffffff', '#e6eff5']) +
        disc(-9, -74, 3.5, '#d9504f') +
        disc(9, -74, 3.5, '#d9504f'),
    ),
}
