import type { PickedFile } from '@contract/shell'
import { android } from '@/kit/android'
import { askPlugin } from '@/kit/ask-plugin'
import { randomBytes } from '@/kit/crypto'
import { files } from '@/kit/files'
import { logger } from '@/kit/log'
import { PICKED } from '@/kit/media'
import { plugin } from '@/kit/plugins'
import { platform } from '@/kit/system'
import { safeDecode } from './safe-decode'
import { toastHelper } from './toast'
import { normalizeAppDisplayPath, type UploadMediaItem } from './upload-media-item'

const log = logger('[file-picker]')

/** Characters that aren't allowed in names of files. */
const cleanName = (name: string) => name.replace(/[\\/:*?"<>|]/g, '_').trim() || 'unknown_file'

/** The app may lose its access to the document at any time, so it gets a copy. */
async function copyDocument(uri: string): Promise<PickedFile> {
  const [row] = await android.query(uri).catch(() => [])
  const name = cleanName(String(row?._display_name || safeDecode(uri.split('/').at(-1)!)))
  const content = await new Response(await android.openInputStream(uri)).blob()
  return { path: await files.add(PICKED, new File([content], name)), name, size: content.size }
}

async function pickOnAndroid(): Promise<PickedFile[]> {
  const copies = await Promise.allSettled((await android.openDocuments()).map(copyDocument))
  const failed = copies.filter(({ status }) => status === 'rejected')
  if (failed.length) {
    log.error('not copied:', failed.length)
    toastHelper.showToast({ title: '文件读取失败' })
  }
  return copies.flatMap((copy) => (copy.status === 'fulfilled' ? copy.value : []))
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return []
  }
}

async function pickOnIos(count: number): Promise<PickedFile[]> {
  if (plugin('Uni-FilePicker')) {
    const options = { types: ['public.item'], allowMultiple: true }
    const answer = await askPlugin('Uni-FilePicker', 'pickFiles', [options], Infinity)
    if (!answer?.files && !answer?.cancelled) throw new Error(answer?.error ?? 'no answer')
    return answer.files ?? []
  }
  if (!plugin('picture-selector')?.openFiles) throw new Error('no picker')
  const answer = await askPlugin('picture-selector', 'openFiles', [count, 'prompt'], Infinity)
  const picked = typeof answer === 'string' ? parse(answer) : answer
  return Array.isArray(picked) ? (picked as PickedFile[]) : []
}

/**
 * Lets the user choose files of any kind: any number of them. The list is empty after a cancel. Throws if the picker
 * fails.
 */
export async function pickLocalFiles(count: number): Promise<UploadMediaItem[]> {
  const picked = await (platform() === 'android' ? pickOnAndroid() : pickOnIos(count))
  return picked.flatMap(({ path, tempFilePath, name, mimeType, size }) => {
    const url = normalizeAppDisplayPath(path || tempFilePath)
    if (!url) return []
    return {
      id: `file_${Date.now()}_${randomBytes(6).join('')}`,
      type: 'file' as const,
      url,
      name: cleanName(name || safeDecode(url.split('/').at(-1)!)),
      mimeType,
      size: Number(size) || undefined,
    }
  })
}
