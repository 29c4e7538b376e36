/*
 * Composes wide page backgrounds and a few header and bar shapes as SVG strings, mapped to output
 * paths. Most of them begin with a full gradient rectangle, then add glows, clouds and stars on
 * top in painting order. The two page headers pass their finished shapes through a mask that makes
 * them run out to nothing at the lower edge. Larger scenes are constants built before the map that
 * refers to them.
 */
import { type Assets, linearGradient, palette } from '../drawing.ts'
import { dragon, dragonFills } from '../mascot.ts'
import { cloud, fadeOut, glint, glow, shadow } from '../scenery.ts'

/**
 * Spread first in an entry, so that later fields win: the auth background ends up with density 3,
 * not 1. Height is missing here and each entry has to give its own.
 */
const broad = { width: 750, density: 1, lossless: true }

/**
 * The lowest layer, so it goes first or it would hide the rest. Its height has to match the
 * picture's, or the bottom stays bare. The id is fixed, which allows one call per picture.
 */
const fill = (height: number, colours: string[], run: [number, number, number, number] = [0, 0, 1, 0.5]) =>
  linearGradient('ground', colours, run) + `<rect width="750" height="${height}" fill="url(#ground)"/>`

/** Soft colour background. */
const aura = {
  width: 750,
  height: 360,
  density: 2,
  lossless: true,
  svg:
    fill(360, ['#f7fefc', '#f3faff', '#f8f6ff']) +
    glow(110, 340, 330, '#a6f2e0', 0.85) +
    glow(390, 400, 320, '#b3dcff', 0.8) +
    glow(670, 330, 320, '#d3cbff', 0.75) +
    glint(632, 70, 14, '#fff') +
    glint(122, 92, 10, '#fff'),
}

/**
 * The three ridges go from far to near and all close at 640, the picture's height. Their gradients
 * only define colours and draw nothing where they stand. Each tree has its foot at the origin, so
 * x and y say where it stands: the one at 700 488 with scale 1.15 reaches 80.5 higher, to 407.5.
 */
const valley =
  fill(640, ['#2bb8a6', '#63d6bd', '#c7f2da', '#ffeccb'], [0, 0, 0.12, 0.95]) +
  glow(90, 40, 400, '#8ff0d8', 0.5) +
  glow(550, 330, 250, '#fff3cf', 0.9) +
  `<circle cx="550" cy="330" r="50" fill="#fffaf0"/>` +
  cloud(170, 210, 1.5, '#fff', 0.35) +
  cloud(640, 160, 1.2, '#fff', 0.3) +
  linearGradient('far', ['#8fdfca', '#b9efdf'], [0, 0, 0, 1]) +
  linearGradient('middle', ['#3fbfa6', '#7fdcc6'], [0, 0, 0, 1]) +
  linearGradient('near', ['#139883', '#35b9a0'], [0, 0, 0, 1]) +
  `<path d="M0 380L110 270Q130 252 150 270L238 352L320 290Q338 276 356 292L470 396L560 350Q580 340 600 350L750 430V640H0Z" fill="url(#far)"/>` +
  `<path d="M0 430C110 372 230 384 350 430C470 476 620 452 750 404V640H0Z" fill="url(#middle)"/>` +
  `<path d="M0 500C150 440 320 520 470 520C590 520 680 492 750 474V640H0Z" fill="url(#near)"/>` +
  [
    [86, 476, 1],
    [128, 470, 0.74],
    [660, 500, 0.9],
    [700, 488, 1.15],
  ]
    .map(
      ([x, y, scale]) =>
        `<path transform="translate(${x} ${y}) scale(${scale})" d="M0 -70C22 -40 24 -12 0 0C-24 -12 -22 -40 0 -70Z" fill="#0d7f6f"/>`,
    )
    .join('')

/** Tab bar outline with a notch for the round button at 650 69. */
const tabBar = 'M-40 40H564.3A22 22 0 0 1 586.2 63.8A64 64 0 1 0 713.8 63.8A22 22 0 0 1 735.7 40H790V155H-40Z'

