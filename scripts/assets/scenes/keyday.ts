/*
 * Composes covers for kinds of days, empty and input backgrounds, and small pictures for a guide,
 * all as SVG strings mapped to output paths. Each of the four cover scenes starts from a shared
 * ground and adds its own subject, drawn around an origin and then placed, scaled and perhaps
 * turned. A scene then yields two entries, one in full colour and one paler, both fading out at
 * the bottom. Scenes are built at load, so helpers held in constants have to stand above the code
 * that calls them.
 */
import { type Assets, linearGradient, palette, radialGradient } from '../drawing.ts'
import { dragonFills, dragonHead } from '../mascot.ts'
import { at, cloud, fadeOut, glint, glow, heart, shadow } from '../scenery.ts'

/**
 * Sets the size of both versions of a cover. The numbers 750 and 460 are also written out in the
 * ground, the pale veil and the fade range, so a new size has to be carried over there.
 */
const cover = { width: 750, height: 460 }

/** Background of a cover: calm at the left for text, the picture at the right. */
function ground(colours: string[], light: string) {
  // Has to be the first part of a scene because its rectangle covers the whole picture. The white
  // glow lightens the text side, and the `light` one sits behind the subject. Both may be white,
  // as in the schedule scene: glow takes its id from the colour and puts the opacity on the
  // circle, so the repeated definitions are identical.
  return (
    linearGradient('ground', colours, [0, 0, 1, 0.9]) +
    `<rect width="750" height="460" fill="url(#ground)"/>` +
    glow(90, 40, 420, '#ffffff', 0.75) +
    glow(600, 270, 300, light, 0.7)
  )
}

/**
 * Scatters eight pieces at fixed places, so the picture is the same at each run. The list of
 * colours must not be empty, or the fill would be undefined.
 */
function confetti(colours: string[]) {
  // Each row is x, y and a turn in degrees. The turn has no effect on rows 0, 3 and 6, which
  // become circles.
  const places = [
    [420, 70, 20],
    [506, 88, -30],
    [612, 62, 50],
    [566, 40, 10],
    [500, 232, 70],
    [728, 236, -15],
    [386, 176, 35],
    [618, 158, 80],
  ]
  return places
    .map(([x, y, turn], i) => {
      // Colours repeat in order: with four of them, the fifth piece takes the first colour again.
      const fill = colours[i % colours.length]
      // Taking off 9 and 4, half the bar's size, centres it on its place, so it turns about its
      // own middle. The bar for 506 88 starts at 497 84 and is then turned by -30.
      return i % 3
        ? `<rect x="${x! - 9}" y="${y! - 4}" width="18" height="8" rx="4" fill="${fill}" transform="rotate(${turn} ${x} ${y})" opacity=".85"/>`
        : `<circle cx="${x}" cy="${y}" r="6" fill="${fill}" opacity=".85"/>`
    })
    .join('')
}

/**
 * String, knot and body are painted in that order, so each hides the start of the one before. At
 * size 44 the body ends 51 below the centre, while the knot runs from 47.5 to 55.4, leaving only
 * its lower part in view. The knot takes the last gradient colour to match the body's edge. Give
 * each balloon in a scene its own id.
 */
function balloon(x: number, y: number, size: number, colours: [string, string], id: string) {
  return (
    radialGradient(id, ['#ffffff', ...colours], [0.3, 0.2, 0.95]) +
    `<path d="M${x} ${y + size * 1.2}C${x - 16} ${y + size * 1.8} ${x + 14} ${y + size * 2.2} ${x - 4} ${y + size * 2.9}" fill="none" stroke="#fff" stroke-width="3" opacity=".8"/>` +
    `<path d="M${x - 7} ${y + size * 1.26}L${x} ${y + size * 1.08}L${x + 7} ${y + size * 1.26}Z" fill="${colours[1]}"/>` +
    `<ellipse cx="${x}" cy="${y}" rx="${size}" ry="${size * 1.16}" fill="url(#${id})"/>`
  )
}

