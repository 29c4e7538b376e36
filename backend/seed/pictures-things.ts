// Things that stand in the painted photos. Each stands on 0 0, or hangs or lies around it.
import { at, glow } from '../../scripts/assets/scenery'
import { aslant, box, type Colours, disc, line, many, oval, put, random, ring, shape } from './pictures-parts'

/**
 * These drawings are strings of SVG markup, built from back to front so that later pieces hide the
 * joints of earlier ones. Since y grows downwards, what stands on 0 0 reaches into negative y, and
 * the picture using it moves, scales and turns it. Things that take an x and y are placed by those
 * instead. Plain constants are built once at load and look the same at each use, while functions
 * take colours or sizes, and a few draw on random, so their results can differ between calls.
 */
export const boat = (sail: string, hull = '#7a4a3f') =>
  line('M0 -6V-150', '#6b4a3e', 6) +
  shape('M8 -146C60 -110 72 -60 70 -24H8Z', sail) +
  shape('M-8 -128C-40 -90 -50 -56 -50 -24H-8Z', '#fff4e2') +
  shape('M-76 -12H84C76 16 58 26 40 26H-38C-58 26 -70 12 -76 -12Z', hull)

/**
 * Reeds grow to the right of 0 rather than around it: nine of them start between 0 and about 130.
 */
export const reeds = (colour: string, count = 9) =>
  many(count, (i) => {
    // Two draws for each reed, first its place and then its height of 90 to 180. The tip leans 12
    // to the right of the root.
    const [x, height] = [i * 15 + random() * 10, 90 + random() * 90]
    return line(`M${x} 0Q${x - 4} ${-height / 2} ${x + 12} ${-height}`, colour, 5)
  })

/**
 * The size is half the width, and height and veins are fractions of it, so the veins stay on the
 * leaf at any size. With size 170 the leaf is about 56 high on each side of its middle. The darker
 * oval, a little lower, shows as the leaf's thickness.
 */
export const lotusLeaf = (x: number, y: number, size: number, dark = false) =>
  oval(x, y + size * 0.08, size, size * 0.34, dark ? '#177663' : '#1d8470') +
  oval(x, y, size, size * 0.33, dark ? ['#4fb597', '#2a9079'] : ['#8fdcb4', '#41ad8d'], aslant) +
  line(
    `M${x} ${y}L${x - size * 0.8} ${y - size * 0.08}M${x} ${y}L${x + size * 0.7} ${y - size * 0.14}M${x} ${y}L${x + size * 0.4} ${y + size * 0.24}M${x} ${y}L${x - size * 0.4} ${y + size * 0.24}`,
    '#d9f6e4',
    3,
    0.55,
  )

/**
 * The petals turned by 62 degrees come first, so those at 34 and then the upright one overlap
 * them. The last oval covers the point where they meet.
 */
export const lotus =
  line('M0 4Q8 70 -4 150', '#3a9a7c', 11) +
  put(
    '0 10 1 -62, 0 10 1 62, 0 10 1 -34, 0 10 1 34',
    shape('M0 0C-34 -30 -30 -86 0 -116C30 -86 34 -30 0 0Z', ['#ffc7d3', '#f58aa6']),
  ) +
  shape('M0 12C-36 -20 -32 -80 0 -112C32 -80 36 -20 0 12Z', ['#ffe9ee', '#ffafc2']) +
  oval(0, 4, 40, 11, '#f58aa6')

/**
 * The second colour is laid over the right half of the whole diamond, so the first shows only on
 * the left.
 */
export const kite = (colours: [string, string], tail: string) =>
  line('M0 74C20 110 -24 140 2 184C22 216 -6 240 0 262', tail, 5) +
  shape('M0 -84L56 -14L0 78L-56 -14Z', colours[0]) +
  shape('M0 -84L56 -14L0 78Z', colours[1]) +
  line('M0 -84V78M-56 -14H56', '#fff', 4, 0.8)

/**
 * Five goods take their colours by index, so the count and the list must agree. Six strips of 40
 * make the awning from -120 to 120, 16 wider than the stall on each side. The goods vary in radius
 * by a random draw, so two stalls can differ.
 */
