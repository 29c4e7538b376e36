import { type Assets, linearGradient, palette } from '../drawing.ts'
import { at, cloud, fadeOut, glint, glow, shadow } from '../scenery.ts'

const { vault, vaultLight, glint: cyan } = palette

const fills =
  linearGradient('steel', ['#2a7fb5', vaultLight, vault], [0, 0, 0.8, 1]) +
  linearGradient('rim', ['#9fe9f6', '#3a8fc2', '#0c4a76']) +
  linearGradient('glass', ['#ffffff', '#c9f1fa'], [0, 0, 0, 1]) +
  linearGradient('light', ['#a5f4ff', cyan])

const shieldOutline =
  'M0 -100C26 -80 58 -72 84 -72V-6C84 48 44 84 0 104C-44 84 -84 48 -84 -6V-72C-58 -72 -26 -80 0 -100Z'

/** A shield centred at 0 0, 168 wide and 204 high. */
const shield =
  shadow(`<path d="${shieldOutline}" fill="#0a5b8c" fill-opacity=".45"/>`, 12, [4, 16]) +
  `<path d="${shieldOutline}" fill="url(#rim)"/>` +
  `<path d="${shieldOutline}" fill="url(#steel)" transform="scale(.87)"/>` +
  `<path d="M0 -86C-22 -70 -50 -63 -72 -62V-6C-72 42 -38 72 0 90Z" fill="#fff" fill-opacity=".09"/>`

const lock =
  `<path d="M-21 -12V-30A21 21 0 0 1 21 -30V-12" fill="none" stroke="#e2fbff" stroke-width="11" stroke-linecap="round"/>` +
  `<rect x="-37" y="-16" width="74" height="58" rx="15" fill="url(#glass)"/>` +
  `<circle cx="0" cy="8" r="7.5" fill="${vaultLight}"/><path d="M0 10V23" stroke="${vaultLight}" stroke-width="6.5" stroke-linecap="round"/>`

/** A safe with its wheel, centred at 0 0, 230 wide and 214 high. */
const safe =
  shadow(
    `<rect x="-112" y="-100" width="224" height="200" rx="36" fill="#06507f" fill-opacity=".5"/>`,
    12,
    [4, 16],
  ) +
  `<rect x="-84" y="92" width="40" height="22" rx="9" fill="${vault}"/><rect x="44" y="92" width="40" height="22" rx="9" fill="${vault}"/>` +
  `<rect x="-115" y="-102" width="230" height="204" rx="38" fill="url(#rim)"/>` +
  `<rect x="-105" y="-92" width="210" height="184" rx="30" fill="url(#steel)"/>` +
  `<rect x="-86" y="-73" width="172" height="146" rx="20" fill="#fff" fill-opacity=".07" stroke="#7fdcf0" stroke-opacity=".5" stroke-width="3"/>` +
  `<path d="M-105 -62A30 30 0 0 1 -75 -92H-10L-92 40L-105 56Z" fill="#fff" fill-opacity=".07"/>` +
  [0, 45, 90, 135]
    .map(
      (turn) =>
        `<rect x="-56" y="-5" width="112" height="10" rx="5" fill="#c9f1fa" transform="rotate(${turn})"/>`,
    )
    .join('') +
  `<circle r="37" fill="url(#rim)"/><circle r="29" fill="#0a4a74"/><circle r="13" fill="url(#light)"/>` +
  [-36, 36]
    .map((y) => `<rect x="-100" y="${y - 15}" width="12" height="30" rx="6" fill="url(#light)"/>`)
    .join('')

/** Wide circles around a centre. */
function rings(x: number, y: number, colour: string, radii = [150, 235, 330, 435]) {
  return radii
    .map(
      (r, i) =>
        `<circle cx="${x}" cy="${y}" r="${r}" fill="none" stroke="${colour}" stroke-opacity="${0.34 - i * 0.07}" stroke-width="2.5"/>`,
    )
    .join('')
}

function page(foot: string) {
  return (
    linearGradient('page', ['#f4fcff', '#dcf3fb', '#c3e8f6', foot], [0, 0, 0.25, 1]) +
    `<rect width="750" height="1624" fill="url(#page)"/>` +
    glow(90, 60, 560, '#ffffff', 0.95) +
    glow(700, 420, 420, '#9fe6f5', 0.5) +
    glow(60, 1240, 460, '#b3d9ff', 0.5)
  )
}

const note = (x: number, y: number, turn: number, body: string) =>
  at(
    x,
    y,
    1,
    shadow(
      `<rect x="-44" y="-52" width="88" height="104" rx="16" fill="#0a5b8c" fill-opacity=".3"/>`,
      7,
      [3, 9],
    ) + `<rect x="-44" y="-52" width="88" height="104" rx="16" fill="url(#glass)"/>${body}`,
    turn,
  )

