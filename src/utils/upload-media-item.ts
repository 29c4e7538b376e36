import type { TransferKind } from '@contract/shell'
import type { NativeTaskSnapshot } from './native-upload-engine'
import { safeDecode } from './safe-decode'

/** A photo, video or file on a page: still on the phone, or already stored. */
export interface UploadMediaItem {
  /** Also the id of its upload. */
  id: string
  type: TransferKind
  /** The local file, or the web address of a stored one. */
  url: string
  /** A picture of it; '' if there is none. */
  thumbUrl?: string
  name?: string
  mimeType?: string
  /** In bytes. */
  size?: number
  /** For the vault: it never goes to the ordinary storage. */
  isKms?: boolean
}

export const isStored = ({ url }: UploadMediaItem): boolean => /^https?:\/\//.test(url)

/** Makes a path from a plugin loadable in pictures and videos. */
export function normalizeAppDisplayPath(path = ''): string {
  const trimmed = path.trim()
  return trimmed.startsWith('/') ? `file://${trimmed}` : trimmed
}

const lastPart = (path: string) => path.split(/[\\/]/).at(-1)!

/** The name without folders, also where they are encoded as "%2F". */
export const getMediaFileName = ({ name = '', url }: UploadMediaItem): string =>
  lastPart(name.trim() || safeDecode(lastPart(url))) || 'unknown_file'

const VIDEO_FILE = /\.(mp4|mov|m4v|3gp|avi|wmv|flv|mkv|webm)(\?.*)?$|content:\/\/media\/external\/video\//i
export const isVideoFile = (path: string): boolean => VIDEO_FILE.test(path)

/** Whether pages can load it. */
export const isShowable = (path: string): boolean => !/^(content|native-upload):/.test(path)

/** The item for a new task of the upload engine. */
export function toNativeUploadMediaItem(task: NativeTaskSnapshot): UploadMediaItem {
  const { taskId, mediaType: type = 'file', previewUri = '', thumbPath = '' } = task
  // Some phones give the video itself.
  const hasPicture = type !== 'video' || (isShowable(thumbPath) && !isVideoFile(thumbPath))
  const paths = [previewUri, type === 'video' ? '' : thumbPath].filter(Boolean)
  return {
    id: taskId,
    type,
    url: normalizeAppDisplayPath(paths.find(isShowable) ?? paths[0] ?? `native-upload://${taskId}`),
    thumbUrl: hasPicture ? normalizeAppDisplayPath(thumbPath) : '',
    name: task.fileName,
    mimeType: task.mimeType,
    size: task.size,
    isKms: task.isKms,
  }
}
