// The vault: deep blue, with cyan glints.
import { type Assets, linearGradient, palette } from './drawing.ts'
import { cyan, glyph, icon, tile, tinted, vaultGradient } from './icon-styles.ts'

/**
 * Renamed to blue because the export below takes the name vault.
 */
const { vault: blue, glint, white, grey, text } = palette

const promise = (name: string) =>
  icon(88, tile(glyph(name, white, 'fill'), ['#4fd9ea', '#1b9cc4', '#0f6f9c'], 0.6))
const file = (name: string, colours: string[]) => icon(80, tile(glyph(name, white, 'fill'), colours))
const tool = (name: string) => icon(48, glyph(name, text))
/**
 * Takes the same glyph names as tool at the same size, but filled and in a fixed colour, so an
 * open tool can swap its picture without a shift.
 */
const openTool = (name: string) => icon(48, glyph(name, '#12a5c4', 'fill'))

/**
 * The order makes the layers. The shackle ends at y 116, below the top of the body at 104, so the
 * body has to follow it to hide the ends. Its arc has radius 44, half the distance from 84 to 172.
 * The two gradients need different ids because they share one SVG. The highlight and the keyhole,
 * a circle with a line down to 194, come last to lie on the body.
 */
const lock =
  linearGradient('shackle', ['#7fe3ef', glint, '#1689a8']) +
  `<path d="M84 116V84A44 44 0 0 1 172 84V116" fill="none" stroke="url(#shackle)" stroke-width="24" stroke-linecap="round"/>` +
  linearGradient('body', vaultGradient) +
  `<rect x="44" y="104" width="168" height="132" rx="36" fill="url(#body)"/>` +
  `<path d="M68 150V142A16 16 0 0 1 84 126H104" fill="none" stroke="${white}" stroke-opacity=".35" stroke-width="9" stroke-linecap="round"/>` +
  `<circle cx="128" cy="160" r="17" fill="${glint}"/><path d="M128 164V194" stroke="${glint}" stroke-width="15" stroke-linecap="round"/>`

/**
 * Showing and hiding content use one size and colour, so only the eye changes. The video mark is
 * plain white and needs something darker behind it.
 */
export const vault: Assets = {
  'safe-box/safe_box_password.png': promise('password'),
  'safe-box/safe_box_encrypt.png': promise('lock-key'),
  'safe-box/safe_box_standard.png': promise('seal-check'),
  'safe-box/safe_box_protect.png': promise('shield-check'),
  'safe-box/vault_icon_lock.png': icon(160, lock),
  'safe-box/safe_icon_notice.png': icon(36, glyph('shield-check', '#12a5c4', 'fill')),
  'safe-box/safe_box_right_add.png': icon(48, glyph('plus', blue)),
  'safe-box/safebox_icon_more.png': icon(48, glyph('dots-three', blue, 'bold')),
  'moment/icon_edit_detail.png': icon(48, glyph('pencil-simple-line', blue)),
  'safe-box/safe_box_content_video.png': icon(32, glyph('video-camera', white, 'fill')),
  'safe-box/icon_folder.png': file('file-zip', ['#ffd08a', '#ffab3d']),
  'safe-box/icon_file.png': file('file-text', ['#8fd0ff', '#4aa5f2']),
  'safe-box/safe_content_show.png': icon(40, glyph('eye', grey)),
  'safe-box/safe_content_hide.png': icon(40, glyph('eye-closed', grey)),
  'safe-box/entry_hidden.png': icon(96, tile(glyph('lock-key', white, 'fill'), ['#8fdcea', '#4f9fbd'], 0.5)),
  'safe-box/entry_attachment.png': icon(28, glyph('paperclip', grey)),
  'safe-box/entry_compose.png': icon(48, glyph('note-pencil', '#000000')),

  'safe-box/edit/icon_frame.png': tool('layout'),
  'safe-box/edit/icon_blue_frame.png': openTool('layout'),
  'safe-box/edit/icon_voice.png': tool('microphone'),
  'safe-box/edit/icon_blue_voice.png': openTool('microphone'),
  'safe-box/edit/icon_map.png': icon(36, tinted('map-pin-area', '#12a5c4', cyan)),
}
