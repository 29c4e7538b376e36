import { platform } from '@/kit/system'
import { safeDecode } from '../safe-decode'
import { getFileExtension } from './attachments'

/** The app shows these itself, by their endings; others can only be exported. */
const PREVIEW_TYPES = new Map([
  ['pdf', 'application/pdf'],
  ['txt', 'text/plain'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['aac', 'audio/aac'],
  ['flac', 'audio/flac'],
  ['ogg', 'audio/ogg'],
  ['m4a', 'audio/mp4'],
  ['mp4', 'video/mp4'],
  ['mov', 'video/quicktime'],
  ['avi', 'video/x-msvideo'],
  ['mkv', 'video/x-matroska'],
  ['flv', 'video/x-flv'],
  ['3gp', 'video/3gpp'],
])

/** Android opens PDF files in another app. */
export const isPdfForOtherApp = (name: string): boolean =>
  platform() === 'android' && getFileExtension(name) === 'pdf'

/** The media type by the ending of the name, as phones store many files as of unknown type; '' if the app can't show it. */
export const previewType = (name: string): string =>
  isPdfForOtherApp(name) ? '' : (PREVIEW_TYPES.get(getFileExtension(name)) ?? '')

/** The place of a stored file in the object storage. Some addresses begin with the bucket, others name it in the host. */
function findObject(url: string): { bucket: string; objectKey: string } {
  const { host, pathname } = new URL(url)
  const parts = safeDecode(pathname).split('/').filter(Boolean)
  const bucket = host.startsWith('tos-') && parts.length > 1 ? parts.shift()! : ''
  return { bucket, objectKey: parts.join('/') }
}

/** How a stored file is exported. The same file always gets the same path, so that it is downloaded once. */
export function buildDownloadTarget(url: string) {
  const { bucket, objectKey } = findObject(url)
  const name = `${bucket || 'default'}_${objectKey}`.replace(/[^\w.-]/g, '_')
  return { bucket, objectKey, taskId: `download_${name}`, savePath: `_downloads/${name}`, isKms: true }
}
