import type { TaskSnapshot, TransferKind } from '@contract/shell'
import { displayAddress, files } from '../../files'
import { PICKED } from '../../media/chooser'
import { readVideo } from '../../media/pictures'
import { raiseNativeEvent } from '../../plugins'
import { TransferFailure } from './transfer'

/** A task with the path of its file. */
export interface Task extends TaskSnapshot {
  source: string
}

const RECORDS = '_engine/uploads.json'
const ACTIVE: TaskSnapshot['state'][] = ['waiting', 'compressing', 'uploading']

async function readTasks(): Promise<Task[]> {
  if (!(await files.exists(RECORDS))) return []
  return JSON.parse(await (await files.read(RECORDS)).text()) as Task[]
}

/** All tasks that weren't cleared, also from earlier runs. */
export const tasks = new Map((await readTasks()).map((task) => [task.taskId, task]))
const snapshotOf = ({ source: _, ...snapshot }: Task): TaskSnapshot => ({ ...snapshot })
export const snapshot = () => ({ success: true, tasks: [...tasks.values()].map(snapshotOf) })
export const saveTasks = () => files.write(RECORDS, new Blob([JSON.stringify([...tasks.values()])]))

export type UploadEvent = 'task-created' | 'state' | 'progress' | 'complete' | 'error' | 'cancelled'

/** Changes and saves the task, then raises an event with all its fields. */
export function change(task: Task, values: Partial<Task>, event: UploadEvent): void {
  Object.assign(task, values)
  if (event !== 'progress') void saveTasks()
  raiseNativeEvent(`native-upload-${event}`, snapshotOf(task))
}

const failed = ({ errorCode, message }: TransferFailure): Partial<Task> => ({
  state: 'error',
  progress: 0,
  sentBytes: 0,
  retryable: true,
  errorCode,
  errorMessage: message,
})
export const fail = (task: Task, failure: TransferFailure): void => change(task, failed(failure), 'error')

async function coverOf(address: string): Promise<string | undefined> {
  const video = await readVideo(await displayAddress(address), true).catch(() => undefined)
  return video && files.add(PICKED, video.cover)
}

export async function addTask(
  taskId: string,
  source: string,
  file: { name: string; type: string; size: number; kind: TransferKind; isKms?: boolean },
): Promise<TaskSnapshot> {
  const { name, type, size, kind, isKms = false } = file
  const task: Task = {
    taskId,
    source,
    state: 'pending',
    progress: 0,
    sentBytes: 0,
    totalBytes: size,
    size,
    fileName: name,
    mimeType: type,
    mediaType: kind,
    isKms,
    retryable: true,
    previewUri: source,
    thumbPath: kind === 'video' ? await coverOf(source) : kind === 'image' ? source : undefined,
  }
  tasks.set(taskId, task)
  change(task, {}, 'task-created')
  return snapshotOf(task)
}

// Credentials aren't stored, so interrupted uploads must be started again.
const interrupted = [...tasks.values()].filter(({ state }) => ACTIVE.includes(state))
for (const task of interrupted)
  Object.assign(task, failed(new TransferFailure('UPLOAD_INTERRUPTED', '上传任务已中断，请重试')))
setTimeout(() => {
  for (const task of interrupted) if (task.state === 'error') change(task, {}, 'error')
})
