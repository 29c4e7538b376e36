import { platform } from '@/kit/system'
import { safeDecode } from '../safe-decode'
import { getFileExtension } from './attachments'

/** The app shows these itself; others can only be exported. */
const PREVIEWABLE_FILE_EXTENSIONS =
  'pdf txt jpg jpeg png gif bmp mp3 wav aac flac ogg m4a mp4 mov avi mkv flv 3gp'.split(' ')

/** Android opens PDF files in another app. */
export const isPdfForOtherApp = (name: string): boolean =>
  platform() === 'android' && getFileExtension(name) === 'pdf'

export const isPreviewableFile = (name: string): boolean =>
  PREVIEWABLE_FILE_EXTENSIONS.includes(getFileExtension(name)) && !isPdfForOtherApp(name)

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
