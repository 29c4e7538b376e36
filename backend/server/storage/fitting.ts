import { existsSync } from 'node:fs'
import sharp from 'sharp'
import { writeWhole } from './whole-file'

// An SVG file can show the files beside it, those of others' vaults too.
sharp.block({ operation: ['VipsForeignLoadSvg'] })

/**
 * The picture as a processing query wants it: upright, and its longer (`l_`) or shorter (`s_`) side no longer than it
 * says. Made once and kept beside the original. What is no picture stays as it is. Returns undefined for an impossible
 * length.
 */
export async function fitted(file: string, process = ''): Promise<string | undefined> {
  const [, which, length] = /^image\/.*resize,m_lfit,([ls])_([^,/]*)/.exec(process) ?? []
  if (length === undefined) return file
  if (!/^[1-9]\d{0,3}$/.test(length)) return undefined
  const isShorter = which === 's'
  const small = `${file}.${isShorter ? 's' : ''}${length}`
  if (existsSync(small)) return small
  const side = Number(length)
  const fit = isShorter ? 'outside' : 'inside'
  const picture = sharp(file).rotate().resize(side, side, { fit, withoutEnlargement: true })
  try {
    await writeWhole(small, (arriving) => picture.toFile(arriving))
    return small
  } catch {
    return file
  }
}
