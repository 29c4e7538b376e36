import { whileCovered } from '../app'
import { controlledAsync, KitFailure } from '../controls'
import { displayAddress, files } from '../files'
import { interceptedAsync } from '../interceptors'
import { openLayer } from '../layers'
import { showScreen } from '../screens'
import { choose, type ChooserOptions, type ChosenFile, PICKED } from './chooser'
import { encodePicture, type Film, measurePicture, readFilm, type Size } from './pictures'

export type { ChooserOptions, ChosenFile, Crop, MediaKind } from './chooser'
export type { Size } from './pictures'

const INFO_LIMIT = 10_000

/** Answers or fails within the limit, in the platform's words. */
function answering<T>(operation: string, work: Promise<T>, limit = INFO_LIMIT): Promise<T> {
  return new Promise((resolve, reject) => {
    const fail = ({ message }: Error) => reject(new KitFailure(`${operation}:fail ${message}`))
    const timer = setTimeout(() => fail(new Error('timeout')), limit)
    work.then(resolve, fail).finally(() => clearTimeout(timer))
  })
}

/** A cancelled chooser fails with a text that holds "cancel". */
export const chooseImage = controlledAsync(
  'media.chooseImage',
  interceptedAsync('chooseImage', (options: Omit<ChooserOptions, 'kinds'> = {}) =>
    choose('chooseImage', { ...options, kinds: ['image'] }),
  ),
)

export const chooseVideo = controlledAsync(
  'media.chooseVideo',
  interceptedAsync(
    'chooseVideo',
    async (options: Pick<ChooserOptions, 'source'> = {}): Promise<ChosenFile> => {
      const [video] = await choose('chooseVideo', { ...options, count: 1, kinds: ['video'] })
      return video!
    },
  ),
)

export const chooseMedia = controlledAsync(
  'media.chooseMedia',
  interceptedAsync('chooseMedia', (options: ChooserOptions = {}) => choose('chooseMedia', options)),
)

/** A picture on the net is not copied: its address serves wherever a path does. */
export const imageInfo = controlledAsync(
  'media.imageInfo',
  (path: string): Promise<Size & { path: string; size: number }> => {
    const read = async () => {
      const file = await files.read(path)
      return { path, size: file.size, ...(await measurePicture(file)) }
    }
    return answering('getImageInfo', read())
  },
)

/** Answers the path of a new JPEG; `quality` from 0 to 100, the picture's own size when none is told. */
export const compressImage = controlledAsync(
  'media.compressImage',
  ({ path, quality = 80, size }: { path: string; quality?: number; size?: Size }): Promise<string> => {
    const compress = async () =>
      files.add(PICKED, await encodePicture(await files.read(path), quality / 100, size))
    return answering('compressImage', compress(), 60_000)
  },
)

export const videoInfo = controlledAsync(
  'media.videoInfo',
  (path: string): Promise<Film & { size: number }> => {
    const read = async () => {
      const film = await readFilm(await displayAddress(path))
      return { ...film, ...(await files.info(path)) }
    }
    return answering('getVideoInfo', read())
  },
)

/** Opens the system's viewer; `current` is a position or one of the addresses. Ends when it is open. */
export const previewImage = controlledAsync(
  'media.previewImage',
  async ({ urls, current = 0 }: { urls: string[]; current?: number | string }): Promise<void> => {
    const [{ showImagePreview }, images] = await Promise.all([
      import('./image-preview'),
      Promise.all(urls.map(displayAddress)),
    ])
    if (!images.some(Boolean)) throw new KitFailure('previewImage:fail nothing to show')
    const startPosition = Math.max(0, typeof current === 'number' ? current : urls.indexOf(current))
    void whileCovered(
      () =>
        new Promise<void>((closed) => {
          const endLayer = openLayer({ close: () => viewer?.close() })
          const onClose = () => {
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
    )
  },
)

/** Shows one video over everything. Ends when it is open. */
export const previewMedia = controlledAsync(
  'media.previewMedia',
  async ({ url, poster = '' }: { url: string; poster?: string }): Promise<void> => {
    const [screen, address, picture] = await Promise.all([
      import('../screens/VideoScreen.vue'),
      displayAddress(url),
      displayAddress(poster),
    ])
    if (!address) throw new KitFailure('previewMedia:fail nothing to show')
    const props = { address, poster: picture }
    void whileCovered(() => showScreen(async () => screen, props))
  },
)

/** A browser's album is the folder of its downloads. */
export const saveToAlbum = controlledAsync('media.saveToAlbum', async (path: string): Promise<void> => {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await files.read(path))
  link.download = path.split('/').at(-1)!
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
})
