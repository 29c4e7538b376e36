import { renderAsync } from '@resvg/resvg-js'
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Backend } from './backend'
import type { StoredObject } from './records'
import { writePaper } from './seed/papers'
import { drawPicture } from './seed/pictures'
import { fileOf } from './storage'
import { writeWhole } from './whole-file'

const CLIP = join(import.meta.dirname, 'seed/clip.mp4')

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
  const file = fileOf(backend, object.id)
  if (!object.drawing || existsSync(file)) return
  const kind = object.mime.split('/')[0] as keyof typeof makers
  const bytes = await makers[kind](object.drawing)
  await writeWhole(file, (arriving) => writeFile(arriving, bytes))
  object.size = bytes.length
}
