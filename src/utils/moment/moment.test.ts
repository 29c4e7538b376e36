import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { service, startService } from '@/testing/pages'
import { formatCount, getInitialHasMedia, plainContent } from './'
import { buildVideoSnapshotUrl, pictureOfSize, uprightPicture } from './media-address'
import { readMoment } from './records'
import { findSentMoment } from './sent-moment'
import { buildShareStoryData } from './share-story'

test.each([
  [-5, '0'],
  [0, '0'],
  [999, '999'],
  [1000, '1k'],
  [1200, '1.2k'],
  [1050, '1.1k'],
  [1250, '1.3k'],
  [1950, '1.9k'],
  [3750, '3.8k'],
  [9950, '9.9k'],
  [9999, '10.0k'],
  [10_000, '1w'],
  [12_345, '1.2w'],
  [99_999, '10.0w'],
  [125_000, '13w'],
  [1_234_567, '123w'],
])('a count of %j reads %s', (count, text) => expect(formatCount(count)).toBe(text))

test.each([
  ['a < b <i>c</i>\n\n&lt;d&gt;', true, false, 'a < b <i>c</i> &lt;d&gt;'],
  ['  a\n\n b ', true, true, '  a\n\n b '],
  ['“好。”\n\n第二天\nok, 走。\n', true, false, '“好。”第二天 ok, 走。'],
  ['<p>one</p><p>two<br/> three</p>', false, true, 'one\ntwo\nthree'],
  ['<p>one</p><p>two</p>', false, false, 'onetwo'],
  ['a<VIDEO src=x>no\nno</video>b <img src=y>c', false, false, 'a b c'],
  ['&amp;lt; &quot;&#39; &QUOT; &nbsp;x', false, false, '< "\' &QUOT; x'],
])('%j, plain: %s, with breaks: %s, is read as %j', (content, is_plain_content, keepBreaks, text) =>
  expect(plainContent({ content, is_plain_content }, keepBreaks)).toBe(text),
)

const URL = 'https://storage/a.jpg'
test.each([
  [uprightPicture(` "${URL}"`), `${URL}?x-tos-process=image/auto-orient,1`],
  [uprightPicture(`${URL}?v=1`), `${URL}?v=1&x-tos-process=image/auto-orient,1`],
  [
    uprightPicture(`${URL}?x-tos-process=image/resize,l_9`),
    `${URL}?x-tos-process=image/auto-orient,1/resize,l_9`,
  ],
  [uprightPicture(pictureOfSize(URL, 720)), pictureOfSize(URL, 720)],
  [
    pictureOfSize(`${URL}?v=1&x-tos-process=image/x`, 720),
    `${URL}?v=1&x-tos-process=image/auto-orient,1/resize,m_lfit,s_720`,
  ],
  [buildVideoSnapshotUrl(`${URL}?v=1`), `${URL}?v=1&x-tos-process=video/snapshot,t_1000,f_jpg`],
  [buildVideoSnapshotUrl(buildVideoSnapshotUrl(URL)), buildVideoSnapshotUrl(URL)],
  [pictureOfSize(buildVideoSnapshotUrl(URL), 720), buildVideoSnapshotUrl(URL)],
  [buildVideoSnapshotUrl('file:///a.mp4'), ''],
])('the address becomes %s', (address, expected) => expect(address).toBe(expected))

test('for an old moment its media decide how the editor opens', () => {
  const media = { image_urls: ['a'] }
  expect(getInitialHasMedia(readMoment({ init_has_media: false, media }))).toBe(false)
  expect(getInitialHasMedia(readMoment({ media: { videos: [{}] } }))).toBe(true)
  expect(getInitialHasMedia(readMoment())).toBe(false)
})

test('a poster gets text and pictures, and no empty blocks', () => {
  const text = '<b>a</b><video src=x>no</video><video src=x />b<im<img src=y>g src=//foreign/y>'
  expect(buildShareStoryData({ title: 't', text, images: [URL] })).toEqual({
    title: 't',
    content: [
      { type: 'text', value: '<b>a</b>bg src=//foreign/y&gt;' },
      { type: 'image-grid', value: [URL] },
    ],
  })
  expect(buildShareStoryData({ text: '<img src=y>' }).content).toEqual([])
})

test('a moment whose save had no answer is found by its time together with what was written', async () => {
  setActivePinia(createPinia())
  startService()
  const stored = { id: 'old', moment_time: 1_700_000_000, media: { image_urls: ['a'] } }
  service.answers = {
    moments: { moments: [stored, { ...stored, id: 'sent', media: { image_urls: ['b'] } }] },
  }
  const sent = { title: '', content: '', momentTime: stored.moment_time }
  expect(await findSentMoment({ ...sent, media: ['b'] })).toMatchObject({ id: 'sent' })
  expect(await findSentMoment({ ...sent, media: ['c'] })).toBe(false)
  expect(await findSentMoment({ ...sent, media: ['b'], momentTime: sent.momentTime + 1 })).toBe(false)
  service.answers = {}
  expect(await findSentMoment({ ...sent, media: ['b'] })).toBeUndefined()
})