/**
 * Built from the plate upwards: lower tier, its icing, upper tier, its icing, then the candles in
 * front. The two tiers share the sponge and cream gradients, so a new colour there changes both.
 */
const cake =
  linearGradient('cream', ['#fffdf8', '#ffe9dc'], [0, 0, 0, 1]) +
  linearGradient('sponge', ['#ffb7a3', '#ff8f80'], [0, 0, 0, 1]) +
  linearGradient('plate', ['#ffffff', '#ffe3da'], [0, 0, 0, 1]) +
  `<ellipse cx="0" cy="96" rx="136" ry="17" fill="#d9685c" opacity=".16"/><ellipse cx="0" cy="86" rx="128" ry="18" fill="url(#plate)"/>` +
  `<path d="M-98 20H98V74C98 88 -98 88 -98 74Z" fill="url(#sponge)"/>` +
  `<path d="M-98 20C-98 6 98 6 98 20V34C98 46 82 47 80 36C78 30 68 30 66 38C64 54 44 54 42 38C40 30 30 30 28 36C26 46 10 46 8 36C6 29 -6 29 -8 38C-10 56 -32 56 -34 38C-36 30 -46 30 -48 36C-50 46 -64 46 -66 36C-68 30 -78 30 -80 38C-82 48 -98 46 -98 34Z" fill="url(#cream)"/>` +
  `<path d="M-62 -36H62V10C62 22 -62 22 -62 10Z" fill="url(#sponge)"/>` +
  `<path d="M-62 -36C-62 -49 62 -49 62 -36V-24C62 -14 48 -14 46 -24C44 -30 36 -30 34 -22C32 -8 16 -8 14 -22C12 -29 2 -29 0 -22C-2 -12 -16 -12 -18 -22C-20 -29 -30 -29 -32 -22C-34 -10 -46 -12 -48 -22C-50 -28 -62 -24 -62 -30Z" fill="url(#cream)"/>` +
  [-32, 0, 32]
    .map((x, i) => {
      // The middle candle is 8 taller. Its height is worked out as -42 - top, giving 46 against 38
      // for the others, so all three end at -42. The flames are placed from top as well and move
      // along with it.
      const top = i === 1 ? -88 : -80
      return (
        `<rect x="${x - 4.5}" y="${top}" width="9" height="${-42 - top}" rx="4" fill="${[palette.accentLight, '#fff', palette.amber][i]}"/>` +
        `<path d="M${x} ${top - 30}C${x + 11} ${top - 16} ${x + 9} ${top - 5} ${x} ${top - 4}C${x - 9} ${top - 5} ${x - 11} ${top - 16} ${x} ${top - 30}Z" fill="#ffb546"/>` +
        `<path d="M${x} ${top - 19}C${x + 5} ${top - 12} ${x + 4} ${top - 6} ${x} ${top - 6}C${x - 4} ${top - 6} ${x - 5} ${top - 12} ${x} ${top - 19}Z" fill="#fff3cf"/>`
      )
    })
    .join('')

/**
 * The warm glow comes just before the cake, so it shines behind the candles and over the confetti
 * and balloons. With scale 1.06 the middle flame's tip is at about 314 - 125 = 189, close to the
 * glow's centre at 180.
 */
const birthday =
  ground(['#fff6ee', '#ffe3d8', '#ffc3b4'], '#ffe2a6') +
  balloon(676, 120, 44, ['#ffc9a6', '#ff9f7a'], 'orange') +
  balloon(452, 150, 34, ['#bdf5e6', '#5fdcc1'], 'mint') +
  confetti([palette.amber, palette.coral, '#5fdcc1', '#fff']) +
  glow(566, 180, 130, '#fff2c4', 0.9) +
  at(566, 314, 1.06, cake)

/**
 * Mirrored about x 0, so placing it takes only the point between the eyes.
 */
