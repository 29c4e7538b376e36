// Faces for people who have no photo of themselves to give: friendly, and each a little different.
import { at, glow } from '../../scripts/assets/scenery'
import { aslant, box, type Colours, disc, line, many, oval, put, shape } from './pictures-parts'

const skins = ['#fbd7bd', '#f6c8a8', '#eab892', '#fde2cf']
const blush = '#ff8f7c'

/** What of the hair lies behind the head, and what before it. The head stands around 0 0, 108 wide. */
const hairstyles = {
  // The first path is drawn before the face and the second after it. An empty one draws nothing,
  // so this style has no hair at the back.
  short: () => ['', 'M-57 -2C-66 -84 66 -86 57 -2C50 -26 40 -38 20 -42C-10 -30 -40 -34 -57 -2Z'],
  parted: () => ['', 'M-57 4C-72 -92 64 -94 58 4C54 -28 34 -42 12 -50C-8 -22 -42 -24 -57 4Z'],
  spiky: () => [
    '',
    'M-58 -2C-66 -22 -66 -42 -56 -58C-50 -74 -34 -82 -22 -78C-14 -92 10 -94 20 -80C40 -86 54 -70 56 -56C68 -40 64 -20 57 -2C50 -12 50 -24 44 -32C34 -22 26 -26 20 -38C10 -26 -4 -26 -10 -40C-20 -26 -34 -22 -42 -34C-50 -24 -50 -12 -58 -2Z',
  ],
  bob: () => [
    'M-70 44C-92 -96 92 -96 70 44C64 62 36 60 30 40H-30C-36 60 -64 62 -70 44Z',
    'M-57 0C-64 -80 64 -80 57 0C46 -24 -46 -24 -57 0Z',
  ],
  long: () => [
    'M-68 30C-90 -98 90 -98 68 30C66 70 92 96 78 126H-78C-92 96 -66 70 -68 30Z',
    'M-57 6C-70 -86 66 -90 58 6C54 -22 36 -40 8 -50C-10 -24 -44 -22 -57 6Z',
  ],
  // A full circle of radius 34 around 0 -84. Its lower edge disappears behind the hair in front.
  bun: () => [
    'M-34 -84A34 34 0 1 1 34 -84A34 34 0 1 1 -34 -84Z',
    'M-57 2C-68 -86 68 -86 57 2C50 -30 28 -46 0 -46C-28 -46 -50 -30 -57 2Z',
  ],
  ponytail: () => [
    'M36 -60C110 -90 120 10 84 66C72 30 66 -6 40 -20Z',
    'M-57 4C-70 -88 66 -90 57 2C52 -26 30 -44 -6 -48C-26 -30 -48 -22 -57 4Z',
  ],
  // Nine curls follow an arch from the right ear over the head to the left one, and six more make
  // the fringe. `circle` is a constant declared further down, so it can be called only once the
  // module has loaded; being a function, the style waits until a face is drawn.
  curly: () => [
    many(9, (i) => circle(Math.cos((i / 8) * Math.PI) * 62, -14 - Math.sin((i / 8) * Math.PI) * 52, 25)),
    many(6, (i) => circle(-42 + i * 17, -46 - Math.sin((i / 5) * Math.PI) * 10, 19)),
  ],
  bald: () => ['', ''],
} satisfies Record<string, () => [string, string] | string[]>

/**
 * Path data, not an element, so that many circles fit into one shape. It takes two half arcs,
 * because an arc that ends where it starts draws nothing. They turn the same way in each circle,
 * so overlaps stay filled.
 */
