// Square pictures.
import { at, glow, heart } from '../../scripts/assets/scenery'
import {
  aslant,
  box,
  canvas,
  disc,
  faint,
  line,
  many,
  oval,
  pick,
  put,
  random,
  ring,
  shape,
  steam,
} from './pictures-parts'
import { chopsticks, dish, dumpling, lotus, lotusLeaf, soft, strawberry } from './pictures-things'

/**
 * Each picture is drawn by joining pieces of SVG markup into one string on a 1000 by 1000 canvas.
 * A picture starts with ground or tabletop as the backdrop, and what is joined later covers what
 * came before, so the order of the terms decides what lies on top. Small objects are drawn around
 * 0 0 and then moved, scaled and turned into place. Scattered details take their places from
 * random, so the order of those calls decides which draw each detail gets.
 */
const { ground, tabletop } = canvas(1000, 1000)

/**
 * The values are functions, so the markup is built and random is drawn when a picture is asked
 * for, not when the module loads.
 */
export const square = {
  goldfish: () => {
    // The fish lies around 0 0 with its eye at -52 and its tail reaching 134, so a turn of 0 makes
    // it face left. The body covers the root of the tail, and the fins go over the body. Pass at
    // least one colour, because tail and fins read colours[0] while the body takes the whole list.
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
    // The faint dark fish are shadows of two of the bright ones. They repeat the scale and turn
    // but sit 60 lower, as 330 420 does for the fish at 300 360, so move or turn both together.
    // Shadows come before the fish, and leaves and petals come last to float above them.
    return (
      ground(['#8fd8d0', '#3f9fa3', '#1f6f80']) +
      glow(200, 100, 620, '#ffffff', 0.5) +
      put(
        '300 360, 700 640',
        ring(0, 0, 80, '#fff', 5, 0.25) + ring(0, 0, 150, '#fff', 5, 0.25) + ring(0, 0, 230, '#fff', 5, 0.25),
      ) +
      faint(
        0.15,
        put('330 420 1.7 24', fish(['#0b3a44', '#0b3a44'])) +
          put('700 700 1.4 200', fish(['#0b3a44', '#0b3a44'])),
      ) +
      put('300 360 1.7 24', fish(['#ff9a5c', '#f2583f'])) +
      put('690 640 1.4 200', fish(['#fff6ea', '#ffb48a'])) +
      put('660 250 1.1 110', fish(['#ffca6b', '#f58a3c'])) +
      lotusLeaf(130, 800, 170) +
      lotusLeaf(880, 130, 160) +
      lotusLeaf(900, 900, 150, true) +
      put('190 700', lotus) +
      many(8, () => oval(random() * 1000, random() * 1000, 10, 6, '#ffc3d1'))
    )
  },

  // The inside of this dish has a radius of 330 * 0.84, about 277, so the dashed ring at 306 falls
  // on the rim. Each noodle starts 7 further right and 12 lower than the last and spans 360. The
  // final one runs from 388 638 to 748 622, about 265 from the middle, still inside the dish.
  noodles: () =>
    tabletop(['#e9c39a', '#cf9d70']) +
    box(70, 70, 860, 860, '#fff4e2', 46) +
    dish(500, 530, 330, ['#4f8fb5', '#2b5f8a'], ['#f5b56b', '#d9824a']) +
    '<circle cx="500" cy="530" r="306" fill="none" stroke="#fff" stroke-opacity=".6" stroke-width="7" stroke-dasharray="26 20"/>' +
    many(15, (i) =>
      line(
        `M${290 + i * 7} ${470 + i * 12}c70 -50 130 44 210 -6s110 20 150 -10`,
        i % 2 ? '#ffe9b0' : '#fbd98c',
        13,
      ),
    ) +
    put(
      '360 420',
      oval(0, 0, 74, 60, ['#ffffff', '#f5e6d6'], aslant) + disc(4, 2, 36, ['#ffc24d', '#f58f2e']),
    ) +
    put(
      '600 400',
      put(
        '-20 0, 24 22, 68 44',
        oval(0, 0, 66, 46, ['#e89a86', '#b8604f'], aslant) + oval(0, 0, 44, 28, '#f5c3ae'),
      ),
    ) +
    put(
      '370 660',
      put(
        '0 0 1 -35, 0 0 1 13, 0 0 1 62',
        shape('M0 30C-44 0 -44 -70 0 -96C44 -70 44 0 0 30Z', ['#7fcf8a', '#35986a']) +
          line('M0 24V-70', '#d6f3dc', 5),
      ),
    ) +
    many(24, () => {
      // A random angle and distance place each crumb, with 6.28 standing in for a full turn. Since
      // the distance is drawn evenly, crumbs crowd towards 500 550. The farthest lies 220 from
      // there, which keeps it inside the dish even though that point is 20 below the middle.
      const [a, r] = [random() * 6.28, random() * 220]
      return disc(500 + Math.cos(a) * r, 550 + Math.sin(a) * r, 8, random() < 0.7 ? '#5cb872' : '#f2685f')
    }) +
    chopsticks(860, 420, 620, -64) +
    steam(520, 360, 220),

  // Spout and handle are painted before the pot's body of radius 160, which hides their inner
  // ends; the spout starts at 120 -60, only about 134 from the middle. The four cups are one
  // string repeated by put, so they are identical. The flower closes because five petals at steps
  // of 72 degrees make 360.
  tea: () =>
    tabletop(['#c98f66', '#8f5a44']) +
    put(
      '500 530',
      box(-390, -300, 780, 600, '#5c3a2a33', 40) +
        box(-390, -312, 780, 600, ['#a9714c', '#7a4a36'], 40) +
        many(11, (i) => line(`M-350 ${-260 + i * 50}H350`, '#5f3829', 5, 0.6)),
    ) +
    put(
      '400 460',
      soft(14, 22, 170, 166) +
        line('M120 -60C210 -90 220 -130 236 -150', '#3a7f78', 34) +
        `<path d="M-130 -70C-240 -80 -240 70 -130 56" fill="none" stroke="#3a7f78" stroke-width="24"/>` +
        disc(0, 0, 160, ['#8fd0c0', '#3f8f86']) +
        disc(0, 0, 104, ['#a9dfd0', '#57a99c']) +
        disc(0, 0, 26, ['#f5d08a', '#d99a4c']),
    ) +
    put(
      '720 360, 780 580, 620 740, 360 760',
      dish(0, 0, 74, ['#ffffff', '#dfe8e2'], ['#e9b45c', '#c9823a']) + oval(-16, -20, 26, 12, '#ffffff66'),
    ) +
    put(
      '150 880',
      put(
        '0 0 1 0, 0 0 1 50, 0 0 1 110, 0 0 1 190, 0 0 1 260',
        shape('M0 0C-22 -30 -20 -70 0 -92C20 -70 22 -30 0 0Z', ['#9fd48a', '#4f9f6c']),
      ),
    ) +
    put(
      '900 120',
      many(5, (i) => at(0, 0, 1, oval(0, -40, 26, 40, ['#ffe3ea', '#ffb3c4']), i * 72)) +
        disc(0, 0, 17, '#ffd36e'),
    ) +
    steam(420, 300, 190),

  'hot-pot': () => {
    // Takes the middle of a plate as fractions of the canvas, so 0.14 becomes 140. The food is
    // drawn around 0 0 and moved onto that middle. The inside of the plate has a radius of 120 *
    // 0.84, about 101, which is the room the food has.
    const small = (x: number, y: number, fill: string) =>
      dish(x * 1000, y * 1000, 120, ['#ffffff', '#dfe6e6'], '#f7fafa') + at(x * 1000, y * 1000, 1, fill)
    // Food on the plates is laid out in rows of three by i % 3 and Math.floor(i / 3), so seven
    // pieces give rows of 3, 3 and 1. In the pot, two half circles of radius 153, half of 306,
    // form the S between the broths. The metal line follows the same S in the other direction, so
    // change the two paths together.
    return (
      tabletop(['#b9705a', '#7f4440']) +
      small(
        0.14,
        0.16,
        many(7, (i) =>
          at(
            -40 + (i % 3) * 40,
            -36 + Math.floor(i / 3) * 36,
            1,
            oval(0, 0, 32, 17, ['#ff9d94', '#d9564f']) + line('M-20 -2Q0 7 20 -2', '#ffe0d9', 4),
          ),
        ),
      ) +
      small(
        0.87,
        0.15,
        many(7, (i) =>
          at(
            -36 + (i % 3) * 36,
            -34 + Math.floor(i / 3) * 34,
            0.5,
            shape('M0 40C-60 10 -50 -60 0 -74C50 -60 60 10 0 40Z', i % 2 ? '#7fcf8a' : '#4fae72'),
          ),
        ),
      ) +
      small(
        0.13,
        0.86,
        many(6, (i) => disc(-34 + (i % 3) * 36, -18 + Math.floor(i / 3) * 40, 21, ['#fff', '#e6d3c4'])),
      ) +
      small(
        0.88,
        0.87,
        many(9, (i) =>
          box(-54 + (i % 3) * 38, -50 + Math.floor(i / 3) * 36, 30, 28, ['#fff6dc', '#f0d9a8'], 5),
        ),
      ) +
      soft(520, 540, 350, 350) +
      box(70, 460, 860, 76, ['#8a949c', '#5c666e'], 34) +
      disc(500, 500, 340, ['#e3eaee', '#8f9aa3']) +
      disc(500, 500, 306, ['#f2704c', '#c93a30']) +
      shape('M500 194A306 306 0 0 0 500 806A153 153 0 0 0 500 500A153 153 0 0 1 500 194Z', [
        '#fff3d6',
        '#f0d6a0',
      ]) +
      line('M500 194A153 153 0 0 0 500 500A153 153 0 0 1 500 806', '#b3bdc4', 15) +
      many(22, () => {
        // Angles from -1.2 to 1.2 radians open a fan to the right, and distances start at 90, so
        // the middle of each oval stays right of about 562. Draws of 0.75 and 0.5 give angle 0.6
        // and distance 180, which lands near 679 602.
        const [a, r] = [(random() - 0.5) * 2.4, 90 + random() * 180]
        return oval(
          530 + Math.cos(a) * r,
          500 + Math.sin(a) * r,
          17,
          8,
          random() < 0.5 ? '#a82a2a' : '#ff9d5c',
        )
      }) +
      many(9, () => {
        // These angles run from 2.2 to 4.1, on both sides of straight left, which keeps the
        // middles left of about 428 and apart from the ovals opposite. At most 250 from 480 500
        // and 25 in radius, the discs stay inside the broth's edge.
        const [a, r] = [2.2 + random() * 1.9, 90 + random() * 160]
        return disc(
          480 + Math.cos(a) * r,
          500 + Math.sin(a) * r,
          15 + random() * 10,
          random() < 0.5 ? ['#ffffff', '#f0e0c4'] : ['#9fd48a', '#5cae72'],
        )
      }) +
      chopsticks(770, 720, 460, -38) +
      steam(440, 340, 230)
    )
  },

  'baby-feet': () => {
    // The toes read their x, y and radius from three parallel lists, so each list needs one entry
    // for every toe counted by many. The first toe is the largest, at 33, and the last the
    // smallest, at 18, which makes the foot one-sided.
    const foot =
      shape(
        'M4 190C-70 190 -78 110 -70 40C-64 -10 -92 -40 -76 -84C-60 -120 50 -124 78 -80C96 -40 74 0 74 60C74 130 70 190 4 190Z',
        ['#ffe3d3', '#fbbfa6'],
        aslant,
      ) +
      many(5, (i) =>
        disc([-64, -32, 4, 38, 72][i]!, [-112, -136, -142, -132, -106][i]!, [33, 25, 23, 21, 18][i]!, [
          '#ffe9dc',
          '#fcc9b2',
        ]),
      ) +
      oval(0, -40, 56, 40, '#ff9f8f33') +
      oval(4, 128, 44, 42, '#ff9f8f2b') +
      line('M-40 30Q-10 44 24 34', '#f0a58a', 5, 0.6)
    // The second foot is the first mirrored about x 500: the negative x scale flips it, while 350
    // and -9 answer 650 and 9. Change both placements together. The blanket is painted after the
    // feet because their heels reach below its upper edge at about 660. Its hearts form three rows
    // of six, 80 apart, with the middle row shifted 84 sideways.
    return (
      ground(['#fffaf3', '#ffe6da'], aslant) +
      glow(160, 120, 720, '#ffffff', 0.95) +
      many(10, () =>
        heart(
          random() * 1000,
          random() * 400,
          22 + random() * 26,
          pick(['#ffb9a8', '#b9ece0', '#ffe0a8']),
          0.7,
        ),
      ) +
      put('650 500 1.25 9', foot) +
      `<g transform="translate(350 500) rotate(-9) scale(-1.25 1.25)">${foot}</g>` +
      shape('M-20 660C200 600 340 700 500 660S840 600 1020 670V1000H-20Z', ['#a9e8da', '#5fc4b0']) +
      shape(
        'M-20 660C200 600 340 700 500 660S840 600 1020 670v54C840 660 640 760 500 720S200 660 -20 720Z',
        '#ffffff99',
      ) +
      many(18, (i) =>
        at(
          70 + (i % 6) * 172 + (Math.floor(i / 6) % 2) * 84,
          (0.79 + Math.floor(i / 6) * 0.08) * 1000,
          1,
          heart(0, 0, 30, '#ffffff', 0.75),
        ),
      )
    )
  },

  // Seven stripes 143 apart fill the width, with the first at 71.5 and the last at 929.5. The
  // berries are scattered over a square of 120 rather than a circle; one in a corner is about 85
  // from the middle and, with its radius of 14, still ends within the plate's 100.
  breakfast: () =>
    tabletop(['#fdf6ec', '#f0ddc8'], '#e8795c22') +
    many(7, (i) => line(`M${(i + 0.5) * 143} 0V1000`, '#e8795c', 4, 0.13)) +
    dish(460, 520, 300, ['#ffffff', '#dfe9e6'], ['#fafdfc', '#eef4f2']) +
    put(
      '370 450 1.2 -14',
      soft(6, 10, 100, 96) +
        shape(
          'M-84 84V-46C-110 -70 -92 -104 -50 -104H50C92 -104 110 -70 84 -46V84Q84 94 74 94H-74Q-84 94 -84 84Z',
          ['#e0a062', '#c27c42'],
        ) +
        shape('M-68 78V-50C-84 -66 -74 -88 -44 -88H44C74 -88 84 -66 68 -50V78Z', ['#fff1d0', '#ffe0a8']) +
        box(-24, -24, 50, 44, '#ffd95c', 9),
    ) +
    put(
      '560 440 1.2',
      shape(
        'M-90 10C-110 -60 -40 -96 10 -84C70 -90 116 -40 92 10C100 70 30 96 -14 82C-66 92 -96 56 -90 10Z',
        ['#ffffff', '#f6ede2'],
      ) +
        disc(4, 0, 38, ['#ffd04d', '#f79a2e']) +
        oval(-8, -14, 12, 7, '#ffffff99'),
    ) +
    many(5, (i) =>
      at(
        380 + i * 46,
        700 + (i % 2) * 14,
        1,
        disc(0, 0, 28, ['#ff8f7c', '#e0483f']) + disc(-8, -9, 7, '#ffffff77'),
      ),
    ) +
    put(
      '600 630',
      put('0 0 1 -40, 0 0 1 0, 0 0 1 40', shape('M0 0C-30 -30 -26 -70 0 -84C26 -70 30 -30 0 0Z', '#6cc38a')),
    ) +
    dish(850, 220, 104, ['#8fdccb', '#4fae9f'], ['#fff8ee', '#f0d9bf']) +
    dish(860, 800, 100, ['#fff', '#e6e0d6'], '#fff8ee') +
    many(15, () =>
      disc(
        860 + (random() - 0.5) * 120,
        800 + (random() - 0.5) * 120,
        14,
        random() < 0.5 ? ['#7c8be0', '#4f5cae'] : ['#ff8f86', '#d9434f'],
      ),
    ) +
    put(
      '80 520 1.2',
      box(-9, -40, 18, 250, ['#d6dee0', '#a9b5ba'], 9) +
        put('-22 -150, -7 -150, 8 -150', box(0, 0, 13, 96, '#c4ced2', 6)) +
        shape('M-22 -70H21C21 -30 10 -20 9 -6H-9C-10 -20 -22 -30 -22 -70Z', '#c4ced2'),
    ),

  // Six dumplings circle the middle one at steps of 60 degrees, which also puts neighbours 208
  // apart. At scale 1.8 each is about 187 wide, leaving a gap of roughly 21, and the outer edge at
  // about 302 stays inside the basket's 322. A larger scale or a smaller circle makes them
  // overlap.
  dumplings: () =>
    tabletop(['#d98f74', '#a85c50']) +
    soft(470, 500, 370, 370) +
    disc(460, 480, 360, ['#f0cc94', '#c4935a']) +
    disc(460, 480, 322, ['#fae3b9', '#e6c088']) +
    many(12, (i) => line(`M160 ${205 + i * 50}H760`, '#d9ad74', 5, 0.4)) +
    dumpling(460, 480, 1.9) +
    many(6, (i) =>
      dumpling(460 + Math.cos((i * Math.PI) / 3) * 208, 480 + Math.sin((i * Math.PI) / 3) * 208, 1.8),
    ) +
    dish(870, 840, 100, ['#fff', '#dfe3e3'], ['#7a3f2f', '#4a241f']) +
    many(5, (i) => disc(840 + i * 15, 840 + (i % 2) * 24 - 10, 7, i % 2 ? '#ff8f5c' : '#7fcf8a')) +
    chopsticks(900, 400, 560, -80) +
    steam(300, 340, 200) +
    steam(560, 320, 240),

  // The grapes are set four to a row, with odd rows shifted 17 to fill the gaps; 13 of them give
  // three full rows and one grape in a fourth. They lie 38 apart but are 48 wide, so they overlap
  // as a bunch. The strawberries are one drawing placed three times with different turns.
  fruit: () =>
    tabletop(['#dff3ec', '#a9dccf'], '#ffffff55') +
    dish(500, 520, 350, ['#ffffff', '#d3e3df'], ['#f5fbf9', '#e3efec']) +
    put(
      '360 400 1, 300 560 1',
      soft(8, 14, 92, 90) +
        disc(0, 0, 90, ['#ffc46b', '#f58a2e']) +
        many(9, (i) => disc(-50 + (i % 3) * 46, -40 + Math.floor(i / 3) * 42, 3, '#e07a20')) +
        shape('M0 -50C10 -80 44 -84 60 -70C44 -50 20 -44 0 -50Z', '#5cb872'),
    ) +
    put(
      '580 360',
      soft(8, 14, 96, 96) +
        shape(
          'M0 -66C40 -100 110 -70 96 0C84 70 44 100 0 84C-44 100 -84 70 -96 0C-110 -70 -40 -100 0 -66Z',
          ['#ff8f80', '#d9343f'],
          aslant,
        ) +
        line('M0 -66Q4 -96 20 -108', '#7a4a36', 9) +
        shape('M14 -92C40 -124 74 -116 80 -104C62 -84 34 -80 14 -92Z', '#5cb872') +
        oval(-44, -30, 15, 26, '#ffffff77'),
    ) +
    put(
      '530 660 1.35',
      many(13, (i) =>
        disc(-58 + (i % 4) * 38 + (Math.floor(i / 4) % 2) * 17, -48 + Math.floor(i / 4) * 32, 24, [
          '#b99af0',
          '#6f4fb8',
        ]),
      ) + line('M0 -70Q10 -100 30 -104', '#7a5a46', 8),
    ) +
    put('720 500 1.25 -30, 760 620 1.25 10, 680 720 1.25 50', strawberry) +
    put(
      '100 140 1.1',
      disc(0, 0, 92, ['#fff', '#e3efec']) +
        disc(0, 0, 74, '#fff36e') +
        many(8, (i) => at(0, 0, 1, shape('M0 -10L-22 -62Q0 -74 22 -62Z', '#ffd93d'), i * 45)),
    ),
}
