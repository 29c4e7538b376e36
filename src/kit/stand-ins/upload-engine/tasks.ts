import { displayAddress, files } from '../../files'
import { PICKED } from '../../media/chooser'
import { readFilm } from '../../media/pictures'
import { raiseNativeEvent } from '../../plugins'
import type { TaskSnapshot, TransferKind } from './records'
import { TransferFailure } from './transfer'

/** A task and where the bytes lie that it sends. */
export interface Task extends TaskSnapshot {
  source: string
}

const RECORDS = '_engine/uploads.json'
const ACTIVE: TaskSnapshot['state'][] = ['waiting', 'compressing', 'uploading']

async function readTasks(): Promise<Task[]> {
  if (!(await files.exists(RECORDS))) return []
  return JSON.parse(await (await files.read(RECORDS)).text()) as Task[]
}

/** Every task still held, those of earlier runs too. */
export const tasks = new Map((await readTasks()).map((task) => [task.taskId, task]))
const snapshotOf = ({ source: _, ...snapshot }: Task): TaskSnapshot => ({ ...snapshot })
export const snapshot = () => ({ tasks: [...tasks.values()].map(snapshotOf) })
export const saveTasks = () => files.write(RECORDS, new Blob([JSON.stringify([...tasks.values()])]))

export type UploadEvent = 'task-created' | 'state' | 'progress' | 'complete' | 'error' | 'cancelled'

/** Changes the task, keeps it and tells it whole. */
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

async function frameOf(film: string): Promise<string | undefined> {
  const read = await readFilm(await displayAddress(film), true).catch(() => undefined)
  return read && files.add(PICKED, read.frame)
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
    thumbPath: kind === 'video' ? await frameOf(source) : kind === 'image' ? source : undefined,
  }
  tasks.set(taskId, task)
  change(task, {}, 'task-created')
  return snapshotOf(task)
}

// A credential is never written down, so what the end of the last run cut off waits for a new start.
const interrupted = [...tasks.values()].filter(({ state }) => ACTIVE.includes(state))
for (const task of interrupted) Object.assign(task, failed(new TransferFailure('INTERRUPTED', '上传已中断')))
setTimeout(() => {
  for (const task of interrupted) if (task.state === 'error') change(task, {}, 'error')
})
