import { controlledAsync, KitFailure } from './controls'

const SILENCE_TIMEOUT = 30_000

/** `total` is 0 while it is unknown. */
export type OnProgress = (received: number, total: number) => void

/** Reads a whole answer and reports its progress. */
export function readBody(response: Response, onProgress: OnProgress = () => {}): Promise<Blob> {
  const total = Number(response.headers.get('content-length'))
  let received = 0
  const progressStream = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(chunk, controller) {
      received += chunk.length
      onProgress(received, total)
      controller.enqueue(chunk)
    },
  })
  const type = response.headers.get('content-type') ?? ''
  return new Response(response.body?.pipeThrough(progressStream), {
    headers: { 'content-type': type },
  }).blob()
}

/** Every status but 200 is a failure, and so is a connection that brings nothing for `SILENCE_TIMEOUT`. */
export const download = controlledAsync(
  'http.download',
  async (url: string, { signal, onProgress }: { signal?: AbortSignal; onProgress?: OnProgress } = {}) => {
    signal?.throwIfAborted()
    const connection = new AbortController()
    const end = () => connection.abort()
    signal?.addEventListener('abort', end, { once: true })
    let silence = setTimeout(end, SILENCE_TIMEOUT)
    try {
      const response = await fetch(url, {
        signal: connection.signal,
        cache: 'no-store',
        credentials: 'omit',
      })
      if (response.status !== 200) throw new KitFailure(`download:fail status ${response.status}`)
      return await readBody(response, (received, total) => {
        clearTimeout(silence)
        silence = setTimeout(end, SILENCE_TIMEOUT)
        onProgress?.(received, total)
      })
    } finally {
      clearTimeout(silence)
    }
  },
)
