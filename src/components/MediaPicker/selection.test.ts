import { expect, test } from 'vitest'
import { admit, type Limits } from './selection'

/** A photo, a video of 200 MB and a larger one. */
const FILES = {
  p: { type: 'image', size: 300 * 2 ** 20 },
  v: { type: 'video', size: 200 * 2 ** 20 },
  V: { type: 'video', size: 200 * 2 ** 20 + 1 },
} as const
const filesOf = (letters: string) => [...letters].map((letter) => FILES[letter as keyof typeof FILES])

test.each<[selected: string, chosen: string, added: string, text?: string, limits?: Partial<Limits>]>([
  // Before the chooser opens.
  ['pppppppp', '', ''],
  ['ppppppppp', '', '', '最多只能选择9张图片'],
  ['v', '', '', '视频只能选择1个且不能与图片混合'],

  ['', 'pp', 'pp'],
  ['ppppppp', 'ppp', 'pp', '最多只能选择9张图片'],
  ['p', 'pp', 'p', undefined, { count: 2 }],
  ['', 'vv', 'v', '最多只能选择1个视频'],
  ['v', 'vv', 'v', '最多只能选择2个视频', { maxVideoCount: 2 }],
  ['', 'pvp', 'v', '视频和图片不能混合选择'],
  ['p', 'v', '', '视频和图片不能混合选择'],
  ['v', 'p', '', '视频和图片不能混合选择', { maxVideoCount: 2 }],
  ['', 'Vv', 'v', '视频过大，建议压缩后上传（最大200MB）'],
  ['pv', 'pvp', 'pv', undefined, { allowMix: true, count: 4 }],
])('to "%s" of "%s" is added "%s"; text: %s %o', (selected, chosen, added, text, changes) => {
  const limits = { count: 9, maxImageCount: 9, maxVideoCount: 1, allowMix: false, ...changes }
  const { admitted, notice } = admit(filesOf(selected), filesOf(chosen), limits)
  expect([admitted, notice]).toEqual([filesOf(added), text])
})
