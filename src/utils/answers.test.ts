import { expect, test } from 'vitest'
import { flag, listOf, number, optional, record, text, time } from './answers'

const readStory = record({
  id: text,
  likes: number,
  isPublic: flag,
  tags: listOf(record({ id: text })),
  place: optional(record({ name: text })),
})

const empty = { id: '', likes: 0, isPublic: false, tags: [], place: undefined }

test.each([
  ['nothing', undefined, empty],
  ['null', null, empty],
  ['a text', 'broken', empty],
  ['null fields', { id: null, likes: null, tags: null, place: null }, empty],
  [
    'other types',
    { id: 7, likes: '12', tags: [null, { id: 1 }] },
    { ...empty, id: '7', likes: 12, tags: [{ id: '1' }] },
  ],
  ['fields of a newer service', { id: 'a', mood: 'calm' }, { ...empty, id: 'a', mood: 'calm' }],
])('%s', (_, answer, expected) => {
  expect(readStory(answer)).toEqual(expected)
  expect(readStory(expected)).toEqual(expected)
})

const instant = 1_700_000_000
test.each([
  [instant, instant],
  [String(instant), instant],
  [instant * 1000, instant],
  [9_999_999_999, 9_999_999_999],
  [-instant, -instant],
  ['2026-03-17 10:00:00', new Date(2026, 2, 17, 10).getTime() / 1000],
  ['', 0],
  ['someday', 0],
])('the time %j is read as %j', (answer, seconds) => expect(time(answer)).toBe(seconds))
