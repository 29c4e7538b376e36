import '@/kit/stand-ins'
import { expect, test } from 'vitest'
import { files } from '@/kit/files'
import { ALL_PICKED, PICKED } from '@/kit/media'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { runPages } from '@/testing/pages'
import { useUploads } from './use-uploads'

test('of the copies that an earlier run has left those of a draft stay, and so does what is chosen now', async () => {
  const copy = (folder: string) => files.add(folder, new Blob(['a photo']))
  await copy(`${ALL_PICKED}/earlier`)
  const kept = await copy(`${ALL_PICKED}/earlier`)
  const chosen = await copy(PICKED)
  storage.set('MOMENT_EDITOR_DRAFT_PRIVATE', { selectedMedia: [{ url: kept }] } as never)
  await runPages({}, ['pages/home/index'])
  useUploads()
  useUserStore().$patch({ token: 'token' })
  const left = async () => (await files.list(ALL_PICKED)).map(({ path }) => path)
  await expect.poll(left).toHaveLength(2)
  expect((await left()).sort()).toEqual([kept, chosen].sort())
})
