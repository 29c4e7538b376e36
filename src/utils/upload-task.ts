import type { TaskSnapshot, TransferKind } from '@contract/shell'
import type { NativeTaskSnapshot } from './native-upload-engine'

const RUNNING_STATES = ['processing', 'compressing', 'staging', 'waiting', 'uploading'] as const
const ENDED_STATES = ['success', 'error', 'cancelled'] as const
export type EndedState = (typeof ENDED_STATES)[number]
/** "pending" tasks aren't started yet. */
export type UploadTaskState = TaskSnapshot['state']

const includes = <State extends string>(states: readonly State[], state = ''): state is State =>
  states.includes(state as State)
export const isRunning = (state?: string) => includes(RUNNING_STATES, state)
export const hasEnded = (state?: string) => includes(ENDED_STATES, state)

/** The part of a task that is saved, so that drafts find their uploads after a restart. */
export interface TaskRecord {
  taskId: string
  /** Another user's task goes on, but isn't shown. '' until the user is known. */
  userId: string
  state: UploadTaskState
  /** A file of the vault: it never goes to the ordinary storage. */
  isKms: boolean
  mediaType: TransferKind
  fileName: string
  mimeType: string
  size: number
  /** The local file. */
  previewUri: string
  thumbPath: string
  objectKey: string
  /** The address of the stored file; '' until then. */
  url: string
  errorCode: string
  errorMessage: string
  isAnnounced: boolean
  updatedAt: number
}

/** `former` is the record that the new one replaces. */
export const newRecord = (snapshot: NativeTaskSnapshot, userId: string, former?: TaskRecord): TaskRecord => ({
  taskId: snapshot.taskId,
  userId,
  state: 'pending',
  isKms: snapshot.isKms === true || former?.isKms === true,
  mediaType: snapshot.mediaType ?? 'file',
  fileName: snapshot.fileName ?? '',
  mimeType: snapshot.mimeType ?? '',
  size: Number(snapshot.size) || 0,
  previewUri: snapshot.previewUri ?? '',
  thumbPath: snapshot.thumbPath ?? '',
  objectKey: former?.objectKey ?? '',
  url: '',
  errorCode: '',
  errorMessage: '',
  isAnnounced: false,
  updatedAt: Date.now(),
})

/** How far an upload is. Changes with every piece that is sent. */
interface UploadProgress {
  /** 0 to 100; below 100 until the file is stored. */
  progress: number
  sentBytes: number
  totalBytes: number
  /** Such as "1.3 MB/s"; '' while nothing is sent. */
  uploadSpeed: string
}

export type UploadTask = TaskRecord & UploadProgress

export interface Measured extends UploadProgress {
  bytesPerSecond: number
  /** The last measurement of the speed. */
  measuredAt: number
  measuredBytes: number
}

const CONNECTING = '连接中'
const MEASURE_INTERVAL = 800
/** Weight of the former speed, so that the shown one doesn't jump. */
const SMOOTHING = 0.7

function speedText(speed: number): string {
  if (speed < 1024) return `${speed.toFixed(0)} B/s`
  if (speed < 1024 ** 2) return `${(speed / 1024).toFixed(1)} KB/s`
  return `${(speed / 1024 ** 2).toFixed(1)} MB/s`
}

/** For a task that isn't sending. */
export const resting = (progress: 0 | 100, totalBytes = 0): Measured => ({
  progress,
  sentBytes: progress ? totalBytes : 0,
  totalBytes,
  uploadSpeed: '',
  bytesPerSecond: 0,
  measuredAt: performance.now(),
  measuredBytes: 0,
})

/** For a task that is sending. Late reports never take the progress back. */
export function advance(
  last: Measured,
  report: { progress?: number; sentBytes?: number; totalBytes?: number },
): Measured {
  const sentBytes = Math.max(last.sentBytes, Number(report.sentBytes) || 0)
  const next = {
    ...last,
    progress: Math.min(99, Math.max(last.progress, Number(report.progress) || 0)),
    sentBytes,
    totalBytes: Number(report.totalBytes) || last.totalBytes,
    uploadSpeed: last.uploadSpeed || CONNECTING,
  }
  const now = performance.now()
  const time = now - last.measuredAt
  if (time < MEASURE_INTERVAL || !sentBytes) return next
  const measured = ((sentBytes - last.measuredBytes) * 1000) / time
  const speed = last.bytesPerSecond ? SMOOTHING * last.bytesPerSecond + (1 - SMOOTHING) * measured : measured
  return {
    ...next,
    bytesPerSecond: speed,
    uploadSpeed: speedText(speed),
    measuredAt: now,
    measuredBytes: sentBytes,
  }
}
