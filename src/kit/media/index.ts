import { whilePageHidden } from '../app'
import { controlledAsync, KitFailure } from '../controls'
import { displayAddress, files } from '../files'
import { countClosings, openLayer } from '../layers'
import { topPage } from '../pages/stack'
import { withTimeout } from '../with-timeout'
import { choose, type ChooserOptions, PICKED } from './chooser'
import { encodePicture, measurePicture, readVideo, type Size, type VideoInfo } from './pictures'

export type { Crop, MediaKind } from '@contract/shell'
export type { ChooserOptions, ChosenFile } from './chooser'
export { ALL_PICKED, PICKED } from './chooser'
export type { Size } from './pictures'

const INFO_TIMEOUT = 10_000

/** Turns an error or a missing answer into a `KitFailure`. */
async function answerOf<T>(operation: string, work: Promise<T>, timeout = INFO_TIMEOUT): Promise<T> {
  try {
    const answer = await withTimeout(work, timeout)
    if (answer === undefined) throw new Error('timeout')
    return answer
  } catch (error) {
    throw new KitFailure(`${operation}:fail ${(error as Error).message}`)
  }
}

/** After a cancel the error text contains "cancel". */
export const chooseMedia = controlledAsync('media.chooseMedia', (options: ChooserOptions = {}) =>
  choose('chooseMedia', options),
)

/** For a web picture `path` is its address. */
export const imageInfo = controlledAsync(
  'media.imageInfo',
  (path: string): Promise<Size & { path: string; size: number }> => {
    const read = async () => {
      const file = await files.read(path)
      return { path, size: file.size, ...(await measurePicture(file)) }
    }
    return answerOf('getImageInfo', read())
  },
)

/** Returns the path of a new JPEG. `quality` is 0 to 100. Without `size` it keeps its own, in pixels. */
export const compressImage = controlledAsync(
  'media.compressImage',
  ({ path, quality, size }: { path: string; quality: number; size?: Size }): Promise<string> => {
    const compress = async () =>
      files.add(PICKED, await encodePicture(await files.read(path), quality / 100, size))
    return answerOf('compressImage', compress(), 60_000)
  },
)

export const videoInfo = controlledAsync('media.videoInfo', (path: string): Promise<VideoInfo> => {
  const read = async () => readVideo(await displayAddress(path))
  return answerOf('getVideoInfo', read())
})

let isViewerOpen = false

/**
 * Opens the system's picture viewer. `current` is an index or one of the addresses. Resolves when the viewer is open.
 */
export const previewImage = controlledAsync(
  'media.previewImage',
  async ({ urls, current = 0 }: { urls: string[]; current?: number | string }): Promise<void> => {
    const closings = countClosings()
    const page = topPage()
    const [{ showImagePreview }, images] = await Promise.all([
      import('./image-preview'),
      Promise.all(urls.map(displayAddress)),
    ])
    if (!images.some(Boolean)) throw new KitFailure('previewImage:fail nothing to show')
    // The user has left the app or the page: the next person would see the picture.
    if (closings < countClosings() || page !== topPage()) throw new KitFailure('previewImage:fail closed')
    // The user has tapped twice while the viewer was loading. There is only one.
    if (isViewerOpen) return
    isViewerOpen = true
    const startPosition = Math.max(0, typeof current === 'number' ? current : urls.indexOf(current))
    void whilePageHidden(
      () =>
        new Promise<void>((closed) => {
          const close = () => viewer?.close()
          const endLayer = openLayer({ close })
          // The page may be about to leave.
          page?.hooks.unload.add(close)
          const onClose = () => {
            page?.hooks.unload.delete(close)
            endLayer()
            closed()
          }
          const viewer = showImagePreview({
            images,
            startPosition,
            overlayStyle: { background: '#000' },
            closeOnPopstate: false,
            onClose,
          })
        }),
    ).finally(() => (isViewerOpen = false))
  },
)

export const saveToAlbum = controlledAsync('media.saveToAlbum', files.saveForUser)