export const stall = (awning: string) =>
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
 * All four pieces meet at the peak -20 -210; move that point in each of them or the tent comes
 * apart.
 */
export const tent =
  shape('M-190 0L-20 -210L180 0Z', ['#ffc36b', '#f08a4b'], aslant) +
  shape('M-20 -210L180 0H60Z', '#d96f3f') +
  shape('M-20 -210L-76 0H34Z', ['#fff1bf', '#ffd27a']) +
  line('M-20 -210L-20 0', '#e89a5c', 4)

/**
 * The glow lies at the back, and the logs come last to cross in front of the flames.
 */
export const fire =
  glow(0, -40, 190, '#ffb45c', 0.8) +
  shape('M0 -124C14 -84 50 -66 44 -28C40 2 -40 2 -44 -28C-48 -60 -14 -74 0 -124Z', ['#ffca5f', '#ff7a45']) +
  shape('M2 -70C8 -50 24 -40 22 -20C18 -2 -18 -2 -22 -20C-24 -38 -4 -46 2 -70Z', '#fff0b8') +
  line('M-50 4L50 -12M-50 -12L50 4', '#5c3d3a', 15)

/**
 * The roof starts lower than the top of the wall and overlaps it, so no gap shows. The last
 * parameter colours the window and ends in an underscore because glow is already the imported
 * function.
 */
export const house = (wall: [string, string], roof: string, glow_ = '#ffd98a') =>
  box(-80, -110, 160, 112, wall) +
  shape('M-104 -100L-6 -178Q0 -183 6 -178L104 -100Q104 -92 94 -92H-94Q-104 -92 -104 -100Z', roof) +
  box(-54, -72, 42, 42, glow_, 5) +
  box(16, -74, 38, 76, '#8a5a48', 5) +
  line('M-33 -72V-30M-54 -51H-12', '#b9825c', 4)

/**
 * The formula i * 176 - 88 puts the hubs at -88 and 88, and the frame's line ends on those same
 * points. Changing the wheelbase means changing both.
 */
export const bicycle =
  many(
    2,
    (i) =>
      `<circle cx="${i * 176 - 88}" cy="-56" r="54" fill="none" stroke="#3b4660" stroke-width="9"/><circle cx="${i * 176 - 88}" cy="-56" r="9" fill="#3b4660"/>`,
  ) +
  line('M-88 -56L-34 -142H62L-6 -56ZM-88 -56H-6L-46 -160M62 -142L88 -56M62 -142L52 -180H84', '#1fb99a', 10) +
  line('M-66 -164H-26', '#5c4038', 15) +
  box(50, -192, 74, 46, ['#e0b27c', '#b98552'], 10) +
  disc(66, -200, 15, '#ff8f86') +
  disc(88, -200, 15, '#ffd36e') +
  disc(110, -200, 15, '#f6b0c9')

/**
 * A faint dark oval used as a shadow, to be joined before the thing that casts it. It is a
 * constant, so a drawing built at load can use it only further down; functions above it may, as
 * they run later.
 */
export const soft = (x: number, y: number, rx: number, ry: number) => oval(x, y, rx, ry, '#5c3a2a26')

/** A dish seen from above. */
export const dish = (x: number, y: number, r: number, rim: Colours, inside: Colours) =>
  soft(x + r * 0.07, y + r * 0.1, r * 1.03, r * 1.03) + disc(x, y, r, rim) + disc(x, y, r * 0.84, inside)

/**
 * Here x and y mark the middle of the sticks' length, not an end, and the pair turns around that
 * point.
 */
export const chopsticks = (x: number, y: number, length: number, turn: number) =>
  at(
    x,
    y,
    1,
    box(-length / 2, -14, length, 13, ['#c9553f', '#9a3a32'], 6) +
      box(-length / 2, 14, length, 13, ['#c9553f', '#9a3a32'], 6),
    turn,
  )

