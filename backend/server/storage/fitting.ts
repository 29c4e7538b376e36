import { existsSync } from 'node:fs'
import sharp from 'sharp'
import { writeWhole } from './whole-file'

// An SVG file can show the files beside it, those of others' vaults too.
sharp.block({ operation: ['VipsForeignLoadSvg'] })

/**
 * The picture as a processing query wants it: upright, and no side longer than it says. Made once and kept beside the
 * original. What is no picture stays as it is. Returns undefined for an impossible length.
 */
export async function fitted(file: string, process = ''): Promise<string | undefined> {
  const [, longest] = /^image\/.*resize,m_lfit,l_([^,/]*)/.exec(process) ?? []
  if (longest === undefined) return file
  if (!/^[1-9]\d{0,3}$/.test(longest)) return undefined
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
