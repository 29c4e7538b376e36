// Moments and stories: their editor, cards, menus and search.
import { type Assets, linearGradient, palette } from './drawing.ts'
import { accentGradient, disc, glyph, icon, mint, tile, tinted, zoomed } from './icon-styles.ts'

const { accent, text, white, grey, greyLight, amber, danger, love } = palette

/**
 * Has the same size, 36, as the empty circle below, so one can replace the other without moving
 * what stands beside it.
 */
const ticked = icon(36, glyph('check-circle', accent, 'fill'))
const unticked = icon(36, glyph('circle', greyLight))
const meta = (name: string) => icon(36, glyph(name, grey))
const menu = (name: string, colour: string = text) => icon(44, glyph(name, colour))
const option = (name: string) => icon(64, tinted(name, text, mint))
const place = meta('map-pin')
const topic = icon(88, tile(glyph('hash', white, 'bold'), accentGradient))

/**
 * The gradient has to travel in the same string as the glyph that refers to it by the id magic.
 * Two editor pictures use this string, at 48 and 56; the equal ids do not clash, because index.ts
 * renders each picture as an SVG of its own.
 */
const magic =
  linearGradient('magic', ['#10997d', palette.accentDeep, '#2f86d6', palette.violet]) +
  glyph('sparkle', 'url(#magic)', 'fill')

/**
 * Coordinates are centred on 128 128. The ring reaches 118 plus half its stroke of 10, so 123, and
 * stays 5 units inside a square of 256. The triangle runs from 106 to 178, which puts its centre
 * of gravity at 130, close to the middle; its own stroke of 16 rounds the corners.
 */
const playMark =
  `<circle cx="128" cy="128" r="118" fill="#000" fill-opacity=".38" stroke="#fff" stroke-width="10"/>` +
  `<path d="M106 84V172L178 128Z" fill="#fff" stroke="#fff" stroke-width="16" stroke-linejoin="round"/>`

/**
 * The dark disc comes first, since later shapes cover earlier ones. At half opacity it lets the
 * picture beneath show through, yet sets off the white cross on a bright one.
 */
const removeMark =
  `<circle cx="128" cy="128" r="120" fill="#000" fill-opacity=".5"/>` +
  zoomed(glyph('x', white, 'bold'), 0.62)

/**
 * Keys are output paths under public/static. The picture for adding a photo bypasses icon and is
 * drawn directly in a square of 210: its plus runs from 77 to 133 both ways, so its centre is 105.
 */
export const editor: Assets = {
  'editor-ico/ico_light.png': icon(48, magic),
  'editor-ico/icon_ai.png': icon(56, magic),
  'editor-ico/icon_ai_write.png': icon(56, tinted('magic-wand', text, mint)),
  'editor-ico/icon_rs.png': option('paint-brush-broad'),
  'editor-ico/icon_pb.png': option('article'),
  'editor-ico/icon_link2.png': option('link-simple'),
  'editor-ico/icon_pic2.png': option('scan'),
  'editor-ico/icon_pic3.png': option('image'),
  'editor-ico/icon_agree.png': ticked,
  'editor-ico/icon_disagree.png': unticked,
  'editor-ico/icon_delete2.png': icon(96, disc(glyph('x', text), [white, '#eef2f4'])),
  'editor-ico/icon_done1.png': icon(96, disc(glyph('check', white, 'bold'), accentGradient)),
  'editor-ico/icon_cx1.png': icon(96, disc(glyph('arrow-clockwise', text), [white, '#eef2f4'])),
  'editor-ico/icon_locate.png': place,
  'editor-ico/icon_tag.png': meta('tag'),
  'editor-ico/icon_time.png': meta('clock'),
  'editor-ico/icon_topic.png': meta('hash'),
  'editor-ico/icon_pic_delete.png': icon(40, removeMark),
  'editor-ico/loading-white.png': icon(64, glyph('circle-notch', white)),
  'editor-ico/toolbar/icon_daoru.png': icon(56, tinted('tray-arrow-down', text, mint)),
  'editor-ico/toolbar/icon_daoru_act.png': icon(56, glyph('tray-arrow-down', accent, 'fill')),
  'editor-ico/toolbar/icon_yuyin.png': icon(56, tinted('microphone', text, mint)),
  'editor-ico/toolbar/icon_yuyin_act.png': icon(56, glyph('microphone', accent, 'fill')),
  'editor-ico/toolbar/select_story.png': icon(36, glyph('book-open-text', accent)),
  'editor-ico/toolbar/icon_photo_add.png': {
    width: 210,
    height: 210,
    svg:
      `<rect width="210" height="210" fill="#f1f5f6"/>` +
      `<path d="M105 77V133M77 105H133" stroke="${palette.greyLight}" stroke-width="6" stroke-linecap="round"/>`,
  },
}

