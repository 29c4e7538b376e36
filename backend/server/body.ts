import { refuse } from '../calls/refusal'

/** Bytes that one call may bring. */
export const LONGEST_BODY = 2 * 1024 * 1024

/** Takes an oversized body off the line as well, without keeping it: the connection serves the next call. */
export async function readBody(incoming: AsyncIterable<Buffer>): Promise<string> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of incoming) {
    size += piece.length
    if (size <= LONGEST_BODY) pieces.push(piece)
  }
  return size <= LONGEST_BODY ? Buffer.concat(pieces).toString() : refuse('内容过大', 413)
}
