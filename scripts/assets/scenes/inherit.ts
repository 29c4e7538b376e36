/*
 * Composes an evening landscape and several pale cards as SVG strings, mapped to output paths. The
 * landscape stacks sky, computed stars, sun, hills, a tree and a family. The tree and the people
 * are drawn around their own origin with their feet near y 0, so they can be set on a hill by
 * position and scale. Two of the cards share one builder, while the tall one is written out
 * because it needs rounded, clipped corners.
 */
import { type Assets, linearGradient, radialGradient } from '../drawing.ts'
import { at, cloud, glint, glow, heart } from '../scenery.ts'

/** The corner in which the back arrow lies, on screens of any height. */
const BACK_ARROW = { right: 130, bottom: 260 }

/** Evenly scattered stars, the same at every run. None is behind the back arrow. */
function stars(count: number, [width, height]: [number, number]) {
  // The count is an upper limit, as places in the back arrow's corner give an empty string.
  return Array.from({ length: count }, (_, i) => {
    // The remainder wraps x back into the picture: at width 750 the first star is at 566.2, and
    // the second at 1132.3 - 750 = 382.3. Starting from i + 1 keeps the first one out of the
    // corner at 0 0.
    const x = ((i + 1) * 0.754877666 * width) % width
    // Needs a different factor from x, or the stars would line up on diagonals.
    const y = ((i + 1) * 0.569840291 * height) % height
    // Falls from 1 at the top towards 0.2 at the bottom. At y 501.5 of 880 it is about 0.54.
    const dim = 1 - (y / height) * 0.8
    if (x < BACK_ARROW.right && y < BACK_ARROW.bottom) return ''
    // Indexes 0, 8, 16 and so on become glints, the rest dots with a radius of 1.6, 2.5 or 3.4.
    // Both kinds multiply their opacity by dim, so the first glint gets 0.46.
    return i % 8
      ? `<circle cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="${1.6 + (i % 3) * 0.9}" fill="#fff" fill-opacity="${(dim * (0.35 + (i % 4) * 0.14)).toFixed(2)}"/>`
      : glint(Math.round(x), Math.round(y), 9 + (i % 3) * 3, '#eafff9', Math.round(dim * 85) / 100)
  }).join('')
}

/**
 * The crown covers the top of the trunk, and the hearts come last to lie on the crown. The rows
 * are typed as plain number arrays, hence the `!` where heart needs numbers.
 */
const tree =
  `<path d="M-17 4C-8 -30 -8 -70 -34 -118L-22 -124C-12 -106 -6 -92 -3 -78C-2 -100 -2 -120 -4 -150H8C8 -120 9 -100 9 -84C14 -100 20 -112 28 -126L40 -118C20 -80 8 -40 18 4Z" fill="#0a3d45"/>` +
  radialGradient('crown', ['#7be6c5', '#23a891', '#0c6a6a'], [0.28, 0.2, 0.95]) +
  `<path fill="url(#crown)" d="M-96 -110C-130 -130 -128 -178 -92 -186C-96 -232 -40 -256 -10 -232C24 -262 88 -238 84 -192C120 -184 126 -132 92 -112C70 -92 40 -98 26 -108C6 -90 -24 -92 -36 -106C-54 -92 -80 -96 -96 -110Z"/>` +
  [
    [-70, -150, 17],
    [-18, -196, 22],
    [42, -176, 18],
    [74, -138, 15],
    [4, -136, 15],
  ]
    .map(([x, y, size]) => heart(x!, y!, size!, '#ffd9a0', 0.95))
    .join('')

/** Three people watching the sunset, the smallest in the middle. */
const family =
  `<path d="M-30 -34L0 -20L32 -32" fill="none" stroke="#0d414a" stroke-width="9" stroke-linecap="round"/>` +
  [
    { x: -34, height: 56, colour: '#08323c' },
    { x: 0, height: 34, colour: '#14565a' },
    { x: 35, height: 51, colour: '#0d414a' },
  ]
    .map(({ x, height, colour }) => {
      // Body and head both follow from the height. For 56 this is 16.8: the rounded shoulders peak
      // at -56, and the head, centred at -65.2 with radius 13.4, overlaps them by about 4, so no
      // gap shows.
      const half = height * 0.3
      return (
        `<path d="M${x - half} 4V${half - height}A${half} ${half} 0 0 1 ${x + half} ${half - height}V4Z" fill="${colour}"/>` +
        `<circle cx="${x}" cy="${-height - half * 0.55}" r="${half * 0.8}" fill="${colour}"/>`
      )
    })
    .join('')

