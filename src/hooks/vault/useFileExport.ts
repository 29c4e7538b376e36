import { until } from '@vueuse/core'
import { useThisPage } from '@/hooks/useThisPage'
import { useTosDownloader } from '@/hooks/useTosDownloader'
import { files } from '@/kit/files'
import { pause } from '@/kit/pause'
import { useAppLockStore } from '@/store/modules/app-lock'
import { toastHelper } from '@/utils/toast'
import { buildDownloadTarget, isPdfForOtherApp } from '@/utils/vault/stored-file'

/** Phones answer before the other app opens. This is the time that they need, in ms. */
const OPEN_DELAY = 1200
/** A return from reading there within this time isn't locked, in ms. */
const READING_TIME = 30_000

const toast = (title: string, icon?: 'success') => toastHelper.showToast({ title, icon })

/** Returns whether the other app has opened. The trip there ends with the return. */
async function openElsewhere(path: string): Promise<boolean> {
  const lock = useAppLockStore()
  const trip = lock.beginTrip(READING_TIME)
  if (!trip) return false
  try {
    await files.openDocument(path)
    await pause(OPEN_DELAY)
    return true
  } catch {
    lock.endTrip(trip)
    return false
  }
}

/** Saves stored files of the vault on the phone, for other apps. A file is downloaded once. */
export function useFileExport() {
  const { waitFor } = useThisPage()
  const { isDownloading, progress, startDownload } = useTosDownloader()
  let isExporting = false

  /** Returns the path on the phone. */
  async function download(url: string, fileName: string): Promise<string> {
    const { bucket, ...target } = buildDownloadTarget(url)
    if (await files.exists(target.savePath)) return target.savePath
    const file = startDownload({ ...target, bucket: bucket || undefined, fileName })
    const hasBegun = until(progress).toMatch((percent) => percent > 0)
    await waitFor('准备下载...', Promise.race([file, hasBegun]), false)
    return file
  }

  async function exportFile(url: string, name: string): Promise<void> {
    if (isDownloading.value) return toast('正在下载，请稍候')
    // The second tap of a double tap.
    if (isExporting) return
    isExporting = true
    try {
      const path = await download(url, name)
      const isPdf = isPdfForOtherApp(name)
      const isOpen = isPdf && (await openElsewhere(path))
      // Only the build's own engine saves it here, where the user can't look.
      if (!isOpen && (await files.exists(path))) await files.saveForUser(path, name)
      toast(isOpen ? '导出成功' : isPdf ? '文件已下载' : '已保存到应用下载目录', 'success')
    } catch (error) {
      toast((error as Error).message || 'TOS 下载失败，请稍后重试')
    } finally {
      isExporting = false
    }
  }

  return { isDownloading, progress, exportFile }
}
