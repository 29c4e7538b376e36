import { beforeEach, expect, test } from 'vitest'
import { storage } from '@/kit/storage'
import {
  isWhollySaved,
  type MomentEditorDraft,
  readMomentEditorDraft,
  removeMomentEditorDraft,
  withEarlier,
  writeMomentEditorDraft,
} from './editor-draft'
import { readMoment } from './records'

const draft = (content: string): MomentEditorDraft => ({
  ...{ title: '标题', content, selectedTags: [], selectedTopics: [], locationInfo: null, isFeatured: false },
  ...{ selectedMedia: [], updatedAt: 1 },
})
const contentOf = (user: string, isPublic = false) => readMomentEditorDraft(isPublic, user)?.content

beforeEach(() => {
  for (const key of storage.keys()) if (key.startsWith('MOMENT_EDITOR')) storage.remove(key)
})

test('each user has a draft for each visibility', () => {
  writeMomentEditorDraft(false, 'lin', draft('private'))
  writeMomentEditorDraft(true, 'lin', draft('public'))
  writeMomentEditorDraft(false, 'zhou', draft('his'))
  expect([contentOf('lin'), contentOf('lin', true), contentOf('zhou'), contentOf('zhou', true)]).toEqual([
    ...['private', 'public', 'his', undefined],
  ])
  writeMomentEditorDraft(false, 'lin', draft('newer'))
  removeMomentEditorDraft(false, 'zhou')
  expect([contentOf('lin'), contentOf('zhou')]).toEqual(['newer', undefined])
})

test('a title alone is no draft, and one without a user belongs to its reader', () => {
  writeMomentEditorDraft(false, 'lin', draft(' '))
  expect(storage.get('MOMENT_EDITOR_DRAFT_PRIVATE')).toBe('')
  storage.set('MOMENT_EDITOR_DRAFT_PRIVATE', draft('old'))
  expect(contentOf('zhou')).toBe('old')
})

test('a draft joins what an earlier one held, and counts as saved only with its tags', () => {
  const family = { id: '7', name: '家人', is_inherit: false }
  const earlier = { ...draft('first'), selectedTags: [family], momentTime: 5 }
  const whole = withEarlier({ ...draft('second'), title: '', earlier })
  expect(whole).toMatchObject({
    title: '标题',
    content: 'first\nsecond',
    selectedTags: [family],
    momentTime: 5,
  })
  const stored = {
    title: '标题',
    content: 'first\nsecond',
    moment_time: 5,
    tags: [{ id: '7', name: '家人' }],
  }
  expect(isWhollySaved(whole, readMoment(stored))).toBe(true)
  expect(isWhollySaved(whole, readMoment({ ...stored, tags: [] }))).toBe(false)
})
