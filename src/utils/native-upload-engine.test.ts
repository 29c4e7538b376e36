import { expect, test } from 'vitest'
import { files } from '@/kit/files'
import { createTasksFromUris } from './native-upload-engine'

test("the engine of the phone's shell can load a file that the app has made itself", async () => {
  const loaded: string[] = []
  window.mivraShell = {
    plugins: {
      'native-upload-engine': {
        async createTasksFromUris(request, answer) {
          const { uris } = JSON.parse(request) as { uris: { uri: string }[] }
          for (const { uri } of uris)
            loaded.push(uri.startsWith('blob:') ? await (await fetch(uri)).text() : uri)
          answer({ success: true, tasks: [] })
        },
      },
    },
  }
  const own = await files.add('_doc', new File(['dear you'], 'letter.txt'))
  const uris = [own, 'file:///storage/1.jpg'].map((uri) => ({ uri, clientTaskId: uri }))
  await createTasksFromUris({ uris })
  expect(loaded).toEqual(['dear you', 'file:///storage/1.jpg'])
})
