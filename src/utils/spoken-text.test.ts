import { expect, test } from 'vitest'
import { ref } from 'vue'
import { spokenTextIn } from './spoken-text'

test.each([
  ['nothing', '买菜，明天开会', '买菜，明天开会。', '买菜，'],
  ['typed behind', '买菜，明天开会，带伞', '买菜，明天开会。，带伞', '买菜，，带伞'],
  ['changed them', '买菜，后天开会', '买菜，后天开会。', '买菜，后天开会'],
  ['deleted all', '', '。', ''],
])('late words and a removal, when the user has meanwhile %s', (_, edited, expected, removed) => {
  for (const [last, result] of [
    ['明天开会。', expected],
    ['', removed],
  ] as const) {
    const text = ref('买菜，')
    const { begin, show } = spokenTextIn(text)
    begin()
    show('明田')
    show('明天开会')
    text.value = edited
    show(last)
    expect(text.value).toBe(result)
  }
})
