import { expect, test } from 'vitest'
import { controls } from '@/kit/controls'
import { imageInfo } from '@/kit/media'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { open, runPages, tap, toasts } from '@/testing/pages'
import { buildShareStoryData } from '@/utils/moment/share-story'
import ShareStory from '../ShareStory.vue'
import { posterText, wrapPosterText } from './text'

test.each([
  ['<p>海边<br>的  风</p><p>很&nbsp;大</p>', false, '海边\n的 风\n\n很 大'],
  ['<ul><li>盐</li><li>1 &lt; 2</li></ul>', false, '• 盐\n• 1 < 2'],
  ['1<2，3>1 &amp;\r\n\n\n\n完', true, '1<2，3>1 &amp;\n\n完'],
])('%j, plain: %s, reads %j on a poster', (value, isPlain, text) =>
  expect(posterText({ type: 'text', value, isPlain })).toBe(text),
)

test('lines break between any two characters, and never within an emoji', () => {
  const context = { measureText: (text: string) => ({ width: [...text].length }) as TextMetrics }
  expect(wrapPosterText(context, '海边\n的风👨很大\n\n完', 4)).toEqual(['海边 的', '风👨很大', '完'])
  expect(wrapPosterText(context, '宽', 0)).toEqual(['宽'])
})

const route = 'pages/home/components/storyFeed/ShareStory'
await runPages({ [route]: ShareStory }, ['pages/home/index'])

test("a poster never shows the reader's face beside an author's name", async () => {
  useUserStore().setUserInfo({ avatar: '/static/userhead.png' })
  storage.set('SHARE_STORY_DATA', buildShareStoryData({ userName: '赵一鸣', userAvatar: '' }))
  await open(`/${route}`)
  await expect.poll(() => document.querySelector<HTMLImageElement>('.author img')?.src).toMatch('/logo.png')
})

test('a poster leaves out a photo that is gone, and is as large as its content', async () => {
  const share = async (images: string[], action: string) => {
    storage.set('SHARE_STORY_DATA', buildShareStoryData({ images }))
    await open(`/${route}`)
    await expect.poll(() => document.querySelectorAll('.action:enabled').length).toBe(3)
    controls.forget()
    tap(action)
  }
  const argumentOf = async (operation: string) => {
    const find = () => controls.records('call').find(({ name }) => name === operation)
    await expect.poll(find).toBeDefined()
    return (find()!.detail as unknown[])[0]
  }

  await share(['/static/gone.png'], '保存')
  expect(await imageInfo((await argumentOf('media.saveToAlbum')) as string)).toMatchObject({
    width: 1053,
    height: 720,
  })
  controls.set('share.send', { fails: 'share:fail CANCEL' })
  await share(['/static/logo.png', '/static/gone.png'], '微信好友')
  const { image } = (await argumentOf('share.send')) as { image: string }
  expect((await imageInfo(image)).height).toBe(720 + 3 * (93 + 12))
  await expect.poll(toasts).toContain('已取消分享')
})