const banner =
  fills +
  glow(375, 230, 300, '#8fe3f4', 0.75) +
  rings(375, 222, '#4fb7d6', [150, 205]) +
  cloud(140, 372, 1.5, '#fff', 0.85) +
  cloud(626, 378, 1.7, '#fff', 0.85) +
  note(
    188,
    196,
    -12,
    `<rect x="-30" y="-38" width="60" height="44" rx="9" fill="#9fe6f5"/><path d="M-30 -2L-10 -20L6 -6L16 -14L30 0V-3A9 9 0 0 1 21 6H-21A9 9 0 0 1 -30 -3Z" fill="#3a9cc8"/><path d="M-26 22H26M-26 36H8" stroke="#a9d8e8" stroke-width="7" stroke-linecap="round"/>`,
  ) +
  note(
    566,
    186,
    11,
    `<circle cx="-8" cy="-16" r="15" fill="none" stroke="#ffb546" stroke-width="9"/><path d="M2 -6L24 16M15 7L24 -2" stroke="#ffb546" stroke-width="9" stroke-linecap="round"/><path d="M-26 34H16" stroke="#a9d8e8" stroke-width="7" stroke-linecap="round"/>`,
  ) +
  at(375, 226, 1.16, safe) +
  glint(270, 72, 17, '#fff') +
  glint(508, 84, 12, '#fff') +
  glint(92, 268, 11, '#fff') +
  glint(668, 270, 14, '#fff')

const noPreview =
  fills +
  glow(120, 116, 116, '#a5e6f5', 0.8) +
  shadow(
    `<rect x="62" y="36" width="116" height="150" rx="20" fill="#0a5b8c" fill-opacity=".3"/>`,
    8,
    [3, 10],
  ) +
  `<path d="M82 36H142L178 72V166A20 20 0 0 1 158 186H82A20 20 0 0 1 62 166V56A20 20 0 0 1 82 36Z" fill="url(#glass)"/>` +
  `<path d="M142 36L178 72H154A12 12 0 0 1 142 60Z" fill="#8fd3e8"/>` +
  `<path d="M84 68H118M84 88H104" stroke="#a9d8e8" stroke-width="8" stroke-linecap="round"/>` +
  `<path d="M84 128C98 108 142 108 156 128C142 148 98 148 84 128Z" fill="${vaultLight}"/><circle cx="120" cy="128" r="11" fill="url(#light)"/>` +
  `<path d="M92 156L150 100" stroke="#e6f9fd" stroke-width="15"/><path d="M92 156L150 100" stroke="${vault}" stroke-width="7" stroke-linecap="round"/>` +
  glint(196, 60, 12, '#fff') +
  glint(42, 150, 9, '#fff')

const broad = { width: 750, density: 2, lossless: true }

export const vaultScenes: Assets = {
  'safe-box/description_img_bg_safety.png': {
    ...broad,
    height: 1624,
    svg:
      page('#a9dcef') + rings(375, 330, '#ffffff') + glint(640, 190, 13, '#fff') + glint(96, 520, 10, '#fff'),
  },
  'safe-box/safe_desc_bg_top.png': {
    ...broad,
    height: 1624,
    svg: page('#e6f6fb') + rings(375, 350, '#ffffff'),
  },
  'safe-box/vault_list_top_bg-topbg.png': {
    ...broad,
    height: 480,
    svg: fadeOut(
      linearGradient('top', ['#d3f2fb', '#b5e4f5', '#c6e0fa'], [0, 0, 1, 0.3]) +
        `<rect width="750" height="480" fill="url(#top)"/>` +
        glow(80, 0, 380, '#ffffff', 0.8) +
        rings(650, 70, '#ffffff'),
      [150, 480],
      480,
    ),
  },
  'safe-box/safe_box_start_top.png': { width: 750, height: 440, density: 2, svg: banner },
  'safe-box/description_safety_icon.png': {
    width: 313,
    height: 313,
    svg:
      fills +
      glow(156, 156, 156, '#8fe3f4', 0.85) +
      at(156.5, 152, 1.12, shield + at(0, 4, 1.15, lock)) +
      glint(52, 78, 14, '#fff') +
      glint(268, 226, 11, '#fff') +
      glint(262, 62, 8, '#fff'),
  },
  'safe-box/safe_indicator_bg.png': {
    width: 686,
    height: 80,
    svg:
      linearGradient('row', ['#d3f4fb', '#e6f6fd', '#dcecfd'], [0, 0, 1, 0]) +
      `<rect width="686" height="80" rx="20" fill="url(#row)"/>`,
  },
  'safe-box/safe_box_file_preview.png': { width: 240, height: 220, svg: noPreview },
  'me/me_safe_bg.png': {
    width: 702,
    height: 200,
    density: 2,
    lossless: true,
    svg:
      fills +
      linearGradient('card', ['#0b4f7d', vault, '#013a5e'], [0, 0, 1, 1]) +
      `<rect width="702" height="200" fill="url(#card)"/>` +
      glow(40, -20, 300, '#2a86b8', 0.55) +
      glow(590, 110, 220, cyan, 0.42) +
      rings(588, 112, '#7fe3f4', [105, 160]) +
      at(588, 118, 0.72, safe) +
      glint(486, 52, 10, '#bdf5ff') +
      glint(672, 44, 8, '#bdf5ff') +
      glint(462, 156, 6, '#bdf5ff'),
  },
}
