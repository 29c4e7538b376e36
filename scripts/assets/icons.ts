/*
 * Draws one filled heart in coral, scaled from 256 units to 48.
 */
import { iconShapes, palette, type Assets } from './kit.ts'

export const icons: Assets = {
  'story/story_love_red.png': {
    width: 48,
    height: 48,
    svg: `<g fill="${palette.coral}" transform="scale(${48 / 256})">${iconShapes('heart', 'fill')}</g>`,
  },
}
