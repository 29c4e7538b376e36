/** Marks the text in a sample screenshot. */
export const TEXT_KEYWORD = 'Mivra text'

const HEAD_SIZE = 65_536

/** The text that a sample screenshot carries for the simulated text recognition. */
export async function textInPng(file: Blob): Promise<string | undefined> {
  if (file.type !== 'image/png') return undefined
  const head = new Uint8Array(await file.slice(0, HEAD_SIZE).arrayBuffer())
  const name = [...`iTXt${TEXT_KEYWORD}`].map((letter) => letter.charCodeAt(0))
  const start = head.findIndex((_, index) => name.every((code, offset) => head[index + offset] === code))
  if (start < 0) return undefined
  const length = new DataView(head.buffer).getUint32(start - 4)
  const end = start + 4 + length
  return new TextDecoder().decode(head.subarray(start + name.length + 5, end))
}
