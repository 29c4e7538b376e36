/*
 * Builds brand pictures as SVG strings and maps them to output paths with their sizes. The
 * constants are put together once, at load: the mark goes into the logo, and the logo into both
 * the splash screen and its own picture. Small functions make the avatars, greetings and tab
 * titles while the exported map is being built. Within one string, later shapes cover earlier
 * ones, and a gradient is found by its id, so its definition has to travel with the shapes that
 * use it.
 */
import {
  type Assets,
  iconShapes,
  linearGradient,
  palette,
  radialGradient,
  text,
  textWidth,
} from '../drawing.ts'
import { dragon, dragonFills } from '../mascot.ts'
import { at, cloud, glint, glow, heart } from '../scenery.ts'

/** The logo: an m with a short middle stem and a dot below it. */
const mark =
  `<path d="M24 73V43C24 26 44 24 50 40C56 24 76 26 76 43V73M50 40V52" fill="none" stroke="#fff" stroke-width="11.5" stroke-linecap="round" stroke-linejoin="round"/>` +
  `<circle cx="50" cy="70" r="6.5" fill="#ffd27d"/>`

/**
 * Kept apart from the logo because the fingerprint badge fills its circle with the same gradient.
 * A string that uses url(#mark) has to include this one too.
 */
const markGround = radialGradient('mark', ['#5fe9cc', palette.accent, '#0fae90'], [0.2, 0.1, 1.15])

/**
 * Drawn on a 100 by 100 square, so scale 1.92 fills the 192 picture. The faint dark m, 2 lower,
 * comes before the mark to lie under it. It repeats the mark's path, so a change to one has to be
 * made to both.
 */
const logo =
  markGround +
  `<rect width="100" height="100" rx="23" fill="url(#mark)"/>` +
  `<g transform="translate(0 2)" opacity=".16"><path d="M24 73V43C24 26 44 24 50 40C56 24 76 26 76 43V73M50 40V52" fill="none" stroke="#06594a" stroke-width="11.5" stroke-linecap="round" stroke-linejoin="round"/></g>` +
  mark

/**
 * The path is written relative to y. Hills in one picture need different ids, since a shared id
 * would give them the same colours.
 */
function hill(y: number, path: string, colours: [string, string], id: string) {
  return (
    linearGradient(id, colours, [0, 0, 0, 1]) +
    `<path transform="translate(0 ${y})" d="${path}" fill="url(#${id})"/>`
  )
}

/**
 * Painted from back to front. The hill paths run past the lower edge, for example 930 + 760 = 1690
 * against a height of 1624, so no sky shows below them. The logo is 144 wide here, and 303 + 72
 * puts its middle at 375, in line with the centred text.
 */
const splash =
  linearGradient('sky', ['#d9f8f0', '#eefcf8', '#fff9ec', '#fff3e2'], [0, 0, 0.15, 0.75]) +
  `<rect width="750" height="1624" fill="url(#sky)"/>` +
  glow(120, 120, 560, '#ffffff', 0.9) +
  glow(520, 940, 420, '#ffdf9f', 0.75) +
  linearGradient('sun', ['#fff6dc', '#ffd789'], [0, 0, 0.3, 1]) +
  `<circle cx="520" cy="950" r="118" fill="url(#sun)"/>` +
  cloud(150, 800, 1.5, '#fff', 0.75) +
  cloud(640, 735, 1.1, '#fff', 0.6) +
  cloud(330, 905, 0.9, '#fff', 0.55) +
  hill(930, 'M0 110C120 40 220 30 340 90C470 150 600 60 750 20V760H0Z', ['#c4f3e7', '#e4faf4'], 'far') +
  hill(1020, 'M0 50C150 -20 300 30 430 90C560 140 660 110 750 80V660H0Z', ['#93e8d5', '#c9f5ea'], 'middle') +
  hill(1110, 'M0 120C140 60 330 30 520 80C620 105 700 100 750 90V560H0Z', ['#5fdcc1', '#aef0e0'], 'near') +
  hill(1290, 'M0 70C200 10 420 90 750 20V400H0Z', ['#bdf3e6', '#e9fbf7'], 'foot') +
  `<defs>${dragonFills}</defs>` +
  `<ellipse cx="262" cy="1180" rx="92" ry="12" fill="#1c9c83" opacity=".25"/>` +
  at(250, 1062, 1.04, dragon()) +
  heart(392, 1000, 30, palette.coral, 0.85) +
  heart(428, 950, 18, palette.coral, 0.55) +
  at(303, 330, 1.44, logo) +
  text('Mivra', { x: 375, y: 578, size: 82, anchor: 'middle' }) +
  text('人生值得被认真记录', { x: 375, y: 644, size: 32, fill: '#4d7a72', anchor: 'middle', spacing: 5 })