const face =
  `<circle cx="-24" cy="0" r="6" fill="#5a54a8"/><circle cx="24" cy="0" r="6" fill="#5a54a8"/>` +
  `<path d="M-13 11Q0 24 13 11" fill="none" stroke="#5a54a8" stroke-width="5.5" stroke-linecap="round"/>` +
  `<ellipse cx="-41" cy="13" rx="9" ry="6" fill="#ff9db0" opacity=".6"/><ellipse cx="41" cy="13" rx="9" ry="6" fill="#ff9db0" opacity=".6"/>`

/**
 * The rainbow is painted before the clouds so that they cover its open ends near y 354. The large
 * cloud gets a gradient reference as its colour, which works because cloud puts the value straight
 * into the fill. glow could not take one, as it builds an id and stops from a plain hex colour.
 * The face follows the large cloud, or it would be hidden.
 */
const mood =
  ground(['#f6f4ff', '#dcdcff', '#b9d4ff'], '#ffe9f3') +
  radialGradient('moon', ['#fffdf2', '#ffe7a8'], [0.3, 0.2, 1]) +
  glow(668, 112, 120, '#fff3c4', 0.8) +
  `<circle cx="668" cy="112" r="52" fill="url(#moon)"/>` +
  `<path d="M396 352C440 190 690 190 734 352" fill="none" stroke="#ffb6c4" stroke-width="15" opacity=".55"/>` +
  `<path d="M414 354C456 212 674 212 716 354" fill="none" stroke="#ffe0a3" stroke-width="15" opacity=".65"/>` +
  `<path d="M432 356C472 234 658 234 698 356" fill="none" stroke="#a9f0df" stroke-width="15" opacity=".75"/>` +
  linearGradient('cloud', ['#ffffff', '#e6e6ff'], [0, 0, 0.2, 1]) +
  `<ellipse cx="562" cy="394" rx="150" ry="13" fill="#6a6fd0" opacity=".14"/>` +
  cloud(562, 384, 2.6, 'url(#cloud)') +
  at(556, 322, 1.05, face) +
  cloud(424, 386, 1.1, '#fff', 0.85) +
  cloud(706, 392, 1.2, '#fff', 0.8) +
  glint(470, 108, 15, '#fff') +
  glint(556, 62, 9, '#fff', 0.9) +
  glint(404, 196, 10, '#fff', 0.85)

/**
 * The window leaves a margin of 14 at the top and sides and 46 at the bottom, like an instant
 * print. The body is clipped to it, so its shapes may run past the window's lower edge at 52, as
 * those ending at 60 do. Photos in one picture need different ids for their clips. The shadow
 * filter is repeated with each photo, but with equal contents.
 */
const photo = (body: string, id: string) =>
  shadow(`<rect x="-78" y="-90" width="156" height="188" rx="12" fill="#a8562c" fill-opacity=".34"/>`) +
  `<rect x="-78" y="-90" width="156" height="188" rx="12" fill="#fffdfa"/>` +
  `<clipPath id="${id}"><rect x="-64" y="-76" width="128" height="128" rx="7"/></clipPath><g clip-path="url(#${id})">${body}</g>`

/**
 * The second photo overlaps the first because it is painted later. The last argument of each `at`
 * call is the turn, 11 and -8 degrees. The shift is applied outside the turn, so each photo leans
 * about its own origin and stays in place. The loose hearts and glints are added outside these
 * groups and keep upright.
 */
