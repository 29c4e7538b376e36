// Controls of the full-screen video, white on the picture.
import { type Assets, palette } from './drawing.ts'
import { glyph, icon } from './icon-styles.ts'

/**
 * Play and pause, like sound and muted, come from this one helper, so a control keeps its size of
 * 56 when its state changes. The two corner pictures differ from it only in their bold weight.
 */
const control = (name: string) => icon(56, glyph(name, palette.white, 'fill'))

export const video: Assets = {
  'video/icon_close_white.png': icon(64, glyph('x', palette.white), 0.72),
  'video/icon_play_white.png': control('play'),
  'video/icon_pause_white.png': control('pause'),
  'video/icon_sound_white.png': control('speaker-high'),
  'video/icon_muted_white.png': control('speaker-slash'),
  'video/icon_turn_white.png': icon(56, glyph('corners-out', palette.white, 'bold')),
  'video/icon_turn_back_white.png': icon(56, glyph('corners-in', palette.white, 'bold')),
}
