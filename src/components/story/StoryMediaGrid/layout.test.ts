import { expect, test } from 'vitest'
import { type AspectMode, displaySize, outerCorners, type StoryMedia } from './layout'

const photo: StoryMedia = { url: 'a.jpg' }
const video: StoryMedia = { url: 'a.mp4', isVideo: true }

test.each<[string, number, number, StoryMedia, number, AspectMode, number, number]>([
  ['a wide photo', 4000, 3000, photo, 686, 'original', 686, 514],
  ['the same on a card', 4000, 3000, photo, 686, 'constrained', 686, 385],
  ['a portrait video', 1080, 1920, video, 686, 'original', 686, 1219],
  ['the same on a card', 1080, 1920, video, 686, 'constrained', 216, 385],
  ['a screenshot', 1080, 2340, photo, 686, 'original', 300, 650],
  ['the same, loaded smaller', 332, 720, photo, 686, 'original', 300, 650],
  ['the same on a card', 1080, 2340, photo, 686, 'constrained', 216, 385],
  ['a long screenshot', 1080, 5000, photo, 686, 'original', 338, 600],
  ['a long photo', 300, 900, photo, 686, 'original', 338, 600],
  ['the same on a card', 300, 900, photo, 686, 'constrained', 216, 385],
  ['a video of the same size', 300, 900, video, 686, 'original', 686, 1219],
  ['a square', 500, 500, photo, 686, 'original', 300, 300],
  ['the same on a card', 500, 500, photo, 686, 'constrained', 385, 385],
])('%s of %i × %i', (_, width, height, media, fullWidth, mode, displayWidth, displayHeight) =>
  expect(displaySize({ width, height }, media, fullWidth, mode)).toEqual({
    width: displayWidth,
    height: displayHeight,
  }),
)

/** Each cell as four digits, clockwise from the top left: 1 is a round corner. */
test.each([
  [2, 2, '1001 0110'],
  [3, 3, '1001 0000 0110'],
  [4, 2, '1000 0100 0001 0010'],
  [5, 3, '1000 0000 0110 0001 0010'],
  [7, 3, '1000 0000 0100 0000 0000 0010 0011'],
  [9, 3, '1000 0000 0100 0000 0000 0000 0001 0000 0010'],
])('%i pictures in %i columns have round corners only at the outside', (count, columns, corners) => {
  const cells = Array.from({ length: count }, (_, index) => outerCorners(index, count, columns))
  expect(cells.map((cell) => cell.map(Number).join('')).join(' ')).toBe(corners)
})
