import { whileAway } from '../app'
import { KitFailure } from '../controls'
import { displayAddress, files } from '../files'
import { showScreen } from '../screens'
import { encodePicture, measurePicture, readFilm, type Region } from './pictures'

export type MediaKind = 'image' | 'video'

export interface Crop {
  width: number
  height: number
  circle?: boolean
}

export interface ChooserOptions {
  /** 9 when not told. */
  count?: number
  kinds?: MediaKind[]
  source?: 'album' | 'camera'
  /** Lets the person cut each picture to this size. */
  crop?: Crop
}

export interface ChosenFile {
  path: string
  kind: MediaKind
  name: string
  mimeType: string
  size: number
  width: number
  height: number
  /** Of a video, in seconds. */
  duration?: number
  /** Of a video: the path of one of its frames. */
  thumbnail?: string
}

export const PICKED = '_doc/picked'

/** The browser's chooser, which opens only on a tap: where the last one is too long ago, another is asked for. */
export async function openChooser(accept: string, isMultiple: boolean, isCamera = false): Promise<File[]> {
  if (navigator.userActivation?.isActive === false) {
    const isWanted = await showScreen<true>(() => import('../screens/ChooserScreen.vue'), { isCamera })
    if (!isWanted) return []
  }
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept, multiple: isMultiple })
  if (isCamera) input.capture = 'environment'
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })
}

export async function choose(operation: string, options: ChooserOptions): Promise<ChosenFile[]> {
  const { count = 9, kinds = ['image', 'video'], source, crop } = options
  return whileAway(async () => {
    const accept = kinds.map((kind) => `${kind}/*`).join()
    const chosen = await openChooser(accept, count > 1 && source !== 'camera', source === 'camera')
    const fitting = chosen.filter(({ type }) => kinds.some((kind) => type.startsWith(kind))).slice(0, count)
    const kept: ChosenFile[] = []
    for (const file of fitting) {
      const content = crop && file.type.startsWith('image') ? await cut(file, crop) : file
      if (content) kept.push(await keep(content, file.name))
    }
    if (!kept.length) throw new KitFailure(`${operation}:fail cancel`)
    return kept
  })
}

/** Keeps a copy of our own: the original belongs to the album. */
async function keep(content: Blob, name: string): Promise<ChosenFile> {
  const path = await files.add(PICKED, content)
  const file = { path, name, mimeType: content.type, size: content.size }
  if (content.type.startsWith('image')) {
    return {
      ...file,
      kind: 'image',
      ...(await measurePicture(content).catch(() => ({ width: 0, height: 0 }))),
    }
  }
  // A film that this browser cannot show is still one that can be kept.
  const film = await readFilm(await displayAddress(path), true).catch(() => undefined)
  const { duration = 0, width = 0, height = 0, frame } = film ?? {}
  const thumbnail = frame && (await files.add(PICKED, frame))
  return { ...file, kind: 'video', duration, width, height, thumbnail }
}

async function cut(file: File, crop: Crop): Promise<Blob | undefined> {
  const address = URL.createObjectURL(file)
  const region = await showScreen<Region>(() => import('../screens/CropScreen.vue'), { address, crop })
  URL.revokeObjectURL(address)
  return region && encodePicture(file, 0.9, crop, region)
}
