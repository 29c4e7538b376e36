import type { DownloadRequest, EngineAnswer } from '@contract/shell'
import { files } from '../../files'
import { raiseNativeEvent } from '../../plugins'
import { receive, type TransferFailure } from './transfer'

const running = new Map<string, AbortController>()

/** Writes the file only after it has loaded completely. */
async function download(request: DownloadRequest, signal: AbortSignal): Promise<void> {
  const { taskId, objectKey, headers, savePath } = request
  const raise = (event: 'state' | 'progress' | 'complete' | 'error' | 'cancelled', values: object) =>
    raiseNativeEvent(`native-download-${event}`, { taskId, ...values })
  raise('state', { state: 'downloading' })
  try {
    const content = await receive({
      credential: request,
      objectKey,
      headers,
      signal,
      onProgress(sentBytes, totalBytes) {
        const progress = totalBytes ? (sentBytes / totalBytes) * 100 : 0
        raise('progress', { sentBytes, totalBytes, progress })
      },
    })
    await files.write(savePath, content)
    running.delete(taskId)
    raise('complete', { savePath })
  } catch (failure) {
    running.delete(taskId)
    if (signal.aborted) return raise('cancelled', { errorCode: 'CANCELLED', errorMessage: '下载已取消' })
    const { errorCode = 'DOWNLOAD_FAILED', message } = failure as TransferFailure
    raise('error', { errorCode, errorMessage: message })
  }
}

export function start({ files: requests }: { files: DownloadRequest[] }): EngineAnswer {
  for (const request of requests) {
    if (running.has(request.taskId)) continue
    const controller = new AbortController()
    running.set(request.taskId, controller)
    void download(request, controller.signal)
  }
  return { success: true }
}

export function cancel(taskId: string): EngineAnswer {
  const controller = running.get(taskId)
  controller?.abort()
  return controller ? { success: true } : { success: false, errorMessage: '下载任务不存在' }
}