/**
 * The dusk gradient starts transparent, so the dark sky stays visible above it. The land closes at
 * 1740, which after the shift of -112 is 1628, just past the 1624 edge. Moving it up further needs
 * longer paths.
 */
const evening =
  // Dark down to the last line of the page's white text.
  linearGradient('sky', ['#06323f', '#0b5159', '#137a75'], [0, 0, 0.06, 0.7]) +
  linearGradient('dusk', ['#58b79c00', '#58b79c', '#ffd9a0'], [0, 0.585, 0, 0.73]) +
  `<rect width="750" height="1624" fill="url(#sky)"/><rect width="750" height="1624" fill="url(#dusk)"/>` +
  stars(70, [750, 880]) +
  // High enough to be seen above the button of a short screen.
  at(
    0,
    -112,
    1,
    glow(560, 1250, 290, '#ffe6b8', 0.8) +
      `<circle cx="560" cy="1262" r="74" fill="#fff3d6"/>` +
      cloud(150, 1130, 1.5, '#ffe9cc', 0.28) +
      cloud(650, 1090, 1.1, '#ffe9cc', 0.3) +
      linearGradient('far', ['#5cbfa5', '#2c9485'], [0, 0, 0, 1]) +
      linearGradient('near', ['#1c8579', '#0b5a5c'], [0, 0, 0, 1]) +
      linearGradient('foot', ['#0f6462', '#06323f'], [0, 0, 0, 1]) +
      `<path d="M0 1290C130 1220 260 1250 390 1290C520 1330 640 1270 750 1230V1740H0Z" fill="url(#far)"/>` +
      `<path d="M0 1330C170 1270 330 1300 470 1350C590 1392 680 1370 750 1340V1740H0Z" fill="url(#near)"/>` +
      at(196, 1324, 0.92, tree) +
      at(352, 1322, 0.92, family) +
      `<path d="M0 1420C200 1370 420 1470 750 1400V1740H0Z" fill="url(#foot)"/>`,
  )

/**
 * The glow scales with the width: at 702 it has its centre at 70.2 and a radius of 351. The extra
 * shapes come last, on top, and must not define another `card` id.
 */
function card(width: number, height: number, colours: string[], extra = '') {
  return {
    width,
    height,
    density: 2,
    lossless: true,
    svg:
      linearGradient('card', colours) +
      `<rect width="${width}" height="${height}" fill="url(#card)"/>` +
      glow(width * 0.1, 0, width * 0.5, '#ffffff', 0.8) +
      extra,
  }
}

/**
 * The tall card clips its decoration to the same rounded rectangle it fills, since glows and
 * clouds reach past the edges. Shapes added there belong before the closing `</g>`.
 */
export const inherit: Assets = {
  'inherit/bg_enter_inherit.png': { width: 750, height: 1624, density: 2, lossless: true, svg: evening },
  'inherit/bg_add_inheritor.png': card(
    702,
    200,
    ['#f2fdfa', '#d9f7ef', '#c2f1e5'],
    heart(640, 60, 74, '#ffffff', 0.5) +
      heart(580, 142, 40, '#ffffff', 0.5) +
      glint(520, 56, 12, '#fff', 0.9),
  ),
  'inherit/bg_top_card.png': card(
    702,
    340,
    ['#f4fefb', '#d5f7ee', '#b3efe0'],
    glow(640, 320, 240, '#ffe9c4', 0.6) +
      cloud(610, 330, 2.1, '#fff', 0.55) +
      glint(640, 62, 14, '#fff', 0.95),
  ),
  'inherit/bg_inherit_card.png': {
    width: 622,
    height: 860,
    density: 2,
    lossless: true,
    svg:
      linearGradient('letter', ['#d3f7ee', '#f0fcf9', '#ffffff', '#fffaf0'], [0, 0, 0.12, 1]) +
      `<rect width="622" height="860" rx="40" fill="url(#letter)"/>` +
      `<clipPath id="card"><rect width="622" height="860" rx="40"/></clipPath><g clip-path="url(#card)">` +
      glow(311, 150, 290, '#ffffff', 0.95) +
      glow(560, 860, 330, '#ffe3b0', 0.6) +
      glow(40, 820, 300, '#b9f2e4', 0.7) +
      cloud(70, 250, 1.3, '#fff', 0.85) +
      cloud(560, 210, 1.1, '#fff', 0.8) +
      heart(92, 112, 26, '#ff9f8f', 0.7) +
      heart(520, 330, 18, '#ff9f8f', 0.5) +
      glint(150, 62, 12, '#fff') +
      glint(470, 96, 15, '#fff') +
      `</g>`,
  },
}
