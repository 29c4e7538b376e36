import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { isStored, type UploadMediaItem } from '@/utils/upload-media-item'
import { isRunning } from '@/utils/upload-task'

interface AttachmentState {
  state: 'waiting' | 'progress' | 'failed' | 'done'
  /** What `state` is, or why it has failed. */
  label: string
  /** 0 to 99. */
  progress: number
  /** Such as "1.3 MB/s"; '' while nothing is sent. */
  speed: string
}

const LABELS: Record<string, string> = {
  pending: '本地选择',
  processing: '处理中',
  compressing: '压缩中',
  staging: '处理中',
  waiting: '等待上传',
}

/** How far the photos, videos and files of a vault item are, until they are attached to it. */
export function useAttachmentState() {
  const uploads = useUploadTaskStore()
  const drafts = useSafeBoxAttachmentDraftStore()

  return function stateOf(item: UploadMediaItem): AttachmentState {
    const task = uploads.getTask(item.id)
    const draft = drafts.drafts[item.id]
    const about = { progress: Math.min(99, Math.round(task?.progress ?? 0)), speed: task?.uploadSpeed ?? '' }
    if (isStored(item)) return { state: 'done', label: '', ...about }
    if (draft?.errorMessage) return { state: 'failed', label: draft.errorMessage, ...about }
    if (draft?.remoteUrl || task?.state === 'success') return { state: 'done', label: '', ...about }
    if (task?.state === 'uploading') return { state: 'progress', label: `上传 ${about.progress}%`, ...about }
    if (task && (isRunning(task.state) || task.state === 'pending'))
      return { state: 'waiting', label: LABELS[task.state]!, ...about }
    return { state: 'failed', label: task?.errorMessage || '上传失败', ...about }
  }
}
