import type {
  CreatedTasks,
  DisposeRequest,
  DownloadRequest,
  EngineAnswer,
  EngineCapabilities,
  NativeEvents,
  PickRequest,
  StartRequest,
  TaskSnapshot,
  TransferKind,
  UriRequest,
} from '@contract/shell'
import { firstAnswer } from '@/kit/ask-plugin'
import { randomBytes } from '@/kit/crypto'
import { runAndLog } from '@/kit/errors'
import { files } from '@/kit/files'
import { isOfShell, nativeEvents, plugin } from '@/kit/plugins'

/** The phone's upload engine: it picks, uploads and downloads files, also while the app is in the background. */
const ENGINE = 'native-upload-engine'
const MIN_VERSION = 1
const MEBIBYTE = 1024 * 1024
export const MAX_UPLOAD_SIZE = 500 * MEBIBYTE
/** Making tasks copies files and draws the covers of videos. */
const CREATE_TIMEOUT = 60_000

/** Phones leave out fields. */
export type NativeTaskSnapshot = Partial<Omit<TaskSnapshot, 'state'>> & { taskId: string; state?: string }

export type PickTasksResult = Omit<CreatedTasks, 'tasks'> & { tasks?: NativeTaskSnapshot[] }

export const UPLOAD_ERROR = {
  PluginUnavailable: 'PLUGIN_UNAVAILABLE',
  IncompatibleVersion: 'INCOMPATIBLE_CAPABILITIES_VERSION',
  CredentialExpired: 'CREDENTIAL_EXPIRED',
  CreateFailed: 'NATIVE_ENGINE_CREATE_FAILED',
  StartFailed: 'NATIVE_ENGINE_START_FAILED',
  FileTooLarge: 'FILE_TOO_LARGE',
  Interrupted: 'UPLOAD_INTERRUPTED',
} as const

/** Matches code or message of a transfer that needs a new credential. Each engine has its own codes. */
export const CREDENTIAL_FAILURE =
  /expiredtoken|tokenexpired|invalidsecuritytoken|security token|credential|400|403/i

/** An error whose message can be shown to the user. */
export class EngineError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

/** "文件不能超过500MB" */
export function sizeLimitText(limit = MAX_UPLOAD_SIZE): string {
  const mebibytes = Math.floor(limit / MEBIBYTE)
  return `文件不能超过${mebibytes >= 1024 ? `${Math.floor(mebibytes / 1024)}GB` : `${mebibytes}MB`}`
}

export const hasNativeUploadEngine = (): boolean => plugin(ENGINE) !== undefined

function parseAnswer<Answer extends EngineAnswer>(answer: unknown): Answer {
  if (typeof answer !== 'string') return answer as Answer
  try {
    return JSON.parse(answer) as Answer
  } catch {
    return { success: false, errorMessage: answer } as Answer
  }
}

type Method = keyof NonNullable<ReturnType<typeof plugin<typeof ENGINE>>>

/** Throws `missingText` if the engine lacks the method or doesn't answer. Without an argument only the callback goes. */
async function ask<Answer extends EngineAnswer>(
  method: Method,
  argument: object | string | undefined,
  missingText: string,
  timeout?: number,
): Promise<Answer> {
  const engine = plugin(ENGINE) as Partial<Record<Method, (...args: unknown[]) => unknown>> | undefined
  const args =
    argument === undefined ? [] : [typeof argument === 'string' ? argument : JSON.stringify(argument)]
  const answer = await firstAnswer<unknown>(
    // An empty answer is an answer too.
    (resolve) =>
      engine?.[method] ? engine[method](...args, (value: unknown) => resolve(value ?? {})) : resolve(),
    timeout,
  )
  if (answer === undefined) throw new EngineError(UPLOAD_ERROR.PluginUnavailable, missingText)
  return parseAnswer<Answer>(answer)
}

/** Throws if the engine has refused. */
function requireSuccess<Answer extends EngineAnswer>(
  answer: Answer,
  code: string,
  fallbackText: string,
): Answer {
  if (answer.success !== false) return answer
  throw new EngineError(answer.errorCode || code, answer.errorMessage || answer.message || fallbackText)
}

export async function getCapabilities(): Promise<EngineCapabilities> {
  const capabilities = await ask<EngineCapabilities>('getCapabilities', undefined, '原生上传引擎不可用')
  requireSuccess(capabilities, UPLOAD_ERROR.PluginUnavailable, '原生上传引擎不可用')
  const { version = 0 } = capabilities
  if (Number(version) >= MIN_VERSION) return capabilities
  const message = `原生上传引擎协议版本过低，请升级 App。当前版本：${version}，最低版本：${MIN_VERSION}`
  throw new EngineError(UPLOAD_ERROR.IncompatibleVersion, message)
}

/** Opens the engine's picker. The new tasks must still be started. */
export const pickAndCreateTasks = (request: PickRequest): Promise<PickTasksResult> =>
  ask('pickAndCreateTasks', request, '原生上传引擎不可用', Infinity)

