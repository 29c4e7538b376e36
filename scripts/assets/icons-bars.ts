// Icons for navigation bars, rows and ticks, used on many pages.
import { type Assets, palette } from './drawing.ts'
import { disc, glyph, icon, smile } from './icon-styles.ts'

const { accent, accentDeep, text, white, grey, greyLight } = palette

const arrow = (colour: string) => icon(32, glyph('caret-right', colour, 'bold'), 0.84)
const rowArrow = arrow(greyLight)
/** Darker than a button: the tick stands alone, without words. */
const save = icon(56, disc(glyph('check', white, 'bold'), ['#129f83', '#0c8a70']))
const back = (colour: string) => icon(64, glyph('caret-left', colour), 0.72)
const search = (size: number, colour: string) => icon(size, glyph('magnifying-glass', colour), 48 / size)

export const bars: Assets = {
  'common/icon_back.png': back(text),
  'common/icon_back_white.png': back(white),
  'login/login_arrow_left.png': back(text),
  'setting/icon_left.png': back(text),
  'icon_close.png': icon(64, glyph('x', text), 0.72),

  'keyday_edit_done.png': save,
  'setting/usercenter_edit_complete.png': save,
  'story/icon_done.png': save,

  'icon_right.png': rowArrow,
  'setting/icon_right.png': rowArrow,
  'inherit/icon_green_arrow.png': arrow(accent),
  'auth/auth_right_arrow.png': icon(32, glyph('arrow-right', accent, 'bold')),
  'safe-box/safe_box_next.png': arrow(palette.vaultLight),
  'header/icon_select_date.png': icon(28, glyph('caret-down', text, 'fill')),
  'keyday-v3/keyday_icon_down.png': icon(28, glyph('caret-down', grey, 'fill')),
  'story/icon_city_select.png': icon(28, glyph('caret-down', accent, 'fill')),

  'story/icon_search.png': search(48, text),
  'header/icon_green_search.png': search(64, accentDeep),
  'safe-box/vault_search_icon.png': search(48, grey),

  'common/icon_selected_tab.png': smile([palette.accentLight, accent]),

  'common/icon_male.png': icon(32, disc(glyph('gender-male', white, 'bold'), ['#8fd0ff', palette.sky], 0.66)),
  'common/icon_female.png': icon(
    32,
    disc(glyph('gender-female', white, 'bold'), ['#ffb0c0', '#ff7f9c'], 0.66),
  ),

  'common/icon_close.png': icon(40, glyph('x-circle', text, 'fill')),
  'common/icon_warn.png': icon(56, glyph('warning', palette.amber, 'fill')),
}
