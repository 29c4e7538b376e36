/*
 * Pins down how polish treats punctuation and how layOut spaces and breaks paragraphs.
 */
import { expect, it } from 'vitest'
import { layOut, polish } from './writing'

it.each([
  ['今天,去了海边  \n风很大，，浪也大', '今天，去了海边\n风很大，浪也大。'],
  ['版本 1.5, ok?', '版本 1.5, ok?'],
  ['', ''],
])('tidies marks, not words: %j', (text, polished) => expect(polish(text)).toBe(polished))

it('sets paragraphs apart, keeps lists together and breaks long paragraphs behind a sentence', () => {
  // Sixty characters with its mark: two fill the limit of 120 exactly, the third must start a new
  // paragraph.
  const sentence = `${'长'.repeat(59)}。`
  const text = `开头\n\n\n1. 苹果\n2. 梨\n${sentence.repeat(3)}`
  expect(layOut(text)).toBe(`开头\n\n1. 苹果\n2. 梨\n\n${sentence.repeat(2)}\n\n${sentence}`)
  expect(layOut(' \n')).toBe('')
})
