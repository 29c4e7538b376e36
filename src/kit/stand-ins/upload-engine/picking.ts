import type { CreatedTasks, PickRequest, TaskSnapshot, TransferKind, UriRequest } from '@contract/shell'
import { whileAppHidden } from '../../app'
import { files } from '../../files'
import { openChooser, PICKED } from '../../media/chooser'
import { addTask } from './tasks'

const MAX_SIZE = 500 * 1024 * 1024

const kindOf = (type: string, allowed: TransferKind[] = ['image', 'video']): TransferKind =>
  allowed.find((kind) => type.startsWith(`${kind}/`)) ?? 'file'

/** A phone's picker doesn't let the user choose too much. The browser's does, so the user is told afterwards. */
function limitText({
  mediaTypes,
  maxCount = 9,
  maxVideoCount = 1,
  allowMixedSelection,
}: PickRequest): string {
  const isMixed = allowMixedSelection || mediaTypes.length === 1
  return isMixed ? `最多选${maxCount}个` : `最多选${maxCount}张照片或${maxVideoCount}个视频`
}

export async function pick(request: PickRequest): Promise<CreatedTasks> {
  const { mediaTypes, sourceType, maxCount = 9, maxVideoCount = 1, maxSize = MAX_SIZE, isKms } = request
  const isCamera = sourceType === 'camera'
  const accept = mediaTypes.includes('file') ? '' : mediaTypes.map((kind) => `${kind}/*`).join()
  const chosen = await whileAppHidden(() => openChooser(accept, maxCount > 1 && !isCamera, isCamera))
  const matching = chosen.filter(({ type }) => mediaTypes.includes(kindOf(type, mediaTypes)))
  const small = matching.filter(({ size }) => size <= maxSize)
  let videos = 0
  const accepted = small
    .filter(({ type }) => {
      const kind = kindOf(type, mediaTypes)
      const isMixed = kind !== kindOf(small[0]!.type, mediaTypes)
      return (request.allowMixedSelection || !isMixed) && (kind !== 'video' || ++videos <= maxVideoCount)
    })
    .slice(0, maxCount)
  const others = small.length - accepted.length
  let warningMessage = others ? `${limitText(request)}，\n另外${others}个未添加` : undefined
  const created: TaskSnapshot[] = []
  for (const file of accepted) {
    const { name, type, size } = file
    const source = await files.add(PICKED, file).catch(() => undefined)
    if (!source) {
      warningMessage = '手机存储空间不足，部分文件未添加'
      break
    }
    const kind = kindOf(type, mediaTypes)
    created.push(await addTask(crypto.randomUUID(), source, { name, type, size, kind, isKms }))
  }
  const skippedBySize = matching.length - small.length
  return { success: true, tasks: created, pickedCount: created.length, skippedBySize, warningMessage }
}

/** Creates a task for each entry, in order, with the caller's ids. */
export async function create({ uris, maxSize = MAX_SIZE }: UriRequest): Promise<CreatedTasks> {
  const created: TaskSnapshot[] = []
  let skippedBySize = 0
  for (const { uri, clientTaskId, fileName, mimeType, maxSize: ownMaxSize = maxSize } of uris) {
    const content = await files.read(uri).catch(() => new Blob())
    if (content.size > ownMaxSize) {
      skippedBySize++
      continue
    }
    const type = mimeType || content.type
    const name = fileName || uri.split('/').at(-1)!
    created.push(await addTask(clientTaskId, uri, { name, type, size: content.size, kind: kindOf(type) }))
  }
  return { success: true, tasks: created, pickedCount: created.length, skippedBySize }
}