const anniversary =
  ground(['#fffaf0', '#ffeccd', '#ffcfa6'], '#fff0f0') +
  at(
    630,
    216,
    1.04,
    photo(
      linearGradient('evening', ['#ffd9b8', '#ff9d8e'], [0, 0, 0, 1]) +
        `<rect x="-64" y="-76" width="128" height="128" fill="url(#evening)"/><circle cx="18" cy="-10" r="24" fill="#fff0c9"/>` +
        `<path d="M-64 22C-20 -6 20 26 64 4V60H-64Z" fill="#e2737a"/><path d="M-64 40C-20 20 30 46 64 28V60H-64Z" fill="#c95a6c"/>`,
      'left',
    ),
    11,
  ) +
  at(
    494,
    242,
    1.12,
    photo(
      linearGradient('spring', ['#d6f7ee', '#8fe5d0'], [0, 0, 0, 1]) +
        `<rect x="-64" y="-76" width="128" height="128" fill="url(#spring)"/>` +
        `<path d="M-52 60C-52 14 2 14 2 60Z" fill="#fff"/><path d="M-4 60C-4 8 54 8 54 60Z" fill="#ffb9a6"/>` +
        `<circle cx="-25" cy="8" r="19" fill="#ffdcc4"/><circle cx="25" cy="2" r="19" fill="#ffdcc4"/>` +
        `<path d="M-45 14C-50 -22 -2 -24 -5 12C-9 2 -16 -2 -22 -4C-28 2 -40 2 -45 14Z" fill="#8a5646"/><path d="M5 2C3 -28 47 -28 45 2C40 -8 20 -4 14 -10C12 -4 8 -2 5 2Z" fill="#4d3833"/>` +
        heart(0, -46, 26, palette.coral),
      'right',
    ),
    -8,
  ) +
  heart(510, 322, 22, palette.coral, 0.8) +
  heart(706, 72, 32, '#ff9f8f', 0.9) +
  heart(412, 92, 22, '#ffb59f', 0.9) +
  glint(560, 66, 14, '#fff') +
  glint(388, 300, 11, '#fff', 0.9)

/**
 * The short dashes with round caps look like a dotted trail. It is drawn first so that the
 * calendar covers its middle and the paper plane its end at 690 96. The calendar's head repeats
 * the sheet's corner radius of 26, so the two outlines meet exactly at the top.
 */
const schedule =
  ground(['#f2fdfa', '#cff5eb', '#a8e6ee'], '#ffffff') +
  `<path d="M398 300C440 400 520 120 690 96" fill="none" stroke="#fff" stroke-width="5" stroke-dasharray="2 15" stroke-linecap="round"/>` +
  at(
    566,
    260,
    1.06,
    linearGradient('sheet', ['#ffffff', '#eafaf6'], [0, 0, 0, 1]) +
      linearGradient('head', ['#4fe0c3', palette.accentDark]) +
      shadow(`<rect x="-108" y="-84" width="216" height="196" rx="26" fill="#0a7a80" fill-opacity=".3"/>`) +
      `<rect x="-108" y="-84" width="216" height="196" rx="26" fill="url(#sheet)"/>` +
      `<path d="M-108 -34V-58A26 26 0 0 1 -82 -84H82A26 26 0 0 1 108 -58V-34Z" fill="url(#head)"/>` +
      [-56, 56]
        .map((x) => `<rect x="${x - 7}" y="-104" width="14" height="38" rx="7" fill="#fff"/>`)
        .join('') +
      [0, 1, 2]
        .flatMap((row) =>
          [0, 1, 2, 3].map((column) => {
            // Picks one day, the third in the second row, which lands at x 24, y 38.
            const chosen = row === 1 && column === 2
            // Four columns at -72, -24, 24 and 72, even about the middle of the sheet.
            const x = -72 + column * 48
            // Rows at -4, 38 and 80, between the head, which ends at -34, and the sheet's edge at
            // 112.
            const y = -4 + row * 42
            // The chosen day gets a larger disc with a tick. The others are plain dots, and the
            // last two of the bottom row are dimmed to 0.45.
            return chosen
              ? `<circle cx="${x}" cy="${y}" r="19" fill="${palette.coral}"/><path d="M${x - 8} ${y}l6 6l11 -12" fill="none" stroke="#fff" stroke-width="5.5" stroke-linecap="round" stroke-linejoin="round"/>`
              : `<circle cx="${x}" cy="${y}" r="10" fill="#bfeee2" opacity="${row === 2 && column > 1 ? 0.45 : 1}"/>`
          }),
        )
        .join(''),
    5,
  ) +
  at(
    706,
    92,
    0.9,
    `<path d="M-52 6L44 -32L12 40L-6 16Z" fill="#fff"/><path d="M44 -32L-6 16L-12 44L2 26Z" fill="#c6ecf2"/><path d="M-52 6L44 -32L-18 10Z" fill="#f3fcfd"/>`,
  )