/** Makes one task for each file, in order, with the caller's ids. Too large files get none. */
export async function createTasksFromUris(request: UriRequest): Promise<PickTasksResult> {
  const missingText = '原生上传引擎本地任务创建能力不可用'
  const readable = async (one: UriRequest['uris'][number]) => ({ ...one, uri: await files.forShell(one.uri) })
  const uris = isOfShell(ENGINE) ? await Promise.all(request.uris.map(readable)) : request.uris
  const answer = await ask<PickTasksResult>(
    'createTasksFromUris',
    { maxSize: MAX_UPLOAD_SIZE, ...request, uris },
    missingText,
    CREATE_TIMEOUT,
  )
  return requireSuccess(answer, UPLOAD_ERROR.CreateFailed, '创建上传任务失败')
}

/** All tasks that the engine still holds. */
export async function getTaskSnapshot(): Promise<NativeTaskSnapshot[]> {
  type Answer = EngineAnswer & { tasks?: NativeTaskSnapshot[] }
  const answer = await ask<Answer>('getTaskSnapshot', undefined, '原生上传引擎快照能力不可用')
  return requireSuccess(answer, UPLOAD_ERROR.PluginUnavailable, '原生上传引擎快照能力不可用').tasks ?? []
}

export async function startTasks(request: StartRequest): Promise<void> {
  const answer = await ask('startTasks', request, '原生上传引擎启动能力不可用')
  requireSuccess(answer, UPLOAD_ERROR.StartFailed, '启动上传失败')
}

/** Stops and deletes tasks. `cleanupSource` also deletes the app's own copies of their files. */
export async function disposeTaskArtifacts(request: DisposeRequest): Promise<void> {
  try {
    const answer = await ask('disposeTaskArtifacts', request, '原生上传引擎统一处置能力不可用')
    requireSuccess(answer, UPLOAD_ERROR.PluginUnavailable, '原生上传引擎统一处置能力不可用')
  } catch {
    await disposeOneByOne(request)
  }
}

/** For engines that don't have `disposeTaskArtifacts`, or refuse it. */
async function disposeOneByOne({ taskIds, cleanupSource }: DisposeRequest): Promise<void> {
  for (const taskId of taskIds) await ask('cancelTask', taskId, '原生上传引擎取消能力不可用')
  if (cleanupSource) await ask('cleanupSourceFiles', { taskIds }, '原生上传引擎源文件清理能力不可用')
  for (const taskId of taskIds) await ask('clearTask', taskId, '原生上传引擎清理能力不可用')
}

/** Progress and result come as the events "native-download-…". */
export async function downloadFiles(files: DownloadRequest[]): Promise<void> {
  const answer = await ask('downloadFiles', { files }, '原生上传引擎下载能力不可用')
  requireSuccess(answer, 'DOWNLOAD_FAILED', '原生下载启动失败')
}

export async function cancelDownload(taskId: string): Promise<void> {
  const answer = await ask('cancelDownload', taskId, '原生上传引擎下载取消能力不可用')
  requireSuccess(answer, 'DOWNLOAD_CANCEL_FAILED', '取消下载失败')
}

/**
 * Listens to events of the engine, by name. Returns the function that ends this, or undefined if the phone can't send
 * events.
 */
export function addNativeEngineListeners(listeners: {
  [Name in keyof NativeEvents]?: (payload: NativeEvents[Name]) => void
}): (() => void) | undefined {
  const events = nativeEvents()
  const entries = Object.entries(listeners) as [keyof NativeEvents, (payload: unknown) => void][]
  const remove = () => entries.forEach(([name, listener]) => events?.removeEventListener?.(name, listener))
  const isListening = runAndLog(() => {
    if (!events?.addEventListener) return false
    for (const [name, listener] of entries) events.addEventListener(name, listener)
    return true
  })
  if (isListening) return remove
  remove()
  return undefined
}

/** From the last "." on, in lower case; '' if there is none. */
function getFileExtension(fileName: string): string {
  const name = fileName.trim()
  const dot = name.lastIndexOf('.')
  if (dot <= 0 || dot === name.length - 1) return ''
  return name
    .slice(dot)
    .replace(/[^a-z\d.]/gi, '')
    .toLowerCase()
}

/** Stored objects can be read by everybody who knows their address, so nobody may guess it. */
function createObjectId(): string {
  const random = Array.from(randomBytes(16), (byte) => byte.toString(16).padStart(2, '0')).join('')
  return (Date.now().toString(16) + random).slice(0, 32)
}

/** A new name in the object storage. Pictures are always stored as JPEG. */
export function buildObjectKey(prefix: string, fileName: string, mediaType: TransferKind): string {
  const name = createObjectId() + (mediaType === 'image' ? '.jpg' : getFileExtension(fileName))
  const folder = prefix.trim().replace(/\/+$/, '')
  return folder ? `${folder}/${name}`.replace(/\/+/g, '/') : name
}
