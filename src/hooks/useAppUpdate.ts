import { onScopeDispose, ref } from 'vue'
import { openPermissionSettings } from '@/hooks/permission'
import { openUrl, restart } from '@/kit/app'
import { files } from '@/kit/files'
import { installer } from '@/kit/installer'
import { logger } from '@/kit/log'
import { platform } from '@/kit/system'
import {
  compareVersions,
  fetchUpdate,
  getCurrentVersion,
  isNewer,
  type PackageType,
  type UpdateInfo,
} from '@/utils/app-update'
import { fetchPackage, PackageRefused } from '@/utils/app-update/package'
import {
  dropPendingUpdate,
  forgetPendingUpdate,
  isIgnored,
  pendingUpdate,
  setPendingUpdate,
} from '@/utils/app-update/records'
import { toastHelper } from '@/utils/toast'

const CHECK_INTERVAL = 3000
const MAX_INSTALL_FAILURES = 3
const log = logger('[AppUpdate]')
const toast = (title: string) => toastHelper.showToast({ title })

/** An update is installed and used after a restart. */
const hasPendingUpdate = ref(false)

/** Finds, downloads and installs new versions of the app. What the user hasn't asked for fails silently. */
export function useAppUpdate() {
  const isDownloading = ref(false)
  /** In percent. */
  const downloadProgress = ref(0)
  const downloadedFilePath = ref('')
  let lastCheckAt = -CHECK_INTERVAL
  let download: AbortController | undefined
  const isInstalling = ref(false)

  /**
   * Returns an update to offer, "latest" if there is none, or undefined if there is nothing to say. Silent updates
   * are installed at once.
   */
  async function checkUpdate(isAsked: boolean): Promise<UpdateInfo | 'latest' | undefined> {
    if (performance.now() - lastCheckAt < CHECK_INTERVAL) return undefined
    lastCheckAt = performance.now()
    const update = await fetchUpdate()
    if (!update) {
      if (isAsked) toast('检查更新失败')
      return undefined
    }
    const { version, force, silent } = update
    if (!isNewer(update)) return 'latest'
    if (!force && !isAsked && isIgnored(version)) return undefined
    if (pendingUpdate()?.version === version) {
      if (isAsked) await checkPendingUpdate(true)
      return undefined
    }
    if (!silent) return update
    if (isAsked) toast('发现新版本，正在后台为您静默准备中...')
    void installInBackground(update, isAsked)
    return undefined
  }

  async function installInBackground(update: UpdateInfo, isAsked: boolean): Promise<void> {
    const filePath = await downloadUpdate(update, isAsked)
    if (!filePath) return
    setPendingUpdate({ version: update.version, filePath, retryCount: 0 })
    await checkPendingUpdate(isAsked)
  }

  /** Returns the path of the package, or undefined after a failure or `abortDownload`. */
  async function downloadUpdate(update: UpdateInfo, isAsked = true): Promise<string | undefined> {
    abortDownload()
    const { signal } = (download = new AbortController())
    isDownloading.value = true
    downloadProgress.value = 0
    downloadedFilePath.value = ''
    try {
      const filePath = await fetchPackage(update, { signal, onProgress: showProgress })
      downloadedFilePath.value = filePath
      return filePath
    } catch (error) {
      if (signal.aborted) return undefined
      log.error('the update was not downloaded:', error)
      if (isAsked) toast(error instanceof PackageRefused ? '更新安装失败' : '下载失败，请检查网络')
      return undefined
    } finally {
      if (!signal.aborted) isDownloading.value = false
    }
  }

  /** Never goes back, also when a failed download starts again. */
  function showProgress(received: number, total: number): void {
    if (total) downloadProgress.value = Math.max(downloadProgress.value, Math.floor((received / total) * 100))
  }

  function abortDownload(): void {
    download?.abort()
    isDownloading.value = false
  }
  onScopeDispose(abortDownload)

  /** Asks before it restarts the app, unless `force` is set. On iOS `path` is the address of the store. */
  async function installPackage(
    path: string,
    type: PackageType,
    { force = false, isWanted = () => true }: { force?: boolean; isWanted?: () => boolean } = {},
  ): Promise<void> {
    if (isInstalling.value) return
    isInstalling.value = true
    try {
      if (type === 'native') await installApp(path)
      else if (force || (await askForRestart())) {
        await installer.installResources(path)
        forgetPendingUpdate()
        hasPendingUpdate.value = true
        // The user may have gone on to something else.
        if (isWanted()) restart()
      }
    } catch (error) {
      // The file may be gone: the next tap downloads it again.
      downloadedFilePath.value = ''
      await countFailure(error)
      toast('更新安装失败')
    } finally {
      isInstalling.value = false
    }
  }

  /** Installs what was downloaded in the background. Returns true if an update waits for a restart or a new try. */
  async function checkPendingUpdate(isAsked = false): Promise<boolean> {
    const pending = pendingUpdate()
    if (!pending || isInstalling.value) return hasPendingUpdate.value
    isInstalling.value = true
    try {
      const isOutdated = compareVersions(pending.version, getCurrentVersion()) <= 0
      if (isOutdated || !(await files.exists(pending.filePath))) {
        await dropPendingUpdate(pending)
        return hasPendingUpdate.value
      }
      await installer.installResources(pending.filePath)
      forgetPendingUpdate()
      hasPendingUpdate.value = true
      toastHelper.showToast({ title: '更新成功，请重启App', duration: 3000, mask: false })
    } catch (error) {
      await countFailure(error)
      if (isAsked) toast('更新安装失败')
    } finally {
      isInstalling.value = false
    }
    return hasPendingUpdate.value || pendingUpdate() !== undefined
  }

  return {
    isDownloading,
    downloadProgress,
    downloadedFilePath,
    hasPendingUpdate,
    isInstalling,
    checkUpdate,
    downloadUpdate,
    abortDownload,
    installPackage,
    checkPendingUpdate,
  }
}

async function askForRestart(): Promise<boolean> {
  const { confirm } = await toastHelper.showModal({
    title: '更新提示',
    content: '新版本资源已就绪，是否立即重启应用生效？',
    confirmText: '立即重启',
    cancelText: '稍后重启',
  })
  return confirm
}

async function installApp(path: string): Promise<void> {
  if (platform() === 'ios') return openUrl(path)
  if (await installer.isAllowed()) return installer.installApp(path)
  const { confirm } = await toastHelper.showModal({
    title: '安装权限提示',
    content: '安装更新需要开启“允许安装未知应用”权限，请在随后的设置页面中找到当前应用并开启。',
    confirmText: '去开启',
  })
  if (confirm) openPermissionSettings(installer.openSettings)
}

async function countFailure(error: unknown): Promise<void> {
  log.error('the update was not installed:', error)
  const pending = pendingUpdate()
  if (!pending) return
  const retryCount = pending.retryCount + 1
  if (retryCount < MAX_INSTALL_FAILURES) setPendingUpdate({ ...pending, retryCount })
  else await dropPendingUpdate(pending)
}
