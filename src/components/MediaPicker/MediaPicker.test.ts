import { beforeAll, expect, test } from 'vitest'
import { defineComponent, h, ref, shallowRef } from 'vue'
import { type Behaviour, controls } from '@/kit/controls'
import { files } from '@/kit/files'
import { PICKED } from '@/kit/media'
import { open, runPages, tap, toasts } from '@/testing/pages'
import MediaPicker from './index.vue'
import type { MediaPickerItem, PickOptions } from './useMediaPicker'

const options = shallowRef<PickOptions>({})
const selected = ref<MediaPickerItem[]>([])
const errors = ref<string[]>([])
const home = defineComponent(() => () => {
  const listeners = {
    'onUpdate:modelValue': (items: MediaPickerItem[]) => (selected.value = items),
    onFail: ({ message }: Error) => errors.value.push(message),
  }
  const button = () => h('button', '添加')
  return h(MediaPicker, { ...options.value, modelValue: selected.value, ...listeners }, button)
})
beforeAll(() => runPages({ home }, ['other']))

/** Returns what the user was told and how the pick failed. */
async function pick(behaviours: Record<string, Behaviour>, own: PickOptions = {}): Promise<string[]> {
  controls.reset()
  controls.forget()
  ;[options.value, selected.value, errors.value] = [own, [], []]
  for (const [name, behaviour] of Object.entries(behaviours)) controls.set(name, behaviour)
  await open('/home')
  tap('添加')
  await expect.poll(() => selected.value.length + errors.value.length).toBe(1)
  return [...toasts(), ...errors.value]
}

const CHOOSE = 'media.chooseMedia'
const REFUSED = {
  'permissions.check': { answer: false },
  'permissions.request': { answer: { granted: [], refused: ['photos'], blocked: [] } },
  'dialogs.showModal': { answer: { confirm: false, cancel: true } },
}
const WITH_CROP: PickOptions = { mediaType: ['image'], crop: { width: 400, height: 400 } }

test.each<[string, Record<string, Behaviour>, string[], PickOptions?]>([
  ['a refused permission', REFUSED, ['Permission denied']],
  ['a cancel', { [CHOOSE]: { fails: 'fail cancel' } }, ['fail cancel']],
  ['a failure', { [CHOOSE]: { fails: 'busy' } }, ['选择文件失败: busy', 'busy']],
  ['a failure before a crop', { [CHOOSE]: { fails: 'busy' } }, ['busy'], WITH_CROP],
])('after %s nothing is selected', async (_, behaviours, messages, own) => {
  expect(await pick(behaviours, own)).toEqual(messages)
})

const PHOTO = { path: `${PICKED}/chosen.jpg`, kind: 'image', width: 2000, height: 1500 }
const LARGE_VIDEO = { ...PHOTO, kind: 'video', size: 201 * 2 ** 20 }

test.each<[string, object, Behaviour, string[], string[]]>([
  ['a large photo', PHOTO, {}, ['1920 × 1440'], []],
  ['a photo that can’t be compressed', PHOTO, { fails: 'no room' }, ['2000 × 1500'], []],
  [
    'a video of 201 MB',
    LARGE_VIDEO,
    {},
    [],
    ['视频过大，建议压缩后上传（最大200MB）', 'No valid files selected'],
  ],
])('of %s only what is selected stays on the phone', async (_, chosen, compression, sizes, messages) => {
  const canvas = new OffscreenCanvas(PHOTO.width, PHOTO.height)
  canvas.getContext('2d')
  await files.write(PHOTO.path, await canvas.convertToBlob({ type: 'image/jpeg' }))
  const told = await pick({ [CHOOSE]: { answer: [chosen] }, 'media.compressImage': compression })
  expect(told).toEqual(messages)
  expect(selected.value.map(({ width, height }) => `${width} × ${height}`)).toEqual(sizes)
  const copies = async () => (await files.list(PICKED)).map(({ path }) => path)
  await expect.poll(copies).toEqual(selected.value.map(({ url }) => url))
  for (const path of await copies()) await files.remove(path)
})
