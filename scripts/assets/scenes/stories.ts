import { type Assets, linearGradient, palette } from '../drawing.ts'
import { dragon, dragonFills, dragonHead } from '../mascot.ts'
import { at, cloud, glint, glow, heart, shadow } from '../scenery.ts'

/** Background for the text of a featured story. */
function paper(colours: string[], mark: string) {
  return {
    width: 252,
    height: 252,
    density: 2,
    lossless: true,
    svg:
      linearGradient('paper', colours) +
      `<rect width="252" height="252" fill="url(#paper)"/>` +
      glow(20, 10, 170, '#ffffff', 0.9) +
      `<path d="M0 214C60 176 120 236 252 168V252H0Z" fill="${mark}" fill-opacity=".22"/>` +
      `<path d="M0 236C80 206 150 250 252 204V252H0Z" fill="${mark}" fill-opacity=".26"/>` +
      [176, 210]
        .map(
          (x) =>
            `<path d="M${x} 52V35C${x} 21 ${x + 8} 14 ${x + 21} 12V21C${x + 15} 23 ${x + 12} 27 ${x + 12} 33H${x + 24}V52Z" fill="${mark}" fill-opacity=".14"/>`,
        )
        .join(''),
  }
}

/** An open box of memories. */
const memoryBox =
  `<defs>${dragonFills}</defs>` +
  glow(100, 96, 98, '#c2f6e8', 0.95) +
  `<ellipse cx="100" cy="181" rx="66" ry="7" fill="#0a7a68" fill-opacity=".13"/>` +
  linearGradient('lid', ['#ffe0a6', '#ffb95e']) +
  linearGradient('front', ['#ffd38c', '#ffab52'], [0, 0, 0.3, 1]) +
  `<path d="M40 116L30 92C28 86 32 82 38 82H162C168 82 172 86 170 92L160 116Z" fill="#c97a2c"/>` +
  at(100, 82, 0.66, dragonHead('happy')) +
  [70, 130]
    .map((x) => `<rect x="${x - 13}" y="105" width="26" height="19" rx="9" fill="#6fe6cb"/>`)
    .join('') +
  `<path d="M38 114H162L156 170C155 176 151 180 145 180H55C49 180 45 176 44 170Z" fill="url(#front)"/>` +
  `<rect x="32" y="110" width="136" height="17" rx="8.5" fill="url(#lid)"/>` +
  heart(100, 152, 28, '#fff', 0.95) +
  glint(34, 52, 9, '#ffc970') +
  glint(168, 44, 11, '#ffc970') +
  glint(150, 18, 6, '#7fe9d0') +
  heart(52, 24, 13, '#ff9f8f', 0.9)

const sofa =
  `<defs>${dragonFills}</defs>` +
  glow(160, 120, 150, '#c9f6ec', 0.9) +
  cloud(52, 62, 0.7, '#fff', 0.9) +
  cloud(274, 76, 0.8, '#fff', 0.9) +
  `<ellipse cx="160" cy="222" rx="126" ry="9" fill="#0a7a68" fill-opacity=".13"/>` +
  linearGradient('back', ['#cfc9ff', '#a59dfb'], [0, 0, 0.2, 1]) +
  linearGradient('seat', ['#ddd8ff', '#b5aeff'], [0, 0, 0, 1]) +
  `<rect x="76" y="204" width="14" height="18" rx="6" fill="#8a80ea"/><rect x="230" y="204" width="14" height="18" rx="6" fill="#8a80ea"/>` +
  `<path d="M66 190V118C66 98 80 88 98 88H222C240 88 254 98 254 118V190Z" fill="url(#back)"/>` +
  at(142, 96, 0.72, dragon('awake')) +
  `<rect x="72" y="170" width="176" height="40" rx="16" fill="url(#seat)"/>` +
  `<path d="M160 174V206" stroke="#a59dfb" stroke-width="3" stroke-linecap="round"/>` +
  [44, 234]
    .map(
      (x, i) => `<rect x="${x}" y="136" width="42" height="76" rx="21" fill="url(#${i ? 'back' : 'seat'})"/>`,
    )
    .join('') +
  shadow(
    `<rect x="206" y="34" width="78" height="48" rx="22" fill="#2a9c86" fill-opacity=".3"/>`,
    6,
    [2, 6],
  ) +
  `<path d="M228 34H262A22 22 0 0 1 284 56A22 22 0 0 1 262 80H226L206 92L211 72A22 22 0 0 1 206 56A22 22 0 0 1 228 34Z" fill="#fff"/>` +
  [228, 245, 262].map((x) => `<circle cx="${x}" cy="57" r="5" fill="${palette.accent}"/>`).join('') +
  glint(98, 44, 9, '#ffc970') +
  heart(62, 112, 13, '#ff9f8f', 0.9)

export const stories: Assets = {
  'common/icon_empty_green.png': { width: 200, height: 200, svg: memoryBox },
  'story/img_default_no_data.png': { width: 320, height: 236, svg: sofa },
  'moment/bg_jinghua_green.png': paper(['#f1fdf9', '#d3f6ec', '#a9ecdb'], '#19b797'),
  'moment/bg_jinghua_blue.png': paper(['#f2f9ff', '#d5eaff', '#aed3fb'], '#3f93e0'),
  'moment/bg_jinghua_yellow.png': paper(['#fffaf0', '#ffedcb', '#ffd79c'], '#f0992e'),
  'moment/img_highlight_story_card_bg.png': {
    width: 702,
    height: 98,
    density: 2,
    lossless: true,
    svg:
      `<clipPath id="card"><path d="M0 0H702V74A24 24 0 0 1 678 98H24A24 24 0 0 1 0 74Z"/></clipPath><g clip-path="url(#card)">` +
      linearGradient('rise', ['#ffffff00', '#d9f8ef99', '#b9f1e3'], [0, 0, 0, 1]) +
      `<rect width="702" height="98" fill="url(#rise)"/>` +
      glow(600, 110, 190, '#ffdf9e', 0.95) +
      glint(650, 26, 10, '#ffb546', 0.9) +
      glint(620, 12, 5, '#ffb546', 0.7) +
      `</g>`,
  },
}
