import type { PickedFile } from '@contract/shell'
import { askPlugin } from '@/kit/ask-plugin'
import { randomBytes } from '@/kit/crypto'
import { logger } from '@/kit/log'
import { chooseMedia, type ChosenFile, type Crop, type MediaKind } from '@/kit/media'
import { plugin } from '@/kit/plugins'
import { platform } from '@/kit/system'
import { isVideoFile, normalizeAppDisplayPath, type UploadMediaItem } from '@/utils/upload-media-item'
import { guardedPick, type PermissionRequest } from './guarded-pick'

const PLUGIN = 'picture-selector'
const log = logger('[PictureSelector]')

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return [text]
  }
}

const readAnswer = (answer: unknown) => (typeof answer === 'string' && answer ? parse(answer) : answer)

/** Phones answer with a list of paths or files, with a record that holds the list, with its JSON text, or with one path. */
function readFiles(answer: unknown): PickedFile[] {
  const value = readAnswer(answer)
  const list = Array.isArray(value) ? value : (value as { files?: unknown } | undefined)?.files
  if (!Array.isArray(list)) return []
  return list.map((entry: string | PickedFile) => (typeof entry === 'string' ? { path: entry } : entry))
}

function toPickedMediaItem(file: PickedFile): UploadMediaItem {
  const path = (file.path || file.tempFilePath || '').trim()
  const url = normalizeAppDisplayPath(path)
  const size = Number(typeof file.size === 'object' ? file.size.value : file.size)
  const isVideo = file.mediaType ? file.mediaType === 'video' : isVideoFile(path)
  return {
    id: `att-${Date.now()}${randomBytes(6).join('')}`,
    type: isVideo ? 'video' : 'image',
    url,
    thumbUrl: normalizeAppDisplayPath(file.thumbUrl || file.thumbTempFilePath || (isVideo ? '' : path)),
    name: file.name,
    mimeType: file.mimeType,
    size: size || undefined,
  }
}

const toPickedFile = ({ kind, cover, ...file }: ChosenFile): PickedFile => ({
  ...file,
  mediaType: kind,
  thumbUrl: cover,
})
export const toMediaItem = (file: ChosenFile): UploadMediaItem => toPickedMediaItem(toPickedFile(file))

interface Choice {
  kinds: MediaKind[]
  source: 'album' | 'camera'
  count: number
  isMixed?: boolean
  crop?: Crop
}

async function chooseWithoutPlugin({ isMixed: _, ...options }: Choice): Promise<PickedFile[]> {
  // A cancel is a failure too.
  const chosen = await chooseMedia(options).catch(() => [])
  return chosen.map(toPickedFile)
}

const openMedia = ({ kinds, source, count, isMixed, crop }: Choice) => {
  const options = { count, mediaType: kinds, sourceType: [source], allowMixedSelection: isMixed }
  const cropping = crop && { ...crop, quality: 100, resize: true, circle: false }
  return askPlugin(PLUGIN, 'openMedia', [{ ...options, allowOriginal: !crop, crop: cropping }], Infinity)
}

/** Throws if the phone has no such chooser, or if it fails. */
async function openIosNativeMediaPicker(choice: Choice): Promise<PickedFile[]> {
  const answer = readAnswer(await openMedia(choice))
  const files = readFiles(answer)
  const { success, cancelled, message } = (answer ?? { success: false }) as Record<string, unknown>
  if (!files.length && !cancelled && success === false) throw new Error(String(message ?? '选择失败'))
  return files
}

/** `method` is the plugin's own one for this choice. Some phones have the general `openMedia`, which tells more. */
async function choose(choice: Choice, method: string, ...args: unknown[]): Promise<PickedFile[]> {
  const selector = plugin(PLUGIN)
  if (!selector) return chooseWithoutPlugin(choice)
  const isPreferred = choice.source === 'album' && platform() === 'ios'
  if (selector.openMedia && (isPreferred || !(selector as object as Record<string, unknown>)[method]))
    return readFiles(await openMedia(choice))
  return readFiles(await askPlugin(PLUGIN, method as 'openMultiplePhoto', args as [number], Infinity))
}

async function pick(
  permissions: PermissionRequest[],
  choose: () => Promise<PickedFile[]>,
): Promise<UploadMediaItem[]> {
  const chosen = await guardedPick(permissions, choose)
  return (chosen ?? []).map(toPickedMediaItem).filter(({ url }) => url !== '')
}

const FOR_PHOTOS: Record<Choice['source'], PermissionRequest[]> = {
  camera: [['camera', '相机权限', '需要相机权限才能拍照']],
  album: [['photoLibrary', '相册权限', '需要相册权限才能选择图片']],
}
const FOR_SOUND: PermissionRequest = ['record', '麦克风权限', '需要麦克风权限才能录制视频声音']

/**
 * Pickers for phones whose upload engine has none: use them when `pickUploadTasks` returns undefined. The items must
 * then be uploaded by `useTosUploader`. The lists are empty if nothing was chosen or a permission was refused.
 */
export const usePictureSelector = () => ({
  /**
   * One picture that the user crops to this size, in the own chooser of an iPhone. Returns undefined if there is none or
   * if it fails: use a `MediaPicker`.
   */
  async openCroppedPhoto(source: Choice['source'], crop: Crop): Promise<UploadMediaItem[] | undefined> {
    if (platform() !== 'ios') return undefined
    const choose = () => openIosNativeMediaPicker({ kinds: ['image'], source, count: 1, crop })
    return pick(FOR_PHOTOS[source], choose).catch((error) => {
      log.warn('the own chooser of the phone has failed:', error)
      return undefined
    })
  },
  openCameraForImage: () =>
    pick(FOR_PHOTOS.camera, () =>
      choose({ kinds: ['image'], source: 'camera', count: 1 }, 'openCameraForImage'),
    ),
  openCameraForVideo: () =>
    pick([['camera', '相机权限', '需要相机权限才能录像'], FOR_SOUND], () =>
      choose({ kinds: ['video'], source: 'camera', count: 1 }, 'openCameraForVideo'),
    ),
  openCameraMedia: () =>
    pick([['camera', '相机权限', '需要相机权限才能拍照或录像'], FOR_SOUND], () =>
      choose({ kinds: ['image', 'video'], source: 'camera', count: 1 }, 'openUnifiedCamera'),
    ),
  openSinglePhoto: () =>
    pick(FOR_PHOTOS.album, () => choose({ kinds: ['image'], source: 'album', count: 1 }, 'openSinglePhoto')),
  openMultiplePhoto: (count: number) =>
    pick(FOR_PHOTOS.album, () =>
      choose({ kinds: ['image'], source: 'album', count }, 'openMultiplePhoto', count),
    ),
  openVideoAndImage: (count: number, isMixed = false) =>
    pick([['photoLibrary', '相册权限', '需要相册权限才能选择图片和视频']], () =>
      choose(
        { kinds: ['image', 'video'], source: 'album', count, isMixed },
        'openVideoAndImage',
        count,
        ...(platform() === 'ios' ? [] : [isMixed]),
      ),
    ),
})
