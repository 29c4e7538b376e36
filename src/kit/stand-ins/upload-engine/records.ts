export type TransferKind = 'image' | 'video' | 'file'

/** A task as sent in events and lists. Always complete: a missing field has no value. */
export interface TaskSnapshot {
  taskId: string
  state: 'pending' | 'waiting' | 'compressing' | 'uploading' | 'success' | 'error' | 'cancelled'
  /** 0 to 100. */
  progress: number
  sentBytes: number
  totalBytes: number
  size: number
  fileName: string
  mimeType: string
  mediaType: TransferKind
  isKms: boolean
  retryable: boolean
  bucket?: string
  objectKey?: string
  /** Of the stored object. */
  url?: string
  etag?: string
  errorCode?: string
  errorMessage?: string
  thumbPath?: string
  previewUri?: string
}

export interface PickRequest {
  /** What the files are for, such as "moment" or "vault". */
  scene?: string
  mediaTypes: TransferKind[]
  sourceType: 'album' | 'camera' | 'file'
  maxCount?: number
  maxVideoCount?: number
  maxSize?: number
  allowMixedSelection?: boolean
  isKms?: boolean
}

export interface UriRequest {
  maxSize?: number
  uris: { uri: string; clientTaskId: string; fileName?: string; mimeType?: string; maxSize?: number }[]
}

export interface CreatedTasks {
  success: true
  tasks: TaskSnapshot[]
  pickedCount: number
  /** Number of files that were too large and got no task. */
  skippedBySize: number
  /** Tells the user why other files are missing. */
  warningMessage?: string
}

export interface TransferCredential {
  endpoint: string
  region: string
  accessKey: string
  secretKey: string
  securityToken: string
  expireTime: string
}

export interface StartRequest extends TransferCredential {
  taskIds: string[]
  bucket: string
  compressImage?: boolean
  compressVideo?: boolean
  tasks: { taskId: string; objectKey: string; headers?: Record<string, string>; isKms?: boolean }[]
}

export interface DisposeRequest {
  taskIds: string[]
  cancelActive?: boolean
  cleanupSource?: boolean
  removeRecord?: boolean
}

export interface DisposalResult {
  success: true
  deletedCount: number
  skippedCount: number
  cancelledCount: number
  deletedTaskFileCount: number
  deletedSourceFileCount: number
  removedRecordCount: number
  tasks: { taskId: string; removed: boolean; skipped: boolean; reason?: string }[]
}

export interface DownloadRequest extends TransferCredential {
  taskId: string
  savePath: string
  bucket: string
  objectKey: string
  versionId?: string
  headers?: Record<string, string>
}