/**
 * The handle is painted first so that the body covers its upper end, and it takes the second
 * colour of the pair.
 */
export const cup = (colours: [string, string]) =>
  `<path d="M62 -62C104 -66 104 -14 56 -18" fill="none" stroke="${colours[1]}" stroke-width="13"/>` +
  shape('M-66 -88H66C66 -30 48 0 20 0H-20C-48 0 -66 -30 -66 -88Z', colours, aslant) +
  oval(0, -88, 66, 15, '#fff8ee') +
  oval(0, -86, 55, 10, '#9a6242')

/**
 * The plant goes behind the pot, so stems that start below the rim at -84 are hidden there.
 */
export const pot = (colours: Colours, plant: string) =>
  plant + shape('M-52 -74H52L40 0H-40Z', colours, aslant) + box(-58, -84, 116, 22, colours, 8)

/**
 * Leaves grow from 0 -70, which is inside the pot when passed to it as the plant.
 */
export const leaves = (colours: [string, string], count = 7, length = 130) =>
  many(count, (i) => {
    // Spreads the leaves evenly around upright. Seven leaves are about 21.4 degrees apart, from
    // -64.3 to 64.3, and a single leaf gets 0. More leaves stand closer together, since the fan
    // stays within 75 degrees on each side.
    const turn = (i - (count - 1) / 2) * (150 / count)
    return at(
      0,
      -70,
      1,
      shape(
        `M0 0C-34 ${-length * 0.4} -26 ${-length * 0.8} 0 ${-length}C26 ${-length * 0.8} 34 ${-length * 0.4} 0 0Z`,
        colours[i % 2]!,
      ),
      turn,
    )
  })

/**
 * A positive bend leans the flower right, a negative one left. The head is set on the stem's end
 * at bend * 1.6 and -210, so these must match. A bend of 20 puts it at 32 and tilts it 6 degrees.
 */
export const tulip = (colours: Colours, bend: number) =>
  line(`M0 0Q${bend} -110 ${bend * 1.6} -210`, '#4fa57c', 9) +
  shape(
    `M4 -30C${30 + bend} -80 ${50 + bend} -120 ${40 + bend} -150C${14 + bend} -120 -4 -80 4 -30Z`,
    '#6cc39a',
  ) +
  at(
    bend * 1.6,
    -210,
    1,
    shape(
      'M-32 -26C-36 -58 -30 -72 -22 -80L-8 -62L0 -88L8 -62L22 -80C30 -72 36 -58 32 -26C28 6 -28 6 -32 -26Z',
      colours,
    ),
    bend * 0.3,
  )

/**
 * The ears come before the head, whose oval covers their lower edge. Ears and tail each take one
 * colour of the pair, while body and head take both.
 */
export const cat = (colours: [string, string], dark: string) =>
  line('M74 -14C124 -10 130 -58 100 -66', colours[1], 19) +
  shape('M-66 0C-80 -60 -40 -86 10 -82C66 -80 96 -44 84 0Z', colours) +
  shape('M-78 -92L-70 -134L-40 -112H-22L6 -134L12 -90Z', colours[0]) +
  oval(-34, -78, 48, 40, colours) +
  line('M-60 -82Q-52 -74 -44 -82M-26 -82Q-18 -74 -10 -82', dark, 5) +
  shape('M-40 -68H-30L-35 -61Z', '#f58f8f') +
  line('M-35 -62Q-42 -54 -48 -58M-35 -62Q-28 -54 -22 -58', dark, 3.5) +
  line('M-34 -114V-104M-46 -111V-103M-22 -111V-103M24 -80V-62M42 -78V-58M60 -70V-52', dark, 6, 0.35)

/**
 * The arms follow the back and cushions to cover their outer ends. The feet reach 26 below 0, so
 * the sofa needs that much room under its base line.
 */
