import { existsSync } from 'node:fs'
import sharp from 'sharp'
import { writeWhole } from './whole-file'

/**
 * The picture as a processing query wants it: upright, and no side longer than it says. Made once and kept beside the
 * original. What is no picture stays as it is.
 */
export async function fitted(file: string, process = ''): Promise<string> {
  const [, longest] = /^image\/.*resize,m_lfit,l_(\d{1,4})/.exec(process) ?? []
  if (!longest) return file
  const small = `${file}.${longest}`
  if (existsSync(small)) return small
  const side = Number(longest)
  const picture = sharp(file).rotate().resize(side, side, { fit: 'inside', withoutEnlargement: true })
  try {
    await writeWhole(small, (arriving) => picture.toFile(arriving))
    return small
  } catch {
    return file
  }
}