/** A cover whose bottom fades into the card below. */
function covers(name: string, shapes: string): Assets {
  // First takes the colours down to 55% saturation, then lays a cream veil over the result. The
  // veil is outside the filtered group, so it keeps its own tint. Filters work in linear RGB
  // unless told otherwise, so leaving out the sRGB setting would shift the tones.
  const faded =
    `<filter id="ago" x="0" y="0" width="100%" height="100%" color-interpolation-filters="sRGB"><feColorMatrix type="saturate" values=".55"/></filter>` +
    `<g filter="url(#ago)">${shapes}</g><rect width="750" height="460" fill="#fbf4ea" fill-opacity=".42"/>`
  // The fade wraps everything, the veil included, so both versions end equally transparent. It is
  // solid to 380, at 80% by 408, at 28% by 436 and gone at 460.
  const picture = (svg: string) => ({
    ...cover,
    density: 2,
    lossless: true,
    svg: fadeOut(svg, [380, 460], cover.height),
  })
  // The name becomes part of both paths. Two scenes with the same name would overwrite each other
  // when spread into the map.
  return {
    [`keyday-v3/keyday_card_${name}_bg.png`]: picture(shapes),
    [`keyday-v3/keyday_card_${name}_bg_ago.png`]: picture(faded),
  }
}

/**
 * The second glow is centred on the lower edge, so it moves with the height: at 560 with radius
 * 330 it begins at 230. The height has to be the picture's own.
 */
const wash = (colours: string[], light: string, height: number) =>
  linearGradient('wash', colours, [0, 0, 0.6, 1]) +
  `<rect width="750" height="${height}" fill="url(#wash)"/>` +
  glow(80, 20, 360, '#ffffff', 0.9) +
  glow(680, height, 330, light, 0.55)

/**
 * The microphone background gives its fade range in reverse, 190 to 0, so it is solid below 190
 * and vanishes at the top. In the guide's dragon the tail, body, head and paws follow in painting
 * order, and the paws come late to rest in front of the body. The outline of the confirm shape is
 * 3 wide and centred on a rectangle set in by 2, which leaves 0.5 free at the edge, so it isn't
 * cut off.
 */