export const sofa = (colours: [string, string], dark: string) =>
  box(-290, -250, 580, 230, colours, 60) +
  box(-260, -110, 250, 74, colours, 26) +
  box(10, -110, 250, 74, colours, 26) +
  box(-340, -180, 96, 172, [colours[0], dark], 46) +
  box(244, -180, 96, 172, [colours[0], dark], 46) +
  box(-290, -52, 580, 48, [colours[1], dark], 20) +
  box(-270, -8, 22, 34, '#7a5546', 6) +
  box(248, -8, 22, 34, '#7a5546', 6)

/** What is seen through a window, or in a picture on the wall. */
export function frame(
  x: number,
  y: number,
  width: number,
  height: number,
  inside: string,
  rim: Colours = '#fffaf2',
) {
  // The corner gives the clip its id, so two frames in one picture need different corners. The x,
  // y, width and height measure the opening; the rim adds 20 on each side.
  const id = `frame${x}_${y}`
  return (
    box(x - 20, y - 20, width + 40, height + 40, rim, 24) +
    `<clipPath id="${id}"><rect x="${x}" y="${y}" width="${width}" height="${height}" rx="14"/></clipPath>` +
    `<g clip-path="url(#${id})">${inside}</g>`
  )
}

/**
 * Nine folds at steps of 40 degrees close the circle, and the knob comes last to cover their inner
 * ends. At size 1 the radius is 52, the figure to use when spacing dumplings.
 */
export const dumpling = (x: number, y: number, size: number) =>
  at(
    x,
    y,
    size,
    soft(5, 9, 54, 50) +
      disc(0, 0, 52, ['#ffffff', '#efe0cf']) +
      many(9, (i) => at(0, 0, 1, line('M0 -9Q9 -26 5 -44', '#dcc7b0', 4), i * 40)) +
      disc(0, 0, 9, '#e9d6c2'),
  )

/**
 * Seeds lie in rows of 3, 3 and 1, and the green crown is painted over the top of the fruit.
 */
export const strawberry =
  shape(
    'M0 46C-34 24 -44 -8 -30 -26C-16 -40 16 -40 30 -26C44 -8 34 24 0 46Z',
    ['#ff7d78', '#e8434f'],
    aslant,
  ) +
  many(7, (i) => disc(-18 + (i % 3) * 18, -14 + Math.floor(i / 3) * 17, 2.6, '#ffd98a')) +
  shape('M-24 -30L-8 -36L0 -50L8 -36L24 -30L8 -24L0 -16L-8 -24Z', '#4fae72')

/**
 * One flat colour throughout makes a silhouette, so the overlaps of legs, body and neck do not
 * show.
 */
export const camel =
  line('M-34 0V-44M-20 0V-44M24 0V-44M38 0V-44', '#5a3658', 9) +
  shape(
    'M-50 -40C-50 -66 -36 -70 -30 -90C-20 -104 -8 -92 -4 -74C0 -74 4 -74 8 -76C12 -104 28 -104 34 -80C46 -72 50 -60 48 -40Z',
    '#5a3658',
  ) +
  line('M48 -56C70 -56 66 -92 78 -100L94 -98', '#5a3658', 13)

/** One of the steep hills that stand alone by a southern river, 100 wide. */
export const karst = (colour: string) => shape('M-50 0C-42 -115 28 -125 50 0Z', [colour, '#e6efe4'])

export const firework = (colour: string) =>
  glow(0, 0, 150, colour, 0.5) +
  many(18, (i) => {
    // Long and short rays take turns, and each dot sits 16 beyond its ray, at 86 or 106. Eighteen
    // rays at 20 degrees fill the circle.
    const reach = i % 2 ? 90 : 70
    return at(0, 0, 1, line(`M0 -30V${-reach}`, colour, 4) + disc(0, -reach - 16, 4, '#fff'), i * 20)
  })

/** Somebody on a bench, asleep or in thoughts. */
export const sitter = (top: string, hair: string) =>
  line('M-14 10V72M14 10V72', '#46587a', 19) +
  shape('M-36 14C-40 -60 -26 -74 0 -74C26 -74 40 -60 36 14Z', top) +
  disc(0, -104, 30, '#f7cfb2') +
  shape('M-32 -104C-36 -150 36 -150 32 -104C20 -124 -14 -122 -32 -104Z', hair) +
  line('M-12 -102Q-8 -98 -4 -102M6 -102Q10 -98 14 -102', '#5c3a2f', 3.5)

