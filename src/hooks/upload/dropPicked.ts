import { files } from '@/kit/files'
import { PICKED } from '@/kit/media'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import type { UploadMediaItem } from '@/utils/upload-media-item'

/** For chosen files that won't be uploaded: deletes the app's copies, and their tasks if they have any. */
export function dropPicked(items: UploadMediaItem[]): void {
  const ids = items.map(({ id }) => id)
  void useUploadTaskStore().disposeUploadTasks(ids, { cleanupSource: true })
  for (const path of items.flatMap(({ url, thumbUrl = '' }) => [url, thumbUrl]))
    if (path.startsWith(PICKED)) void files.remove(path)
}
