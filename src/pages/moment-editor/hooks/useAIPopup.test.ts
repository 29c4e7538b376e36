import { expect, test } from 'vitest'
import { nextPiece } from './useAIPopup'

test.each([
  [['ab<b>cd'], ['ab', '<b>', 'cd']],
  [
    ['a<st', 'rong>b'],
    ['a', '<strong>', 'b'],
  ],
  [
    ['1<2，\ud83d', '\udc68好'],
    ['1', '<', '2，', '👨好'],
  ],
  [['完<b'], ['完', '<', 'b']],
])('%j is typed as %j: never half a tag or emoji', (received, typed) => {
  const pieces: string[] = []
  let waiting = ''
  for (const part of [...received, '']) {
    waiting += part
    for (let piece; (piece = nextPiece(waiting, part === '')); waiting = waiting.slice(piece.length))
      pieces.push(piece)
  }
  expect(pieces).toEqual(typed)
})