/**
 * Brings its own patch of ground in solid green, which shows as such on a ground of another
 * colour.
 */
export const dog =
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
  line('M-58 -76Q-30 -62 0 -80', '#f2685f', 10)

/**
 * Centred on 0 0 instead of standing on it, with the board covering the upper part of the band.
 */
export const graduateCap =
  shape('M-34 6C-30 40 30 40 34 6L0 20Z', '#2f4f7c') +
  shape('M0 -30L74 0L0 30L-74 0Z', ['#4f78ab', '#35598a']) +
  line('M0 0L52 10V44', '#ffcf5c', 5) +
  disc(52, 48, 8, '#ffcf5c')

/**
 * The robe covers the lower ends of the raised arms. The head is a plain disc in the hair colour,
 * with no face.
 */
export const graduate = (hair: string, collar: string) =>
  line('M-30 -120C-60 -150 -60 -180 -52 -200M30 -120C60 -150 60 -180 52 -200', '#35598a', 22) +
  disc(-52, -208, 11, '#f7cfb2') +
  disc(52, -208, 11, '#f7cfb2') +
  shape('M-44 -110C-44 -140 44 -140 44 -110L56 0H-56Z', ['#4f78ab', '#2f4f7c']) +
  shape('M-14 -132L0 -96L14 -132Z', collar) +
  disc(0, -160, 29, hair)

/**
 * The sole overlaps the bottom of the upper and reaches down to 22, below the base line.
 */
export const shoe = (colours: [string, string]) =>
  soft(10, 20, 220, 17) +
  shape(
    'M-200 -20C-206 -90 -190 -146 -160 -160C-130 -140 -100 -140 -70 -160C-30 -110 30 -70 110 -56C170 -46 204 -30 204 0Z',
    colours,
  ) +
  shape('M-204 -20H206C214 6 204 22 184 22H-184C-204 22 -210 4 -204 -20Z', ['#ffffff', '#dfe8e8']) +
  line('M-60 -130L-18 -148M-34 -108L10 -124M-6 -88L38 -104M26 -74L66 -88', '#fff', 9) +
  line('M-170 -44C-90 -30 -10 -76 60 -50', '#fff', 15, 0.9)

/**
 * The neck runs on under the body, which hides the joint. The strings come last so that they cross
 * the sound hole and end on the bridge. As 0 0 lies near the hole, a turn swings the neck around
 * it.
 */
export const guitar =
  box(-17, -400, 34, 330, ['#8a5640', '#6b3f30'], 5) +
  box(-27, -452, 54, 66, ['#7a4a38', '#55332a'], 11) +
  put('-33 -436, 33 -436, -33 -416, 33 -416, -33 -396, 33 -396', disc(0, 0, 6.5, '#f5e0b8')) +
  shape(
    'M0 -130C60 -136 92 -100 84 -56C78 -22 88 -4 108 24C136 70 116 190 0 192C-116 190 -136 70 -108 24C-88 -4 -78 -22 -84 -56C-92 -100 -60 -136 0 -130Z',
    ['#f7c27c', '#d98a4a'],
    aslant,
  ) +
  disc(0, -6, 38, ['#5c362a', '#3f251f']) +
  ring(0, -6, 46, '#b56f3d', 5) +
  box(-50, 104, 100, 18, '#6b3f30', 6) +
  line('M-10 -400V110M-3.5 -400V110M3.5 -400V110M10 -400V110', '#fff4dc', 2.4, 0.9)

/**
 * Each white line is three quarters of a circle around 0 0, at radii of 40, 24 and 11, left open
 * at the lower left.
 */
export const rose = (light: string, deep: string) =>
  disc(0, 0, 57, [light, deep]) +
  line('M-40 0A40 40 0 1 1 0 40M-24 0A24 24 0 1 1 0 24M-11 0A11 11 0 1 1 0 11', '#fff', 5, 0.55)
