// What people keep under lock and key, as they photograph it: flat on the table. Whatever could be read is a line.
import { aslant, box, canvas, disc, faint, line, many, oval, put, ring, shape } from './pictures-parts'

/**
 * The numbers below are laid out for this surface of 1200 by 900: `put` at 600 450 sets the middle
 * of a card on the middle of the table.
 */
const { tabletop } = canvas(1200, 900)

/** A sheet or card with its shadow, its middle at 0 0. */
const sheet = (width: number, height: number, colours: string | string[], radius: number) =>
  faint(0.16, box(-width / 2 + 14, -height / 2 + 20, width, height, '#2a1d18', radius)) +
  box(-width / 2, -height / 2, width, height, colours, radius, aslant)

/** Lines of writing, each as long as the next of `lengths`. */
const writing = (x: number, y: number, lengths: number[], colour: string, gap = 44, height = 14) =>
  lengths.map((length, i) => box(x, y + i * gap, length, height, colour, height / 2)).join('')

/** The picture of a face on a card. */
const portrait = (x: number, y: number, width: number, height: number, coat: string) =>
  box(x, y, width, height, ['#dcebf2', '#b9d5e2'], 10) +
  shape(
    `M${x + width * 0.1} ${y + height}C${x + width * 0.12} ${y + height * 0.68} ${x + width * 0.88} ${y + height * 0.68} ${x + width * 0.9} ${y + height}Z`,
    coat,
  ) +
  box(x + width * 0.42, y + height * 0.54, width * 0.16, height * 0.2, '#f0bd9c', 8) +
  oval(x + width * 0.5, y + height * 0.42, width * 0.24, height * 0.24, '#3a2d2f') +
  oval(x + width * 0.5, y + height * 0.46, width * 0.18, height * 0.18, '#f6c9ab')

/**
 * Drawn round 0 0, so the caller chooses place and tilt. On the contract it sits at 150 236 of a
 * sheet that reaches to 300 and 380, which leaves room for the outer ring of 78.
 */
const seal = (colour: string) =>
  faint(
    0.78,
    ring(0, 0, 78, colour, 7) +
      ring(0, 0, 62, colour, 2) +
      shape('M0 -34L10 -11L34 -10L15 5L22 29L0 15L-22 29L-15 5L-34 -10L-10 -11Z', colour),
  )

/**
 * Each entry is a function, so its markup is built only when asked for. The table comes first,
 * then the sheets from the bottom up, and what lies on a sheet is measured from its middle: the
 * `id-card`, 860 wide, runs from -430 to 430, as do its wavy lines. Its labels and the values
 * beside them share a `gap` of 76 to stay level. The 16 small boxes in `savings-book` step by 19
 * within a group and by 88 between groups, so the last starts at -170 + 264 + 57 = 151, well
 * inside the edge at 210.
 */
export const documents = {
  'id-card': () =>
    tabletop(['#d9b48f', '#bd8c66']) +
    put(
      '600 450 1 -4',
      sheet(860, 540, ['#f3f9fb', '#d4e8ee'], 34) +
        many(9, (i) =>
          line(
            `M-430 ${-200 + i * 50}C-150 ${-260 + i * 54} 120 ${-120 + i * 44} 430 ${-210 + i * 52}`,
            '#7fc4cf',
            2,
            0.35,
          ),
        ) +
        portrait(170, -190, 210, 270, '#5b7a99') +
        writing(-370, -190, [70, 70, 70], '#5f9fc0', 76, 18) +
        writing(-270, -190, [170, 120, 330], '#3d4a52', 76, 20) +
        writing(-270, 30, [380, 250], '#3d4a52', 44, 18) +
        writing(-370, 170, [150], '#5f9fc0', 0, 20) +
        many(18, (i) => box(-190 + i * 31, 168, 19, 24, '#3d4a52', 5)),
    ),

  // The page goes down before the cover, which hides part of its left side. A single length never
  // uses `gap`, hence the 0; a second one would land on top of the first. The last disc repeats
  // the cover's first colour to look like a hole in the gold box, whose middle is at 206 + 22 =
  // 228.
  passport: () =>
    tabletop(['#8fb7b0', '#5f8d8b']) +
    put(
      '690 470 1 9',
      sheet(430, 600, ['#f7f0e4', '#e5d8c2'], 18) + writing(-150, -220, [300, 260, 300, 200], '#c9b79b'),
    ) +
    put(
      '500 440 1 -7',
      sheet(450, 620, ['#8d2f3c', '#5f1c2b'], 22) +
        box(-206, -292, 412, 584, '#ffffff0d', 16) +
        ring(0, -60, 104, '#e8bf6d', 7) +
        ring(0, -60, 84, '#e8bf6d', 3) +
        shape('M0 -122L15 -82L58 -80L24 -54L36 -12L0 -36L-36 -12L-24 -54L-58 -80L-15 -82Z', '#e8bf6d') +
        writing(-120, -230, [240], '#e8bf6d', 0, 20) +
        writing(-90, 100, [180], '#e8bf6d', 0, 24) +
        box(-34, 206, 68, 44, '#e8bf6d', 9) +
        disc(0, 228, 11, '#8d2f3c'),
    ),

  // The lower sheet is turned the other way, so its corners show from under the upper one. The pen
  // is joined last to lie over the paper, its own shadow first. Its barrel ends at 190 and the tip
  // starts at 186, an overlap of 4 that leaves no gap.
  contract: () =>
    tabletop(['#e2c7a4', '#c79c72']) +
    put('560 470 1 4', sheet(600, 760, '#efe6da', 8)) +
    put(
      '600 450 1 -3',
      sheet(600, 760, ['#ffffff', '#f6f1ea'], 8) +
        writing(-130, -316, [260], '#3d4a52', 0, 26) +
        writing(-236, -236, [472, 472, 440, 472, 300], '#b9c1c4', 38, 12) +
        writing(-236, -20, [472, 460, 472, 210], '#b9c1c4', 38, 12) +
        writing(-236, 190, [110], '#7d888c', 0, 14) +
        line('M-236 262C-216 214 -196 270 -176 240S-150 232 -136 256S-96 216 -70 246', '#2d4f8a', 7) +
        put('150 236 1 -12', seal('#d9473f')),
    ) +
    put(
      '1010 560 1 24',
      faint(0.16, box(2, -232, 34, 470, '#2a1d18', 17)) +
        box(-16, -240, 34, 430, ['#2f5872', '#1d3b50'], 15) +
        shape('M-16 186H18L4 238H-2Z', '#e8bf6d') +
        box(-16, -150, 34, 14, '#e8bf6d'),
    ),

  'savings-book': () =>
    tabletop(['#c9d6c3', '#9fb59b']) +
    put(
      '520 450 1 -6',
      sheet(640, 440, ['#c8443f', '#9c2b2f'], 20) +
        box(-290, -190, 580, 380, '#ffffff10', 14) +
        ring(0, -40, 70, '#f3cf86', 8) +
        box(-22, -62, 44, 44, '#f3cf86', 4) +
        writing(-130, 70, [260], '#f3cf86', 0, 26) +
        writing(-90, 124, [180], '#f3cf8699', 0, 14),
    ) +
    put(
      '830 640 1 12',
      sheet(420, 264, ['#3f8f8a', '#1f5f6b'], 24) +
        box(-170, -50, 70, 54, ['#f7dd9a', '#d9a94f'], 10) +
        many(4, (group) => many(4, (i) => box(-170 + group * 88 + i * 19, 36, 12, 18, '#ffffffcc', 3))) +
        writing(-170, 86, [120], '#ffffff88', 0, 12),
    ),
}
