import type { MediaKind } from '@/kit/media'

/** What may be selected together. */
export interface Limits {
  /** Of photos and videos together. */
  count: number
  maxImageCount: number
  maxVideoCount: number
  /** Whether photos and videos may be mixed. */
  allowMix: boolean
}

interface MediaFile {
  type: MediaKind
  /** In bytes. */
  size?: number
}

const MAX_VIDEO_SIZE = 200 * 1024 * 1024
export const isTooLarge = ({ type, size = 0 }: MediaFile): boolean =>
  type === 'video' && size > MAX_VIDEO_SIZE

/**
 * Which of the chosen files may be added to the selection, and what the user must be told. What is selected decides the
 * kind; in an empty selection a video goes before photos. With nothing chosen it tells whether the selection is full.
 */
export function admit<Chosen extends MediaFile>(
  selected: MediaFile[],
  chosen: Chosen[],
  { count, maxImageCount, maxVideoCount, allowMix }: Limits,
): { admitted: Chosen[]; notice?: string } {
  const room = Math.max(0, count - selected.length)
  const usable = chosen.filter((file) => !isTooLarge(file))
  const sizeNotice = usable.length < chosen.length ? '视频过大，建议压缩后上传（最大200MB）' : undefined
  if (allowMix) return { admitted: usable.slice(0, room), notice: sizeNotice }

  const isVideo = (selected[0] ?? usable.find(({ type }) => type === 'video'))?.type === 'video'
  const most = isVideo ? maxVideoCount : maxImageCount
  const mostText = isVideo ? `最多只能选择${most}个视频` : `最多只能选择${most}张图片`
  if (selected.length && selected.length >= most)
    return { admitted: [], notice: isVideo ? '视频只能选择1个且不能与图片混合' : mostText }

  const matching = usable.filter(({ type }) => (type === 'video') === isVideo)
  const admitted = matching.slice(0, Math.min(room, most - selected.length))
  if (matching.length < usable.length) return { admitted, notice: '视频和图片不能混合选择' }
  return { admitted, notice: selected.length + matching.length > most ? mostText : sizeNotice }
}
