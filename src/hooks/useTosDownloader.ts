import type { DownloadReport } from '@contract/shell'
import { clamp } from '@vueuse/core'
import { computed, onScopeDispose, readonly, ref, shallowRef } from 'vue'
import { runAndLog } from '@/kit/errors'
import { files } from '@/kit/files'
import { storage } from '@/kit/storage'
import { useTosCredentialStore } from '@/store/modules/tos-credential'
import {
  addNativeEngineListeners,
  cancelDownload,
  CREDENTIAL_FAILURE,
  downloadFiles,
  hasNativeUploadEngine,
} from '@/utils/native-upload-engine'

interface DownloadOptions {
  objectKey: string
  /** By default the credential's. */
  bucket?: string
  /** For the vault's files. */
  isKms?: boolean
  /** A download that starts again with the same id goes on from the progress last shown. */
  taskId?: string
  /** By default `fileName` in the app's download folder. */
  savePath?: string
  fileName?: string
}

interface Download {
  options: DownloadOptions
  taskId: string
  savePath: string
  hasNewCredential: boolean
  wasCancelled: boolean
  /** Whether the engine knows the download. */
  isSent: boolean
  finish: (savePath: string) => void
  fail: (error: Error) => void
}

const FAILED = '下载失败'

/** A name that can't lead to another folder. */
function safeFileName(name = ''): string {
  const safe = name.trim().replace(/[\\/:*?"<>|]/g, '_')
  return /^\.{0,2}$/.test(safe) ? 'download_file' : safe
}

const progressKey = (taskId: string) => `tos_download_progress_${taskId}` as const

/**
 * Downloads a file of the object storage to the phone, one at a time. An expired credential is renewed once. When the
 * component goes the download is cancelled, and `startDownload` never answers.
 */
export function useTosDownloader() {
  const credentials = useTosCredentialStore()
  const running = shallowRef<Download>()
  /** 0 to 100. */
  const progress = ref(0)
  let stopListening: (() => void) | undefined

  /** Returns the path of the file. Throws an error whose message can be shown. */
  async function startDownload(options: DownloadOptions): Promise<string> {
    if (!hasNativeUploadEngine()) throw new Error('当前环境未找到 TOS 原生下载能力')
    if (running.value) throw new Error('下载任务正在执行')
    stopListening = addNativeEngineListeners({
      'native-download-progress': onEvent(showProgress),
      'native-download-complete': onEvent(({ taskId, savePath, finish }, event) => {
        storage.remove(progressKey(taskId))
        finish(event.savePath || savePath)
      }),
      'native-download-error': onEvent(retryOrFail),
      'native-download-cancelled': onEvent(sendAgain),
    })
    if (!stopListening) throw new Error(FAILED)
    const { taskId = `download_${crypto.randomUUID()}`, fileName } = options
    const path = options.savePath || `_downloads/${safeFileName(fileName)}`
    progress.value = clamp(Number(storage.get(progressKey(taskId))) || 0, 0, 100)
    try {
      return await new Promise((finish, fail) => {
        const savePath = runAndLog(() => files.toAbsolute(path)) || path
        const state = { hasNewCredential: false, wasCancelled: false, isSent: false }
        running.value = { options, taskId, savePath, ...state, finish, fail }
        void send(running.value)
      })
    } finally {
      end()
    }
  }

  function end(): void {
    running.value = undefined
    stopListening?.()
  }

  async function send(download: Download): Promise<void> {
    const { options, taskId, savePath, hasNewCredential, fail } = download
    const { objectKey, bucket, isKms } = options
    try {
      const credential = await credentials.getCredential(isKms, hasNewCredential)
      // The page may have closed meanwhile.
      if (running.value !== download) return
      download.isSent = true
      const target = { taskId, savePath, objectKey, bucket: bucket || credential.bucket }
      // The credential's headers are for uploads.
      await downloadFiles([{ ...credential, ...target, headers: undefined }])
    } catch (error) {
      fail(error as Error)
    }
  }

  const onEvent =
    (handle: (download: Download, event: DownloadReport) => void) => (event: DownloadReport) => {
      if (running.value?.isSent && event.taskId === running.value.taskId) handle(running.value, event)
    }

  function showProgress({ taskId }: Download, event: DownloadReport): void {
    // After an interruption the engine may begin anew.
    progress.value = clamp(Number(event.progress) || 0, progress.value, 100)
    storage.set(progressKey(taskId), progress.value)
  }

  /** Only a closing page cancels: it had begun the same file, so the engine has ignored this download. */
  function sendAgain(download: Download): void {
    if (download.wasCancelled) return download.fail(new Error(FAILED))
    download.wasCancelled = true
    void send(download)
  }

  function retryOrFail(download: Download, { errorCode = '', errorMessage }: DownloadReport): void {
    const message = errorMessage || FAILED
    if (download.hasNewCredential) return download.fail(new Error('TOS 临时凭证刷新超过 2 次，请稍后重试'))
    const mayNeedCredential = message.includes(FAILED) || CREDENTIAL_FAILURE.test(`${errorCode} ${message}`)
    if (!mayNeedCredential) return download.fail(new Error(message))
    download.hasNewCredential = true
    void send(download)
  }

  onScopeDispose(() => {
    // Nobody waits for the answer any more.
    if (running.value?.isSent) void cancelDownload(running.value.taskId).catch(() => {})
    end()
  })

  return {
    isDownloading: computed(() => running.value !== undefined),
    progress: readonly(progress),
    startDownload,
  }
}
