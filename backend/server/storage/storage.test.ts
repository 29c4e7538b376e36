import { expect, it, vi } from 'vitest'
import { draft, startTestServices } from '../../test-services'

const disk = vi.hoisted(() => ({ onWritten: vi.fn<() => Promise<unknown>>() }))
vi.mock('./whole-file', async (load) => {
  const { writeWhole } = await load<typeof import('./whole-file')>()
  return {
    writeWhole: async (...file: Parameters<typeof writeWhole>) => {
      await writeWhole(...file)
      await disk.onWritten()
    },
  }
})

it('leaves a photo to whom it has passed while it was uploaded anew', async () => {
  const services = await startTestServices()
  const [first, second] = [await services.signedIn('13900000001'), await services.signedIn('13900000002')]
  const { url } = await first.upload('a photo')
  const story = draft({ media: { image_urls: [url], videos: [] } })
  const { id = '' } = await first.ask('moment/save', story)
  await second.ask('moment/save', story)

  const uploadAgain = async () => (await first.upload('another', { name: url.split('/').at(-1) })).status
  disk.onWritten.mockImplementationOnce(() => first.ask('moment/delete', { id }))
  expect(await uploadAgain()).toBe(200)
  expect(await uploadAgain()).toBe(403)
  await services.close()
})