/**
 * The range given to fadeOut is where the fade starts and ends: the home header is solid down to
 * 130, at 80% near 266 and gone at 520. The tab bar outline is drawn twice, first blurred and 3
 * higher as a shadow, then in white on top. It runs 40 past both sides so that its blurred ends
 * stay out of sight.
 */
export const grounds: Assets = {
  'auth/auth_bg.png': {
    ...broad,
    density: 3,
    height: 1624,
    svg:
      fill(1624, ['#ffffff', '#eefbf8', '#d9f6ee', '#eef9ff'], [0, 0, 0.3, 1]) +
      glow(90, 90, 520, '#ffffff', 0.95) +
      glow(660, 520, 430, '#b9f3e5', 0.55) +
      glow(90, 1260, 460, '#c4e6ff', 0.5) +
      dragonFills +
      glow(375, 560, 300, '#ffffff', 0.9) +
      cloud(375, 700, 2.2, '#fff', 0.95) +
      `<g transform="translate(375 520) scale(1.35)">${dragon('happy')}</g>` +
      glint(560, 430, 20, '#fff') +
      glint(196, 500, 14, '#fff'),
  },
  'header/home_header_bg.png': {
    ...broad,
    height: 520,
    svg: fadeOut(
      fill(520, ['#c4f5e9', '#d2f6ec', '#cdeafd'], [0, 0, 1, 0.4]) +
        glow(100, 0, 380, '#ffffff', 0.8) +
        glow(660, 130, 300, '#a5f0df', 0.6),
      [130, 520],
      520,
    ),
  },
  'me/me_top_bg.png': {
    ...broad,
    height: 720,
    svg: fadeOut(
      fill(720, ['#bff4e7', '#c9f3ea', '#c9e6ff'], [0, 0, 1, 0.5]) +
        glow(90, 20, 430, '#ffffff', 0.75) +
        glow(640, 200, 360, '#9eeedb', 0.6) +
        glow(200, 460, 320, '#fff0d2', 0.5),
      [230, 720],
      720,
    ),
  },
  'personal-home/personal_top_img_bg.png': {
    width: 750,
    height: 640,
    density: 2,
    lossless: true,
    svg: valley,
  },
  'editor-ico/ai_mask_group.png': aura,
  'share/share_top_bg.png': {
    width: 750,
    height: 300,
    density: 2,
    lossless: true,
    svg:
      fill(300, ['#8fe9d5', '#b3efe2', '#cfe9f5'], [0, 0, 1, 0.6]) +
      glow(100, 10, 330, '#ffffff', 0.75) +
      glow(600, 150, 230, '#fff0c9', 0.85) +
      `<circle cx="600" cy="150" r="46" fill="#fff7e0"/>` +
      cloud(170, 172, 1.4, '#fff', 0.75) +
      cloud(436, 118, 1, '#fff', 0.6) +
      linearGradient('far', ['#8fe0cd', '#bdeee2'], [0, 0, 0, 1]) +
      `<path d="M0 214C120 160 250 176 380 214C510 252 640 200 750 176V300H0Z" fill="url(#far)"/>` +
      linearGradient('foot', ['#d2eee900', '#d2eee9'], [0, 0, 0, 1]) +
      `<rect y="190" width="750" height="110" fill="url(#foot)"/>`,
  },
  'share/share_title_bg.png': {
    width: 686,
    height: 180,
    density: 2,
    svg:
      linearGradient('title', ['#e3f9f4', '#ffffff'], [0, 0, 0, 1]) +
      `<path d="M0 180V32A32 32 0 0 1 32 0H654A32 32 0 0 1 686 32V180Z" fill="url(#title)"/>` +
      [566, 612]
        .map(
          (x) =>
            `<path d="M${x} 74V52C${x} 34 ${x + 10} 24 ${x + 28} 22V34C${x + 20} 36 ${x + 16} 42 ${x + 16} 50H${x + 32}V74Z" fill="${palette.accent}" fill-opacity=".22"/>`,
        )
        .join(''),
  },
  'tabbar_bg_concave.png': {
    width: 750,
    height: 155,
    svg:
      shadow(`<path d="${tabBar}" fill="#0a5b4c" fill-opacity=".12"/>`, 10, [0, -3]) +
      `<path d="${tabBar}" fill="#fff"/>`,
  },
}
