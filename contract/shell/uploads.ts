/**
 * A file on the phone: an absolute path, with or without "file://", or what the web view can load itself, such as
 * "blob:…". The app may add "file://", and encodes nothing. Never "http://…" or "https://…": such a file counts as stored
 * by the services, and isn't uploaded.
 */
export type LocalPath = string

export type TransferKind = 'image' | 'video' | 'file'

/** A task as sent in events and lists. Always complete: a missing field has no value. */
export interface TaskSnapshot {
  taskId: string
  state:
    | 'pending'
    | 'processing'
    | 'compressing'
    | 'staging'
    | 'waiting'
    | 'uploading'
    | 'success'
    | 'error'
    | 'cancelled'
  /** 0 to 100. */
  progress: number
  sentBytes: number
  totalBytes: number
  size: number
  fileName: string
  mimeType: string
  /**
   * One of the request's `mediaTypes`: a picture that was chosen as a "file" is a "file". A `UriRequest` has none: there
   * the `mimeType` tells.
   */
  mediaType: TransferKind
  isKms: boolean
  retryable: boolean
  bucket?: string
  objectKey?: string
  /** Of the stored object, needed for "success". If the host begins with "tos-", the path begins with the bucket. */
  url?: string
  etag?: string
  /** The storage's own code or status, such as "ExpiredToken" or "403": the next try then has a new credential. */
  errorCode?: string
  /** Shown to the user, like those of refused calls and downloads. */
  errorMessage?: string
  /** A picture of the file. The editor shows a video without it as a grey field. */
  thumbPath?: LocalPath
  /** The file itself. */
  previewUri?: LocalPath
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
  uris: { uri: LocalPath; clientTaskId: string; fileName?: string; mimeType?: string; maxSize?: number }[]
}

export interface EngineAnswer {
  /** False if the engine refuses. */
  success: boolean
  errorCode?: string
  errorMessage?: string
  message?: string
}

/**
 * Without `vault`, `tosUpload` and the picker that is needed, "picture-selector" serves; for files "Uni-FilePicker", or
 * on Android the web's file chooser.
 */
export interface EngineCapabilities extends EngineAnswer {
  /** At least 1. */
  version?: number | string
  vault?: boolean
  pickMedia?: boolean
  pickCamera?: boolean
  pickFile?: boolean
  tosUpload?: boolean
}

export interface CreatedTasks extends EngineAnswer {
  tasks?: TaskSnapshot[]
  pickedCount?: number
  /** Number of files that were too large and got no task. */
  skippedBySize?: number
  /** Tells the user why other files are missing. */
  warningMessage?: string
}

/**
 * The build's own engine (`src/kit/stand-ins/upload-engine`) sends it in headers, as the services in `backend` want it,
 * and signs nothing: a storage that wants signed requests needs another engine.
 */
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
  /** Deletes the app's own copies, never a file of the album. */
  cleanupSource?: boolean
  removeRecord?: boolean
}

export interface DownloadRequest extends TransferCredential {
  taskId: string
  /** Begins with "/mivra/": the shell decides where that is. "/mivra/_downloads/" is where the user finds his files. */
  savePath: LocalPath
  bucket: string
  objectKey: string
  versionId?: string
  headers?: Record<string, string>
}

export interface DownloadReport {
  taskId: string
  /** 0 to 100. */
  progress?: number
  /** That of the request. */
  savePath?: LocalPath
  errorCode?: string
  errorMessage?: string
}

type JsonOf<_Record> = string
type Answer<Record = EngineAnswer> = (answer: Record | JsonOf<Record>) => void

/** Picks, uploads and downloads files, also while the app is in the background. Tasks outlive the app's run. */
export interface UploadEnginePlugin {
  getCapabilities(answer: Answer<EngineCapabilities>): void
  /**
   * The tasks wait for `startTasks`. After a cancel there are none; without a list another picker opens.
   *
   * Copy large files after the answer, in the state "staging": the app shows nothing before, and may call `startTasks`
   * meanwhile. `previewUri` and `thumbPath` must load from the answer on. If the phone ends the app while the user chooses,
   * the next start removes the tasks: so copy what the camera takes to the album, but nothing for the vault (`isKms`).
   */
  pickAndCreateTasks(request: JsonOf<PickRequest>, answer: Answer<CreatedTasks>): void
  /** One task for each file, in order, with the ids given. Copies "blob:…" files: they end with the app's run. */
  createTasksFromUris(request: JsonOf<UriRequest>, answer: Answer<CreatedTasks>): void
  /** All tasks that weren't cleared. One whose transfer has died, also with the phone, is an "error". */
  getTaskSnapshot(answer: Answer<EngineAnswer & { tasks?: TaskSnapshot[] }>): void
  /**
   * An "image" whose `objectKey` ends with ".jpg" leaves as JPEG, without place and camera data; all else leaves unchanged.
   * A failed task can be started again, and is no "error" any more when this answers. Events before that don't count.
   */
  startTasks(request: JsonOf<StartRequest>, answer: Answer): void
  cancelTask(taskId: string, answer: Answer): void
  clearTask(taskId: string, answer: Answer): void
  cleanupSourceFiles(request: JsonOf<Pick<DisposeRequest, 'taskIds'>>, answer: Answer): void
  disposeTaskArtifacts(request: JsonOf<DisposeRequest>, answer: Answer): void
  /** One that is running already goes on. */
  downloadFiles(request: JsonOf<{ files: DownloadRequest[] }>, answer: Answer): void
  /** "native-download-cancelled" follows. */
  cancelDownload(taskId: string, answer: Answer): void
}
