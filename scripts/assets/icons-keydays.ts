// Key days: their types, cards, reminders and voice.
import { type Assets, linearGradient, palette } from './drawing.ts'
import {
  accentGradient,
  cyan,
  disc,
  glyph,
  icon,
  mint,
  privateGradient,
  tile,
  tinted,
} from './icon-styles.ts'

const { accent, text, white, grey, greyLight, amber, danger } = palette
/**
 * Bound on its own line because private is a reserved word in modules and cannot name a
 * destructured constant.
 */
const privateAccent = palette.private

/** A picture and its version for private mode. */
function pair(path: string, draw: (colour: string) => Assets[string]): Assets {
  // Calls draw twice, so only what depends on the colour differs between the two pictures. The
  // path is a bare file name without folder or extension: keyday_icon_add_photo becomes
  // keyday-v3/keyday_icon_add_photo.png and keyday-v3/keyday_icon_add_photo_private.png.
  return {
    [`keyday-v3/${path}.png`]: draw(palette.accentDeep),
    [`keyday-v3/${path}_private.png`]: draw(palette.privateDeep),
  }
}

/**
 * Each key becomes part of two file names below, so renaming one moves its pictures. The satisfies
 * clause keeps the exact keys while checking that every tint has two colours.
 */
const types = {
  birthday: { shape: 'cake', line: '#f0614f', tint: ['#ffe0d8', '#ffb0a2'] },
  date: { shape: 'calendar-heart', line: '#ee8f1c', tint: ['#ffeccb', '#ffcd82'] },
  schedule: { shape: 'calendar-check', line: palette.accentDark, tint: mint },
  emotion: { shape: 'smiley', line: '#6f67f0', tint: ['#e6e4ff', '#bfbaff'] },
} satisfies Record<string, { shape: string; line: string; tint: [string, string] }>

/**
 * The private version keeps only the shape: line and tint give way to the private accent and cyan,
 * so the types differ there by shape alone. Birthday, for instance, gives keyday_icon_birthday.png
 * and keyday_icon_birthday_private.png.
 */
const typeIcons = Object.entries(types).map(([type, { shape, line, tint }]) => ({
  [`keyday-v3/keyday_icon_${type}.png`]: icon(48, tinted(shape, line, tint)),
  [`keyday-v3/keyday_icon_${type}_private.png`]: icon(48, tinted(shape, privateAccent, cyan)),
}))

const reminder = (name: string) => icon(44, tinted(name, palette.accentDark, mint))
const imagesIcon = (colour: string) => icon(28, glyph('image', colour, 'fill'))
const doneIcon = (colour: string) => icon(28, glyph('check-circle', colour, 'fill'))

/**
 * Merges the fixed pictures with the generated ones. A later object silently replaces an equal
 * path of an earlier one, and the duplicate check in index.ts sees only the merged result, so
 * paths must already be unique here. In the picture without a reminder the slash is drawn twice: a
 * white bar 56 wide cuts a gap into the alarm, then a grey one 21 wide leaves 17.5 of that gap on
 * either side.
 */
export const keydays: Assets = Object.assign(
  {
    'keyday_pin_icon.png': icon(36, glyph('push-pin', accent, 'fill')),
    'keyday-v3/keyday_pin_icon.png': icon(44, glyph('push-pin', text)),
    'keyday-v3/icon_day_public.png': icon(
      64,
      disc(glyph('lock-key-open', palette.accentDeep, 'bold'), mint, 0.6),
    ),
    'keyday-v3/icon_day_private.png': icon(64, disc(glyph('lock-key', white, 'fill'), privateGradient, 0.6)),
    'keyday-v3/icon_swap.png': icon(28, glyph('arrows-left-right', text)),
    'keyday-v3/icon_push.png': reminder('bell-ringing'),
    'keyday-v3/icon_clock.png': reminder('alarm'),
    'keyday-v3/icon_massage.png': reminder('chat-circle-dots'),
    'keyday-v3/icon_call.png': reminder('phone-call'),
    'keyday-v3/keyday_reminder.png': icon(36, glyph('alarm', accent)),
    'keyday-v3/keyday_no_reminder.png': icon(
      36,
      glyph('alarm', greyLight) +
        `<path d="M44 40L212 216" stroke="${white}" stroke-width="56"/>` +
        `<path d="M44 40L212 216" stroke="${greyLight}" stroke-width="21" stroke-linecap="round"/>`,
    ),
    'keyday-v3/keyday_ai_analyzing_complete.png': doneIcon(accent),
    'keyday-v3/keyday_ai_analyzing_complete_blue.png': doneIcon(palette.privateBright),
    'keyday-v3/keyday_ai_analyzing_icon.png': icon(
      36,
      linearGradient('turn', [accent, palette.sky, palette.violet]) +
        glyph('circle-notch', 'url(#turn)', 'bold'),
    ),
    'keyday-v3/keyday_ai_pending_icon.png': icon(36, glyph('warning-circle', amber, 'fill')),
    'keyday-v3/keyday_icon_beizhu.png': icon(36, glyph('note', grey)),
    'keyday-v3/keyday_icon_location.png': icon(36, glyph('map-pin', grey)),
    'keyday-v3/keyday_icon_category_edit.png': icon(48, glyph('list', text)),
    'keyday-v3/keyday_icon_delete.png': icon(40, glyph('trash', danger)),
    'keyday-v3/keyday_icon_man_edit.png': icon(
      56,
      tile(glyph('pencil-simple-line', white), accentGradient, 0.64),
    ),
    'keyday-v3/keyday_icon_mic.png': icon(48, glyph('microphone', white, 'fill')),
    'keyday-v3/keyday_icon_voice_recording.png': icon(
      48,
      disc(glyph('waveform', palette.coral, 'bold'), [white, white], 0.68),
    ),
    'keyday-v3/keyday_icon_tu.png': imagesIcon(accent),
    'keyday-v3/keyday_icon_tu_blue.png': imagesIcon(palette.privateBright),
    'keyday-v3/keyday_icon_tu_past.png': imagesIcon(palette.faint),
    'vault/vault_drag_sort.png': icon(40, glyph('equals', greyLight)),
  },
  ...typeIcons,
  pair('keyday_icon_voice_normal', (colour) => icon(40, glyph('microphone', colour, 'fill'))),
  pair('keyday_icon_add_photo', (colour) => icon(48, glyph('camera-plus', colour))),
  pair('keyday_icon_right_check', (colour) => icon(36, glyph('check-circle', colour, 'fill'))),
)