export const keyday: Assets = {
  ...covers('SR', birthday),
  ...covers('XQ', mood),
  ...covers('JNR', anniversary),
  ...covers('RC', schedule),
  'keyday-v3/key_day_nodata_bg.png': {
    width: 702,
    height: 560,
    density: 2,
    lossless: true,
    svg:
      wash(['#ffffff', '#f1fcf9', '#e0f8f1'], '#a9f0df', 560) +
      cloud(120, 470, 1.4, '#fff', 0.8) +
      cloud(596, 410, 1.8, '#fff', 0.7),
  },
  'keyday-v3/key_day_nodata_bg_blue.png': {
    width: 702,
    height: 560,
    density: 2,
    lossless: true,
    svg:
      wash(['#ffffff', '#eefafd', '#d9f3f9'], '#9fe4f2', 560) +
      cloud(120, 470, 1.4, '#fff', 0.8) +
      cloud(596, 410, 1.8, '#fff', 0.7),
  },
  'keyday-v3/key_day_voice_input_bg.png': {
    width: 702,
    height: 520,
    density: 2,
    lossless: true,
    svg:
      `<rect width="702" height="520" fill="#fff"/>` +
      glow(60, 0, 420, '#a9f3e2', 0.6) +
      glow(420, -60, 380, '#b9dcff', 0.5) +
      glow(720, 60, 320, '#d8d2ff', 0.6) +
      glint(628, 62, 17, '#fff') +
      glint(584, 96, 9, '#fff', 0.9),
  },
  'keyday-v3/keyday_icon_mic_input_bg.png': {
    width: 750,
    height: 460,
    density: 1,
    lossless: true,
    svg: fadeOut(
      `<rect width="750" height="460" fill="#fff"/>` +
        glow(150, 470, 360, '#a9f3e2', 0.8) +
        glow(620, 480, 360, '#b9dcff', 0.7),
      [190, 0],
      460,
    ),
  },
  'keyday-v3/icon_day_private_nav_bg.png': {
    width: 750,
    height: 200,
    density: 1,
    lossless: true,
    svg: fadeOut(
      linearGradient('nav', ['#c9f2fa', '#b3ebf7', '#d4e9ff'], [0, 0, 1, 0.2]) +
        `<rect width="750" height="200" fill="url(#nav)"/>` +
        glow(60, 0, 300, '#ffffff', 0.6),
      [90, 200],
      200,
    ),
  },

  'keyday-guide/keyday_guide_dragon.png': {
    width: 414,
    height: 120,
    svg:
      `<defs>${dragonFills}</defs>` +
      `<path d="M244 112C296 118 308 96 314 78C319 63 331 62 334 48" fill="none" stroke="#14bd9c" stroke-width="13" stroke-linecap="round"/>` +
      `<path d="M334 52C320 42 322 28 334 18C346 28 348 42 334 52Z" fill="url(#horn)"/>` +
      `<path d="M156 120C156 84 258 84 258 120Z" fill="#14bd9c"/>` +
      at(207, 63, 0.9, dragonHead()) +
      [158, 256]
        .map(
          (x) =>
            `<rect x="${x - 19}" y="95" width="38" height="25" rx="12.5" fill="#6fe6cb"/>` +
            `<path d="M${x - 6} 111V116M${x + 6} 111V116" stroke="#14a98b" stroke-width="3" stroke-linecap="round"/>`,
        )
        .join('') +
      glint(84, 44, 13, '#fff', 0.95) +
      glint(112, 78, 7, '#fff', 0.8) +
      heart(72, 88, 17, '#ff9f8f', 0.95),
  },
  'keyday-guide/keyday_guide_text_bg.png': {
    width: 386,
    height: 106,
    svg:
      linearGradient('bubble', ['#3fdfc0', palette.accent, '#12bfa0']) +
      `<rect width="386" height="106" rx="36" fill="url(#bubble)"/>` +
      `<path d="M30 17Q60 9 110 9" fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round" opacity=".35"/>`,
  },
  'keyday-guide/keyday_guide_confirm_bg.png': {
    width: 148,
    height: 64,
    svg: `<rect x="2" y="2" width="144" height="60" rx="30" fill="#fff" fill-opacity=".16" stroke="#fff" stroke-width="3"/>`,
  },
  'keyday-guide/keyday_guide_vertical_line.png': {
    width: 30,
    height: 137,
    svg:
      `<path d="M15 8V118" stroke="#fff" stroke-width="3.5" stroke-dasharray="0.1 11" stroke-linecap="round"/>` +
      `<circle cx="15" cy="124" r="12" fill="#fff" opacity=".3"/><circle cx="15" cy="124" r="6.5" fill="#fff"/>`,
  },
  'keyday-guide/keyday_guide_lock.png': {
    width: 88,
    height: 88,
    svg:
      `<circle cx="44" cy="44" r="43" fill="#fff" opacity=".28"/>` +
      linearGradient('disc', ['#8ff0e6', palette.private]) +
      `<circle cx="44" cy="44" r="34" fill="url(#disc)"/>` +
      `<path d="M35 41V34.500A9 9 0 0 1 53 34.500V41" fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round"/>` +
      `<rect x="28" y="39" width="32" height="25" rx="7" fill="#fff"/><path d="M44 48V55" stroke="${palette.private}" stroke-width="5" stroke-linecap="round"/>`,
  },
}
