import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { renderAsync } from '@resvg/resvg-js'
import type { Backend } from '../../records/backend'
import type { StoredObject } from '../../records/records'
import { writePaper } from '../../seed/papers'
import { drawPicture } from '../../seed/pictures'
import { writeWhole } from './whole-file'

const CLIP = join(import.meta.dirname, '../../seed/clip.mp4')

const drawPng = async (name: string) =>
  (await renderAsync(drawPicture(name), { font: { loadSystemFonts: false } })).asPng()

/** What a thing of the seed is made by: photos are painted, papers written. */
const makers = {
  image: drawPng,
  video: () => readFile(CLIP),
  application: async (name: string) => writePaper(name),
}

/** Makes the file of such a thing when somebody first looks at it: so the first start stays quick. */
export async function ensureDrawn(backend: Backend, object: StoredObject): Promise<void> {
  const file = backend.store.fileOf(object.id)
  if (!object.drawing || existsSync(file)) return
  const kind = object.mime.split('/')[0] as keyof typeof makers
  const bytes = await makers[kind](object.drawing)
  await writeWhole(file, (arriving) => writeFile(arriving, bytes))
  const { store, state } = backend
  // It may have been deleted meanwhile.
  if (state.objects.has(object.id))
    store.keep(() => state.objects.change(object.id, { size: bytes.length }), true)
}
