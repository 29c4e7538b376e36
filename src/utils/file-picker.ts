import { askPlugin } from '@/kit/ask-plugin'
import { randomBytes } from '@/kit/crypto'
import { plugin } from '@/kit/plugins'
import { normalizeAppDisplayPath, type UploadMediaItem } from './upload-media-item'

interface PickedFile {
  path?: string
  tempFilePath?: string
  name?: string
  mimeType?: string
  size?: number
}

declare module '@/kit/plugins' {
  interface Plugins {
    /** Only on iOS. */
    'Uni-FilePicker': {
      pickFiles(
        options: { types: string[]; allowMultiple: boolean },
        answer: (answer: { files?: PickedFile[] }) => void,
      ): void
    }
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return []
  }
}

async function choose(count: number): Promise<PickedFile[]> {
  if (plugin('Uni-FilePicker')) {
    const options = { types: ['public.item'], allowMultiple: count > 1 }
    return (await askPlugin('Uni-FilePicker', 'pickFiles', [options], Infinity))?.files ?? []
  }
  const answer = await askPlugin('picture-selector', 'openFiles', [count, 'prompt'], Infinity)
  const files = typeof answer === 'string' ? parse(answer) : answer
  return Array.isArray(files) ? (files as PickedFile[]) : []
}

/** Characters that aren't allowed in names of files. */
const cleanName = (name: string) => name.replace(/[\\/:*?"<>|]/g, '_').trim() || 'unknown_file'

/**
 * Lets the user choose files of any kind. They may be more than `count`: some phones have no limit. The list is empty
 * after a cancel.
 */
export async function pickLocalFiles(count: number): Promise<UploadMediaItem[]> {
  const picked = await choose(count)
  return picked.flatMap(({ path, tempFilePath, name, mimeType, size }) => {
    const url = normalizeAppDisplayPath(path || tempFilePath)
    if (!url) return []
    return {
      id: `file_${Date.now()}_${randomBytes(6).join('')}`,
      type: 'file' as const,
      url,
      name: cleanName(name || url.split('/').at(-1)!),
      mimeType,
      size: Number(size) || undefined,
    }
  })
}
