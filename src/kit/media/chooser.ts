import type { Crop, MediaKind } from '@contract/shell'
import { whileAppHidden } from '../app'
import { KitFailure } from '../controls'
import { displayAddress, files } from '../files'
import { showScreen } from '../screens'
import { platform } from '../system'
import { encodePicture, measurePicture, readVideo, type Region } from './pictures'

export interface ChooserOptions {
  /** 9 by default. */
  count?: number
  kinds?: MediaKind[]
  source?: 'album' | 'camera'
  /** Lets the user crop each picture to this size. */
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
  /** Path of a picture from the video. */
  cover?: string
}

/** Copies of all that was chosen, also in earlier runs. */
export const ALL_PICKED = '_doc/picked'
export const PICKED = `${ALL_PICKED}/${crypto.randomUUID()}`

/** A slow phone may need as long until its chooser covers the page, in ms. On iOS it opens within the page, at once. */
const openingTime = () => (platform() === 'ios' ? 1000 : 5000)
/**
 * Whether the browser tells that a chooser was cancelled. Chrome does since 113, and has `popover` since 114; iOS does
 * since 16.4, and has `fromAsync` since then.
 */
const reportsCancel = () => 'popover' in HTMLElement.prototype || 'fromAsync' in Array

/**
 * Opens the browser's file chooser. Browsers open it only right after a tap; otherwise a button asks for one. On iOS a
 * `click` opens nothing, and says nothing, once the app has loaded something since the tap; `showPicker` does, since 16.
 */
export async function openChooser(accept: string, isMultiple: boolean, isCamera = false): Promise<File[]> {
  const hasShowPicker = 'showPicker' in HTMLInputElement.prototype
  if (navigator.userActivation?.isActive === false || !hasShowPicker) {
    const isWanted = await showScreen<true>(() => import('../screens/ChooserScreen.vue'), { isCamera })
    if (!isWanted) return []
  }
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept, multiple: isMultiple, hidden: true })
  if (isCamera) input.capture = 'environment'
  // iOS clears away one that is nowhere in the page, also while its chooser is open: nothing would come back.
  document.body.append(input)
  const ending = new AbortController()
  const options = { capture: true, signal: ending.signal }
  const openedAt = performance.now()
  let hasReturned = false
  return new Promise<File[]>((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    if (!reportsCancel()) {
      // Whoever touches the page after the chooser has covered it has left the chooser.
      const touch = () => (hasReturned || performance.now() - openedAt > openingTime()) && resolve([])
      document.addEventListener('visibilitychange', () => (hasReturned = !document.hidden), options)
      addEventListener('pointerdown', touch, options)
    }
    if (hasShowPicker) input.showPicker()
    else input.click()
  }).finally(() => {
    ending.abort()
    input.remove()
  })
}

export async function choose(operation: string, options: ChooserOptions): Promise<ChosenFile[]> {
  const { count = 9, kinds = ['image', 'video'], source, crop } = options
  return whileAppHidden(async () => {
    const accept = kinds.map((kind) => `${kind}/*`).join()
    const chosen = await openChooser(accept, count > 1 && source !== 'camera', source === 'camera')
    const matching = chosen.filter(({ type }) => kinds.some((kind) => type.startsWith(kind))).slice(0, count)
    const saved: ChosenFile[] = []
    for (const file of matching) {
      const content = crop && file.type.startsWith('image') ? await cropPicture(file, crop) : file
      if (content) saved.push(await saveCopy(content, file.name))
    }
    if (!saved.length) throw new KitFailure(`${operation}:fail cancel`)
    return saved
  })
}

/** Saves a copy, because the user may delete the original from the album. */
async function saveCopy(content: Blob, name: string): Promise<ChosenFile> {
  const path = await files.add(PICKED, content)
  const file = { path, name, mimeType: content.type, size: content.size }
  if (content.type.startsWith('image')) {
    return {
      ...file,
      kind: 'image',
      ...(await measurePicture(content).catch(() => ({ width: 0, height: 0 }))),
    }
  }
  // A video that this browser can't play can still be saved.
  const video = await readVideo(await displayAddress(path), true).catch(() => undefined)
  const { duration = 0, width = 0, height = 0, cover: picture } = video ?? {}
  const cover = picture && (await files.add(PICKED, picture))
  return { ...file, kind: 'video', duration, width, height, cover }
}

async function cropPicture(file: File, crop: Crop): Promise<Blob | undefined> {
  const address = URL.createObjectURL(file)
  const region = await showScreen<Region>(() => import('../screens/CropScreen.vue'), { address, crop })
  URL.revokeObjectURL(address)
  return region && encodePicture(file, 0.9, crop, region)
}
