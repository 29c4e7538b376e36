// The user, settings and heirs.
import { type Assets, palette } from './drawing.ts'
import { accentGradient, disc, glyph, icon, mint, tile, tinted, zoomed } from './icon-styles.ts'

const { accent, text, white, amber, danger } = palette

/**
 * Entries share one size, line colour and tint. Logging out is put together separately below
 * because it takes the danger colour and a red tint.
 */
const entry = (name: string) => icon(48, tinted(name, text, mint))
const about = entry('info')

/**
 * The camera picture is layered: first a white circle of radius 128, then the coloured disc zoomed
 * to 0.88, so that a white rim remains around it. In the opposite order the circle would hide the
 * disc.
 */
export const people: Assets = {
  'me/me_setting.png': icon(48, glyph('gear-six', text)),
  'me/me_inherit.png': entry('hand-heart'),
  'me/icon_inheritor_story.png': entry('book-open-user'),
  'me/me_personal.png': entry('house-simple'),
  'me/me_love.png': entry('heart'),
  'me/me_help.png': entry('question'),
  'user_find_icon.png': icon(48, glyph('user-plus', text)),

  'setting/keyday_user.png': entry('user-circle'),
  'setting/usercenter_password.png': entry('lock-key'),
  'setting/usercenter_notice.png': entry('bell'),
  'setting/usercenter_delete_mem.png': entry('broom'),
  'setting/usercenter_check_version.png': entry('arrow-circle-up'),
  'setting/usercenter_about.png': about,
  'setting/setting_login_out.png': icon(48, tinted('sign-out', danger, ['#ffe3e1', '#ffb9b4'])),
  'setting/edit_add_school.png': icon(36, glyph('plus-circle', accent)),
  'setting/edit_authenticated.png': icon(36, glyph('seal-check', accent, 'fill')),
  'setting/edit_unverified.png': icon(36, glyph('seal-warning', amber, 'fill')),
  'setting/usercenter_edit_camera.png': icon(
    48,
    `<circle cx="128" cy="128" r="128" fill="${white}"/>` +
      zoomed(disc(glyph('camera', white, 'fill'), accentGradient, 0.6), 0.88),
  ),
  'setting/icon_selected.png': icon(40, glyph('check-circle', accent, 'fill')),
  'setting/tips.png': icon(32, glyph('lightbulb', amber, 'fill')),
}

const area = (name: string) => icon(56, tinted(name, text, mint))
/**
 * Twice as wide as an area picture, 112 against 56, with a filled white glyph on the gradient
 * instead of a tinted one.
 */
const landing = (name: string) => icon(112, tile(glyph(name, white, 'fill'), accentGradient, 0.62))

/**
 * The tabbar pictures repeat the area drawings: the calendar, the book and the vault each appear
 * under an inherit path and a tabbar path. icons-tabs.ts fills the same folder with the endings
 * _select and _unselect, so the ending _normal keeps the paths apart.
 */
export const heirs: Assets = {
  'inherit/icon_delete_inheritor.png': icon(40, glyph('trash', danger)),
  'inherit/icon_add_white.png': icon(36, glyph('plus', white, 'bold')),
  'inherit/icon_file.png': icon(56, tile(glyph('file-text', white, 'fill'), accentGradient)),
  'inherit/icon_key_date.png': area('calendar-heart'),
  'inherit/icon_safe.png': area('vault'),
  'inherit/icon_story.png': area('book-open-text'),
  'inherit/icon_green_key_day.png': landing('calendar-heart'),
  'inherit/icon_green_safe.png': landing('vault'),
  'inherit/icon_green_story.png': landing('book-open-text'),
  'tabbar/home_tab_varnel_normal.png': area('notepad'),
  'tabbar/home_tab_time_normal.png': area('calendar-heart'),
  'tabbar/home_tab_story_normal.png': area('book-open-text'),
  'tabbar/home_tab_safe_normal.png': area('vault'),
}
