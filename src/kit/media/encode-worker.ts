import { encode, type EncodeRequest } from './jpeg'

/** Answers with the picture, or with undefined if the file can't be read. */
self.onmessage = async ({ data }: MessageEvent<EncodeRequest>) =>
  self.postMessage(await encode(data).catch(() => undefined))
