import { beforeEach, expect, test } from 'vitest'
import { storage } from '@/kit/storage'
import {
  findMomentEditorDraft,
  getMomentEditorDraftKey,
  isWhollySaved,
  type MomentEditorDraft,
  removeMomentEditorDraft,
  writeMomentEditorDraft,
} from './editor-draft'
import { readMoment } from './records'

const draft = (content: string, photos: string[] = []): MomentEditorDraft => ({
  ...{ title: '标题', content, selectedTags: [], selectedTopics: [], locationInfo: null, isFeatured: false },
  ...{ selectedMedia: photos.map((id) => ({ id, type: 'image', url: `file://${id}` })), updatedAt: 1 },
})
const [TEXT, PHOTOS, PUBLIC] = [
  getMomentEditorDraftKey(false),
  getMomentEditorDraftKey(false, true),
  getMomentEditorDraftKey(true),
]
const found = (user: string, isFromPhotos = false, isPublic = false) =>
  findMomentEditorDraft(isPublic, isFromPhotos, user).draft?.content

beforeEach(() => {
  for (const key of storage.keys()) if (key.startsWith('MOMENT_EDITOR')) storage.remove(key)
})

test('each user has a draft for each visibility', () => {
  writeMomentEditorDraft(TEXT, 'lin', draft('private'))
  writeMomentEditorDraft(PUBLIC, 'lin', draft('public'))
  writeMomentEditorDraft(TEXT, 'zhou', draft('his'))
  expect([found('lin'), found('lin', false, true), found('zhou'), found('zhou', false, true)]).toEqual([
    ...['private', 'public', 'his', undefined],
  ])
  writeMomentEditorDraft(TEXT, 'lin', draft('newer'))
  removeMomentEditorDraft(TEXT, 'zhou')
  expect([found('lin'), found('zhou')]).toEqual(['newer', undefined])
})

const [text, textWithPhotos, photos] = [draft('text'), draft('text', ['a']), draft('photos', ['b'])]
test.each([
  ['nothing', {}, TEXT, PHOTOS],
  ['a text', { [TEXT]: text }, TEXT, PHOTOS],
  ['a text with photos', { [TEXT]: textWithPhotos }, TEXT, TEXT],
  ['photos', { [PHOTOS]: photos }, PHOTOS, PHOTOS],
  ['both', { [TEXT]: textWithPhotos, [PHOTOS]: photos }, TEXT, PHOTOS],
])('with %s as drafts, words and photos go on where they belong', (_, drafts, forText, forPhotos) => {
  for (const [key, stored] of Object.entries(drafts)) storage.set(key as typeof TEXT, stored)
  const keyFor = (isFromPhotos: boolean) => findMomentEditorDraft(false, isFromPhotos, 'lin').key
  expect([keyFor(false), keyFor(true)]).toEqual([forText, forPhotos])
})

test('a title alone is no draft, and one without a user belongs to its reader', () => {
  writeMomentEditorDraft(TEXT, 'lin', draft(' '))
  expect(storage.get('MOMENT_EDITOR_DRAFT_PRIVATE')).toBe('')
  storage.set('MOMENT_EDITOR_DRAFT_PRIVATE', draft('old'))
  expect(found('zhou')).toBe('old')
})

test('drafts that an older version kept within each other get their own places, with all words', () => {
  const oldest = { ...draft('first'), title: '' }
  const earlier = { ...draft('second'), earlier: oldest }
  storage.set('MOMENT_EDITOR_DRAFT_PRIVATE', { ...draft('photos', ['a']), userId: 'lin', earlier } as never)
  expect(found('zhou')).toBeUndefined()
  // Twice: the first look moves them.
  for (const _ of [1, 2]) expect([found('lin'), found('lin', true)]).toEqual(['first\nsecond', 'photos'])
})

test('a draft counts as saved only with its tags', () => {
  const family = { id: '7', name: '家人', is_inherit: false }
  const written = { ...draft('text'), selectedTags: [family] }
  const stored = { title: '标题', content: 'text', is_plain_content: true, moment_time: 5, tags: [family] }
  expect(isWhollySaved(written, readMoment(stored))).toBe(true)
  expect(isWhollySaved({ ...written, momentTime: 6 }, readMoment(stored))).toBe(false)
  expect(isWhollySaved(written, readMoment({ ...stored, tags: [] }))).toBe(false)
})
