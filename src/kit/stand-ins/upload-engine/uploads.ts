import type { DisposeRequest, EngineAnswer, StartRequest } from '@contract/shell'
import { files } from '../../files'
import { encodePicture } from '../../media/pictures'
import { textInPng } from '../../media/png-text'
import { change, fail, saveTasks, type Task, tasks, type UploadEvent } from './tasks'
import { addressOf, send, TransferFailure, type Upload } from './transfer'

const COVER_QUERY = '?x-tos-process=video/snapshot,t_1000,f_jpg'
/** Browsers open only a few connections to one host, and the app's calls need some of them. */
const MAX_RUNNING = 2

const running = new Map<string, AbortController>()
const queue: (() => Promise<void>)[] = []
let runningCount = 0

interface DisposalResult {
  success: true
  deletedCount: number
  skippedCount: number
  cancelledCount: number
  deletedTaskFileCount: number
  deletedSourceFileCount: number
  removedRecordCount: number
  tasks: { taskId: string; removed: boolean; skipped: boolean; reason?: string }[]
}

const errorResult = (errorCode: string, errorMessage: string) => ({ success: false, errorCode, errorMessage })

export function start(request: StartRequest): EngineAnswer {
  const entries = request.tasks.map((entry) => ({ ...entry, task: tasks.get(entry.taskId) }))
  if (entries.some(({ task }) => !task)) return errorResult('INVALID_TASK_ID', '上传任务不存在')
  if (entries.some(({ objectKey }) => !objectKey))
    return errorResult('INVALID_OBJECT_KEY', '上传任务缺少 objectKey')
  for (const { task, objectKey, headers, isKms = false } of entries) {
    if (running.has(task!.taskId)) continue
    const controller = new AbortController()
    running.set(task!.taskId, controller)
    const resetValues = {
      progress: 0,
      sentBytes: 0,
      errorCode: undefined,
      errorMessage: undefined,
      url: undefined,
    }
    change(task!, { ...resetValues, state: 'waiting', bucket: request.bucket, objectKey, isKms }, 'state')
    queue.push(() => upload(task!, request, headers, controller.signal))
  }
  startNext()
  return { success: true }
}

function startNext(): void {
  while (runningCount < MAX_RUNNING && queue.length) {
    runningCount++
    void queue.shift()!().finally(() => {
      runningCount--
      startNext()
    })
  }
}

async function upload(
  task: Task,
  credential: StartRequest,
  headers: Record<string, string> | undefined,
  signal: AbortSignal,
): Promise<void> {
  // A cancelled upload must not change the task: it may have been started again.
  const update = (values: Partial<Task>, event: UploadEvent) => {
    signal.throwIfAborted()
    change(task, values, event)
  }
  const objectKey = task.objectKey!
  const put = (content: Blob, more: Pick<Upload, 'query' | 'onProgress'>) => {
    const type = { 'content-type': content.type || 'application/octet-stream' }
    return send({
      credential,
      objectKey,
      headers: { ...type, ...note, ...headers },
      content,
      signal,
      ...more,
    })
  }
  let note = {}
  try {
    const source = await files.read(task.source).catch(() => {
      throw new TransferFailure('file_not_found', '文件不存在或已被移除')
    })
    if (!source.size) throw new TransferFailure('EMPTY_FILE', '文件是空的，无法上传')
    const text = __STAND_INS__ && (await textInPng(source))
    if (text) note = { 'x-tos-meta-text': encodeURIComponent(text) }
    const isPicture = task.mediaType === 'image' && objectKey.endsWith('.jpg')
    if (isPicture) update({ state: 'compressing' }, 'state')
    const content = isPicture ? await toJpeg(source, credential.compressImage) : source
    update({ state: 'uploading', totalBytes: content.size }, 'state')
    if (task.mediaType === 'video' && task.thumbPath) {
      await put(await files.read(task.thumbPath), { query: COVER_QUERY })
    }
    const etag = await put(content, {
      onProgress(sentBytes, totalBytes) {
        update({ sentBytes, totalBytes, progress: Math.floor((sentBytes / totalBytes) * 100) }, 'progress')
      },
    })
    const url = addressOf(credential, objectKey)
    running.delete(task.taskId)
    update(
      { state: 'success', progress: 100, sentBytes: content.size, retryable: false, etag, url },
      'complete',
    )
  } catch (failure) {
    if (signal.aborted) return
    running.delete(task.taskId)
    const isKnown = failure instanceof TransferFailure
    fail(task, isKnown ? failure : new TransferFailure('UPLOAD_FAILED', (failure as Error).message))
  }
}

/** Re-encoding removes place and camera data; unreadable files are sent unchanged. */
const toJpeg = (source: Blob, isCompressed = true): Promise<Blob> =>
  encodePicture(source, isCompressed ? 0.8 : 0.95).catch(() => source)

function stop(taskId: string): boolean {
  running.get(taskId)?.abort()
  return running.delete(taskId)
}

export function cancel(taskId: string): EngineAnswer {
  const task = tasks.get(taskId)
  if (!task) return errorResult('INVALID_TASK_ID', '上传任务不存在')
  if (stop(taskId)) change(task, { state: 'cancelled', progress: 0, sentBytes: 0 }, 'cancelled')
  return { success: true }
}

export function clear(taskId: string): EngineAnswer {
  stop(taskId)
  tasks.delete(taskId)
  void saveTasks()
  return { success: true }
}

/** Deletes only copies made by the app, never files of the album. */
async function deleteOwn(path?: string): Promise<number> {
  if (!path || !files.toAppPath(path).startsWith('_doc/') || !(await files.exists(path))) return 0
  await files.remove(path)
  return 1
}

export async function dispose(request: DisposeRequest): Promise<DisposalResult> {
  const result: DisposalResult = {
    success: true,
    deletedCount: 0,
    skippedCount: 0,
    cancelledCount: 0,
    deletedTaskFileCount: 0,
    deletedSourceFileCount: 0,
    removedRecordCount: 0,
    tasks: [],
  }
  const skip = (taskId: string, reason: string) => {
    result.skippedCount++
    result.tasks.push({ taskId, removed: false, skipped: true, reason })
  }
  for (const taskId of request.taskIds) {
    const task = tasks.get(taskId)
    const isRunning = running.has(taskId)
    if (!task) skip(taskId, 'not_found')
    else if (isRunning && !request.cancelActive) skip(taskId, 'active')
    else {
      if (isRunning) {
        cancel(taskId)
        result.cancelledCount++
      }
      const source = request.cleanupSource ? await deleteOwn(task.source) : 0
      const cover = request.cleanupSource ? await deleteOwn(task.thumbPath) : 0
      result.deletedSourceFileCount += source
      result.deletedTaskFileCount += cover
      result.deletedCount += source + cover
      if (request.removeRecord) {
        clear(taskId)
        result.removedRecordCount++
      }
      if (request.cleanupSource && !source) skip(taskId, 'not_owned')
      else result.tasks.push({ taskId, removed: true, skipped: false })
    }
  }
  return result
}
