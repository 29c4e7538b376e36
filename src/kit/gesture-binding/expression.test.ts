import { expect, test } from 'vitest'
import { parseExpression } from './expression'

test.each([
  ['0.8+(abs(x)>500?1:abs(x)/500)*0.2', 0.9],
  ['1-abs(x)/500*2 - -1', 1],
  ['x<0 ? (t>180 ? 3 : 4) : 5', 4],
  ['easeOutQuad(t, 10, -20, 180)', -5],
  ['easeOutElastic(t+500, 0, 100, 180)', 100],
  ["evaluateColor('#ff0000', '#0000ff', min(t/180, 1))", 'rgb(128 0 128)'],
])('%s', (text, value) => {
  expect(parseExpression(text)({ x: -250, y: 0, t: 90 })).toBe(value)
})

test.each(['', 'x+', '(x', 'x y', 'alert(1)', 'constructor(1)', 'min(1', 'x;y'])(
  '"%s" is refused',
  (text) => {
    expect(() => parseExpression(text)).toThrow(SyntaxError)
  },
)
