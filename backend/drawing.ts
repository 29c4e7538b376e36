import { renderAsync } from '@resvg/resvg-js'
import { existsSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Backend } from './backend'
import type { StoredObject } from './records'
import { newId } from './secrets'
import { drawPicture } from './seed/pictures'
import { fileOf } from './storage'

const CLIP = join(import.meta.dirname, 'seed/clip.mp4')

/** Makes the file of a drawn picture, or of the clip, when somebody first looks at it: so the first start stays quick. */
export async function ensureDrawn(backend: Backend, object: StoredObject): Promise<void> {
  const file = fileOf(backend, object.id)
  if (!object.drawing || existsSync(file)) return
  const isFilm = object.mime.startsWith('video/')
  const bytes = isFilm
    ? await readFile(CLIP)
    : (await renderAsync(drawPicture(object.drawing), { font: { loadSystemFonts: false } })).asPng()
  const arriving = `${file}.${newId()}`
  await mkdir(dirname(file), { recursive: true })
  await writeFile(arriving, bytes)
  await rename(arriving, file)
  object.size = bytes.length
}
