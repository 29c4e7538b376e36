import { useThisPage } from '@/hooks/useThisPage'
import { useTosDownloader } from '@/hooks/useTosDownloader'
import { files } from '@/kit/files'
import { platform } from '@/kit/system'
import { withPickerGuard } from '@/store/modules/app-lock'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import { getFileExtension, type VaultAttachment } from '@/utils/vault/attachments'
import { buildDownloadTarget, isPreviewableFile } from '@/utils/vault/stored-file'

/** Time a phone needs to open the file in another app, in ms. */
const OPEN_DELAY = 1200

const toast = (title: string, icon?: 'success') => toastHelper.showToast({ title, icon })

/** Opens and exports the stored files of a vault item. A file is downloaded once. */
export function useStoredFile() {
  const { waitFor } = useThisPage()
  const { isDownloading, progress, startDownload } = useTosDownloader()

  /** Returns the path on the phone, or undefined after a failure, which it has shown. */
  async function download({ url, name }: VaultAttachment): Promise<string | undefined> {
    if (isDownloading.value) return void toast('正在下载，请稍候')
    const { bucket, ...target } = buildDownloadTarget(url)
    if (await files.exists(target.savePath)) return target.savePath
    const request = { ...target, bucket: bucket || undefined, fileName: name || 'exported_file' }
    try {
      return await waitFor('准备下载...', startDownload(request), false)
    } catch (error) {
      return void toast((error as Error).message || 'TOS 下载失败，请稍后重试')
    }
  }

  /** Android opens PDF files in another app. */
  const needsOtherApp = (name = '') => platform() === 'android' && getFileExtension(name) === 'pdf'

  const showFile = (path: string, name = '导出预览') =>
    guardedNavigateTo({ url: pageUrl('pages/vault/export-preview', { path, name }) })

  /** Shows the file if the app can; otherwise a page offers to export it. */
  async function open(item: VaultAttachment): Promise<void> {
    const { name = '', url } = item
    if (needsOtherApp(name) || !isPreviewableFile(name))
      return void guardedNavigateTo({ url: pageUrl('pages/vault/file-preview', { name, url }) })
    const path = await download(item)
    if (path) showFile(path, name)
  }

  async function exportFile(item: VaultAttachment): Promise<void> {
    const path = await download(item)
    if (!path) return
    if (needsOtherApp(item.name)) {
      const isOpen = await withPickerGuard(() => files.openDocument(path), OPEN_DELAY).then(
        () => true,
        () => false,
      )
      toast(isOpen ? '导出成功' : '文件已下载', 'success')
    } else if (isPreviewableFile(item.name ?? '')) {
      toast('导出成功', 'success')
      showFile(path, item.name)
    } else toast('已保存到应用下载目录', 'success')
  }

  return { isDownloading, progress, open, exportFile }
}