const circle = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0Z`

/**
 * Finished markup, made once at load and laid over the face and hair. The beard brings its own
 * pale mouth, for which `face` leaves out the usual one. The flower's five petals are 72 degrees
 * apart, a full turn together.
 */
const extras = {
  glasses:
    `<g fill="#ffffff33" stroke="#4a4a5c" stroke-width="5"><circle cx="-22" cy="6" r="18"/><circle cx="22" cy="6" r="18"/></g>` +
    line('M-5 4Q0 0 5 4', '#4a4a5c', 5),
  beard:
    shape('M-54 14C-50 74 50 74 54 14C40 32 22 26 0 28C-22 26 -40 32 -54 14Z', '#5c4238') +
    line('M-13 38Q0 48 13 38', '#ffe3d6', 5),
  moustache: shape(
    'M0 26C-12 18 -26 24 -32 36C-18 38 -8 36 0 32C8 36 18 38 32 36C26 24 12 18 0 26Z',
    '#e6e6ea',
  ),
  cap:
    shape('M-62 -18C-66 -90 66 -90 62 -18Z', ['#ff9d86', '#e8695c'], aslant) +
    shape('M-66 -22C-30 -36 50 -36 92 -12C70 -6 -30 -10 -66 -10Z', '#c9504a') +
    disc(0, -74, 7, '#ffe0a0'),
  beret:
    shape('M-72 -34C-70 -84 60 -98 76 -46C70 -26 -50 -22 -72 -34Z', ['#ff8f9d', '#d95a70'], aslant) +
    line('M4 -80V-92', '#d95a70', 8),
  headphones:
    line('M-58 4C-66 -92 66 -92 58 4', '#3f4a6b', 11) +
    box(-70, -12, 24, 44, '#7fe0cc', 11) +
    box(46, -12, 24, 44, '#7fe0cc', 11),
  flower: put(
    '44 -46 0.9',
    many(5, (i) => at(0, 0, 1, oval(0, -15, 11, 15, '#fff'), i * 72)) + disc(0, 0, 8, '#ffc94d'),
  ),
  none: '',
}

/**
 * Hair and extras are named by the keys of the tables above, so a new entry there can be used here
 * at once and an unknown name does not compile.
 */
interface Somebody {
  hair: keyof typeof hairstyles
  tint: string
  extra?: keyof typeof extras
  clothes: Colours
  ground: [string, string]
}

/**
 * `face` compares the tint with this very value to find grey hair, so grey people must use the
 * constant and not a similar shade.
 */
const greys = '#d3d3da'
/**
 * The place in this list decides both the avatar number and the skin. Somebody put in the middle
 * shifts the numbers and skins of those after them, and even one added at the end moves the
 * animals up.
 */
const people: Somebody[] = [
  {
    hair: 'long',
    tint: '#4a342e',
    extra: 'flower',
    clothes: ['#ffffff', '#dff5ee'],
    ground: ['#b9f2e3', '#5fd3ba'],
  },
  { hair: 'short', tint: '#33303c', clothes: ['#5f8fd9', '#3f6cb5'], ground: ['#ffe6c4', '#ffc27a'] },
  {
    hair: 'parted',
    tint: '#4d4038',
    extra: 'glasses',
    clothes: ['#7d8f8a', '#5a6f6c'],
    ground: ['#d9ecfb', '#94c6ee'],
  },
  { hair: 'bob', tint: '#2f2a38', clothes: ['#ffb3a3', '#f58573'], ground: ['#efe8ff', '#c3b3f7'] },
  {
    hair: 'curly',
    tint: greys,
    extra: 'glasses',
    clothes: ['#c3a3e0', '#9a78c4'],
    ground: ['#ffe9e4', '#ffb9a9'],
  },
  {
    hair: 'short',
    tint: greys,
    extra: 'moustache',
    clothes: ['#5caf9e', '#3a8577'],
    ground: ['#fff1cf', '#ffd483'],
  },
  { hair: 'ponytail', tint: '#6b4535', clothes: ['#7fe0cc', '#37b9a0'], ground: ['#ffe3ea', '#ffabc0'] },
  {
    hair: 'spiky',
    tint: '#2e2c3a',
    extra: 'headphones',
    clothes: ['#ffd36e', '#f5ac3d'],
    ground: ['#cfe9fb', '#78b9ec'],
  },
  { hair: 'bun', tint: '#5c3d33', clothes: ['#fff3e0', '#f0d6b3'], ground: ['#d3f3de', '#8fd6a9'] },
  {
    hair: 'parted',
    tint: '#3a2f2d',
    extra: 'beard',
    clothes: ['#e8896c', '#c9664f'],
    ground: ['#e0ebe9', '#a8c9c4'],
  },
  { hair: 'curly', tint: '#5a3a30', clothes: ['#8fa3f2', '#6a7fd9'], ground: ['#fff0d4', '#ffcd8a'] },
  {
    hair: 'short',
    tint: '#3d302c',
    extra: 'cap',
    clothes: ['#ffffff', '#dfe8ee'],
    ground: ['#c4f1e7', '#6ed6c1'],
  },
  {
    hair: 'long',
    tint: '#8a5a42',
    extra: 'beret',
    clothes: ['#5c6c9a', '#3f4d78'],
    ground: ['#ffe9dc', '#ffbf9f'],
  },
  {
    hair: 'bob',
    tint: '#4a352f',
    extra: 'glasses',
    clothes: ['#8fd6a9', '#5cb583'],
    ground: ['#e3e0ff', '#a9a2f5'],
  },
  { hair: 'spiky', tint: '#4f3a30', clothes: ['#ff9d86', '#e8695c'], ground: ['#d6f1fa', '#8ad2ea'] },
  { hair: 'bun', tint: greys, clothes: ['#f0a5b5', '#d97a90'], ground: ['#e6f6d9', '#b5dd93'] },
]

function face({ hair, tint, extra = 'none', clothes }: Somebody, i: number) {
  // Skins go round by position: with four of them, the fifth person has the first one again.
  const skin = skins[i % skins.length]!
  const [behind, before] = hairstyles[hair]()
  // Brows take the colour of the hair, except that grey hair gets a darker grey, which shows
  // better on the skin.
  const brow = tint === greys ? '#a9a9b5' : tint
  // The order is from back to front: hair behind, clothes, neck, ears, head, features, front hair,
  // extra. The glints at -24 and 20 are not mirrored: both sit 2 to the left of their eye's
  // middle, on the side of the light.
  return (
    shape(behind!, tint) +
    shape('M-104 190C-104 118 -60 92 0 92C60 92 104 118 104 190Z', clothes, aslant) +
    shape('M-20 40H20V92C20 112 -20 112 -20 92Z', skin) +
    shape('M-20 62Q0 84 20 62V74Q0 92 -20 74Z', '#c9785c33') +
    oval(-55, 6, 10, 14, skin) +
    oval(55, 6, 10, 14, skin) +
    shape('M-54 -8C-54 -70 54 -70 54 -8C54 46 28 66 0 66C-28 66 -54 46 -54 -8Z', skin) +
    oval(-34, 24, 11, 7, `${blush}66`) +
    oval(34, 24, 11, 7, `${blush}66`) +
    oval(-22, 6, 5.5, 7.5, '#33292c') +
    oval(22, 6, 5.5, 7.5, '#33292c') +
    disc(-24, 3, 2, '#fff') +
    disc(20, 3, 2, '#fff') +
    line('M-31 -13Q-22 -19 -13 -13M13 -13Q22 -19 31 -13', brow, 4.5, 0.8) +
    line('M-2 16Q2 20 4 16', '#d98f6f', 3.5) +
    (extra === 'beard' ? '' : line('M-13 34Q0 47 13 34', '#c95f50', 5)) +
    shape(before!, tint) +
    extras[extra]
  )
}

/**
 * Ears come first, so the head covers where they begin. `rest` goes over the fur but under the
 * muzzle and eyes, which suits patches of colour. `body` is the fur unless another colour is
 * given, as for the animal with dark ears and a dark body.
 */
const animal = (fur: Colours, ears: string, muzzle: string, rest = '', body = fur) =>
  ears +
  shape('M-86 190C-96 40 96 40 86 190Z', body) +
  shape('M-74 4C-74 -76 74 -76 74 4C74 58 40 76 0 76C-40 76 -74 58 -74 4Z', fur, aslant) +
  rest +
  oval(0, 34, 32, 24, muzzle) +
  oval(-30, 4, 7.5, 10, '#33292c') +
  oval(30, 4, 7.5, 10, '#33292c') +
  disc(-33, 0, 2.8, '#fff') +
  disc(27, 0, 2.8, '#fff') +
  shape('M-9 20H9Q6 30 0 31Q-6 30 -9 20Z', '#5c4038') +
  line('M0 31Q-3 42 -13 40M0 31Q3 42 13 40', '#5c4038', 4) +
  oval(-52, 26, 12, 8, `${blush}66`) +
  oval(52, 26, 12, 8, `${blush}66`)

/**
 * Mirrors across x 0, so `half` is drawn on one side at its true distance from the middle. A
 * gradient or a glint inside it would be mirrored too.
 */
const both = (half: string) => `${half}<g transform="scale(-1 1)">${half}</g>`

/**
 * These heads are made once at load, while a person's face is drawn anew with each call.
 */
const animals: { ground: [string, string]; head: string }[] = [
  {
    ground: ['#ffeccb', '#ffc98a'],
    head: animal(
      ['#fff8ee', '#f0dcc6'],
      both(shape('M-72 -20L-66 -96L-14 -56Z', '#f5a35c') + shape('M-60 -36L-56 -74L-28 -54Z', '#ffc9b0')),
      '#ffffff',
      shape('M-74 4C-76 -50 -40 -60 -10 -58C-14 -20 -40 0 -74 4Z', '#f5a35c'),
    ),
  },
  {
    ground: ['#cdeafb', '#8cc6ec'],
    head: animal(
      ['#f7d0a0', '#e0a566'],
      both(shape('M-60 -46C-100 -56 -106 20 -82 40C-62 30 -58 -6 -60 -46Z', '#a86c42')),
      '#fff6e8',
    ),
  },
  {
    ground: ['#d9f5e0', '#96dba9'],
    head: animal(
      ['#ffffff', '#e6eaec'],
      both(disc(-56, -56, 27, '#3f4650')),
      '#ffffff',
      both(oval(-32, 6, 20, 24, '#3f4650') + disc(-30, 3, 11, '#fff')),
      '#3f4650',
    ),
  },
  {
    ground: ['#ffe3ea', '#ffb3c6'],
    head: animal(
      ['#ffffff', '#f3e6ea'],
      both(oval(-32, -82, 19, 46, '#ffffff') + oval(-32, -80, 9, 33, '#ffc3d1')),
      '#fff9fa',
    ),
  },
]

const avatarCount = people.length + animals.length

/** A round or square picture of somebody; `number` counts from 1 and begins again after the last. */
export function drawAvatar(number: number) {
  // With 16 people and 4 animals, numbers 1 to 16 are people, 17 to 20 animals, and 21 is the
  // first person again. Number 0 gives -1, which is in neither list, so taking `ground` from it
  // throws.
  const i = (number - 1) % avatarCount
  const somebody = people[i]
  // Past the end of `people` the lookup gives undefined, and the rest of the index counts into
  // `animals`: number 17 has index 16 and takes animal 0.
  const { ground, head } = somebody
    ? { ground: somebody.ground, head: face(somebody, i) }
    : animals[i - people.length]!
  // A fragment for a square of 400, without an svg element around it. The shoulders reach down to
  // 190, which becomes 196 + 190 × 1.38, about 458, so they run off the lower edge and show no
  // end.
  return (
    box(0, 0, 400, 400, ground, 0, aslant) + glow(90, 70, 230, '#ffffff', 0.6) + put('200 196 1.38', head)
  )
}