/**
 * The timeline dot is also drawn directly, in a square of 24: a halo of radius 11 at a fifth of
 * the opacity around a dot of radius 6.
 */
export const cards: Assets = {
  'moment/icon_delete.png': menu('trash', danger),
  'moment/icon_edit.png': menu('pencil-simple-line'),
  'moment/icon_jing.png': menu('crown-simple'),
  'moment/icon_share.png': menu('share-fat'),
  'moment/icon_to_public.png': menu('globe-simple'),
  'story/icon_origin.png': menu('article'),
  'story/icon_report.png': menu('warning-circle'),
  'moment/icon_more_black.png': icon(48, glyph('dots-three', text, 'bold')),
  'moment/icon_more_tab.png': icon(48, glyph('list', text)),
  'moment/icon_gray_private.png': icon(28, glyph('lock-key', grey)),
  'moment/icon_is_public.png': icon(28, glyph('globe-simple', accent)),
  'moment/icon_locate.png': icon(28, glyph('map-pin', grey)),
  'moment/icon_timeline.png': {
    width: 24,
    height: 24,
    svg: `<circle cx="12" cy="12" r="11" fill="${accent}" fill-opacity=".2"/><circle cx="12" cy="12" r="6" fill="${accent}"/>`,
  },
}

/**
 * The size is fixed here, so two states of a button, such as the star, can differ only in colour
 * and weight.
 */
const reaction = (name: string, colour: string, weight: 'regular' | 'fill' = 'regular') =>
  icon(48, glyph(name, colour, weight))

/**
 * The vector 0 0 0 1 makes the gradient of the fire run downwards, with its first colour at the
 * top.
 */
export const stories: Assets = {
  'story/story_love_normal.png': reaction('heart', text),
  'story/story_love_red.png': reaction('heart', love, 'fill'),
  'story/story_chat.png': reaction('chat-circle-dots', text),
  'story/ico_favorites.png': reaction('star', text),
  'story/ico_favorites_act.png': reaction('star', amber, 'fill'),
  'story/story_comment_icon.png': icon(36, glyph('pencil-simple', grey)),
  'story/icon_emoji.png': icon(48, glyph('smiley', grey)),
  'story/icon_keyboard.png': icon(48, glyph('keyboard', grey)),
  'story/icon_emoji_delete.png': icon(56, glyph('backspace', grey)),
  'story/icon_msg.png': icon(48, glyph('bell', text)),
  'story/icon_hot.png': icon(
    32,
    linearGradient('fire', ['#ffc35c', '#ff6a4d'], [0, 0, 0, 1]) + glyph('fire', 'url(#fire)', 'fill'),
  ),
  'story/icon_topic.png': topic,
  'story/icon_play.png': icon(100, playMark),
  'story/flow_person.png': icon(112, disc(glyph('users', white, 'fill'), accentGradient, 0.6)),
  'share/share_download.png': icon(96, disc(glyph('download-simple', white), ['#ffc978', amber])),
  'share/wechat.png': icon(96, disc(glyph('wechat-logo', white, 'fill'), ['#4fd977', '#22b84f'], 0.62)),
  'share/timeline.png': icon(96, disc(glyph('aperture', white), ['#7cc6ff', '#3f9ff0'], 0.62)),
}

const filter = (name: string) => icon(36, glyph(name, text))

/**
 * The spelling of a key is the name of the file. After a renaming the old file stays in
 * public/static, and index.ts then reports it as having no source and sets exit code 1.
 */
export const search: Assets = {
  'search/icon_classification.png': filter('tag'),
  'search/icon_img.png': filter('image'),
  'search/icon_private.png': filter('lock-key'),
  'search/icon_pubilc.png': filter('globe-simple'),
  'search/icon_select.png': icon(48, glyph('faders-horizontal', text)),
  'search/icon_select_three.png': icon(48, glyph('faders-horizontal', accent)),
}