/** Default avatar. */
function defaultAvatar(light: string, ground: string, skin: string, clothes: string) {
  // The round clip cuts off the shoulders, which reach down to 206, and leaves the corners
  // transparent. The ids are fixed, so use this once per picture.
  return (
    radialGradient('ground', [light, ground], [0.25, 0.15, 1]) +
    `<clipPath id="round"><circle cx="100" cy="100" r="100"/></clipPath><g clip-path="url(#round)">` +
    `<rect width="200" height="200" fill="url(#ground)"/>` +
    linearGradient('clothes', ['#ffffff', clothes], [0, 0, 0.4, 1]) +
    `<path d="M28 206C28 152 60 132 100 132C140 132 172 152 172 206Z" fill="url(#clothes)"/>` +
    linearGradient('skin', ['#ffffff', skin], [0, 0, 0.6, 1]) +
    `<circle cx="100" cy="86" r="42" fill="url(#skin)"/>` +
    `<path d="M85 94Q100 108 115 94" fill="none" stroke="${ground}" stroke-width="5.5" stroke-linecap="round"/>` +
    `<circle cx="86" cy="79" r="4.5" fill="${ground}"/><circle cx="114" cy="79" r="4.5" fill="${ground}"/></g>`
  )
}

function greeting(words: string, height: number, size: number, name = '') {
  // Without a name this is an empty string, not 0. The sum below therefore uses `gap || 0`, as
  // adding a string would join text instead of adding numbers.
  const gap = name && size * 0.28
  // The picture is as wide as its text plus 4, rounded up, with the words starting at 2. The name
  // starts after the same 0.28 gap that the width counts, so change both together.
  const width = textWidth(words, size)
  return {
    width: Math.ceil(width + (gap || 0) + (name ? textWidth(name, size) : 0) + 4),
    height,
    svg:
      text(words, { x: 2, y: height * 0.5 + size * 0.36, size }) +
      (name
        ? linearGradient('name', ['#2fdcb9', palette.accentDark]) +
          text(name, { x: 2 + width + size * 0.28, y: height * 0.5 + size * 0.36, size, fill: 'url(#name)' })
        : ''),
  }
}

/** The title of a tab, underlined with a marker. */
function tabTitle(words: string) {
  // The marker follows the measured text: at a width of 72 the words span 44 to 116 and the marker
  // 42 to 120. Words wider than 152 would push it out of the 160 picture.
  const width = textWidth(words, 36)
  return {
    width: 160,
    height: 44,
    svg:
      linearGradient('marker', ['#19d1acb3', '#7ff0d633'], [0, 0, 1, 0]) +
      `<rect x="${80 - width / 2 - 2}" y="29" width="${width + 6}" height="11" rx="5.5" fill="url(#marker)"/>` +
      text(words, { x: 80, y: 35.5, size: 36, anchor: 'middle' }),
  }
}

/**
 * The fingerprint is scaled from 256 to 58, which with 19 on both sides makes 96. In the update
 * picture the white gradient comes last so that it also fades the dragon's lower part.
 */
export const brand: Assets = {
  'splash.png': { width: 750, height: 1624, lossless: true, svg: splash },
  'logo.png': { width: 192, height: 192, svg: at(0, 0, 1.92, logo) },
  'userhead.png': { width: 200, height: 200, svg: defaultAvatar('#a9f3e2', '#28cfae', '#e2faf4', '#bdf2e5') },
  'default_avatar.png': {
    width: 200,
    height: 200,
    svg: defaultAvatar('#bfe6ff', '#5cb8ff', '#e8f5ff', '#cbe8ff'),
  },
  'common/avatar.png': {
    width: 200,
    height: 200,
    svg: defaultAvatar('#d9d4ff', '#9a93ff', '#f0eeff', '#dcd9ff'),
  },
  'auth_fingerprint.png': {
    width: 96,
    height: 96,
    svg:
      markGround +
      `<circle cx="48" cy="48" r="48" fill="url(#mark)"/>` +
      at(19, 19, 58 / 256, `<g fill="#fff">${iconShapes('fingerprint', 'bold')}</g>`),
  },
  'login/login_phone_hello.png': greeting('你好，', 60, 50),
  'login/login_phone_welcome.png': greeting('欢迎来到', 56, 46, 'Mivra'),
  'header/story_page_title.png': tabTitle('故事'),
  'header/key_day_page_title.png': tabTitle('重要日子'),
  'update/app_update_title.png': {
    width: 220,
    height: 76,
    svg: text('发现新版本', { x: 2, y: 50, size: 42, fill: '#0b5a4c' }),
  },
  'update/img_bg_update.png': {
    width: 622,
    height: 314,
    density: 2,
    svg:
      linearGradient('top', ['#c9f8ec', '#8feed8', '#5fe0c4'], [0, 0, 1, 0.6]) +
      `<path d="M0 314V32A32 32 0 0 1 32 0H590A32 32 0 0 1 622 32V314Z" fill="url(#top)"/>` +
      `<defs>${dragonFills}</defs>` +
      cloud(560, 150, 1.2, '#fff', 0.55) +
      cloud(330, 128, 0.8, '#fff', 0.4) +
      glint(405, 40, 12, '#fff', 0.9) +
      glint(588, 56, 9, '#fff', 0.8) +
      at(492, 74, 0.98, dragon('happy')) +
      linearGradient('foot', ['#ffffff00', '#ffffff'], [0, 0, 0, 1]) +
      `<rect y="174" width="622" height="140" fill="url(#foot)"/>`,
  },
}
