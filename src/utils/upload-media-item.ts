import type { TransferKind } from '@/kit/plugins'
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

/** Pages can't load "content://" addresses. */
const isShowable = (path = '') => path !== '' && !path.startsWith('content://')

/** The item for a new task of the upload engine. */
export function toNativeUploadMediaItem(task: NativeTaskSnapshot): UploadMediaItem {
  const { taskId, mediaType: type = 'file', previewUri = '', thumbPath = '' } = task
  const preview = [previewUri, type === 'video' ? '' : thumbPath].find(isShowable)
  return {
    id: taskId,
    type,
    url: normalizeAppDisplayPath(preview || thumbPath || previewUri || `native-upload://${taskId}`),
    thumbUrl: normalizeAppDisplayPath(thumbPath),
    name: task.fileName,
    mimeType: task.mimeType,
    size: task.size,
    isKms: task.isKms,
  }
}
