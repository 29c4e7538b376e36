import type { TransferCredential } from '@contract/shell'
import { readBody } from '../../download'

export class TransferFailure extends Error {
  constructor(
    readonly errorCode: string,
    message: string,
  ) {
    super(message)
  }
}

const MESSAGES: Record<string, string> = {
  ExpiredToken: '凭证已过期',
  AccessDenied: '没有权限 (403)',
  NoSuchKey: '文件不存在',
}

async function failureOf(status: number, answer: Blob): Promise<TransferFailure> {
  const code = /"Code":"(\w+)"/.exec(await answer.text())?.[1] ?? `HTTP_${status}`
  return new TransferFailure(code, MESSAGES[code] ?? '传输失败')
}
/** Without progress or answer for so long, the connection counts as lost. */
const SILENCE_TIMEOUT = 30_000
const unreachable = () => new TransferFailure('NETWORK_ERROR', '网络连接失败')

interface Transfer {
  credential: TransferCredential
  objectKey: string
  headers?: Record<string, string>
  signal: AbortSignal
  /** `totalBytes` is 0 while it is unknown. */
  onProgress?: (sentBytes: number, totalBytes: number) => void
}

export const addressOf = ({ endpoint }: TransferCredential, objectKey: string): string =>
  `${endpoint.replace(/\/+$/, '')}/${objectKey}`

const headersOf = ({ credential, headers }: Transfer) => ({
  'x-tos-access-key': credential.accessKey,
  'x-tos-security-token': credential.securityToken,
  ...headers,
})

export interface Upload extends Transfer {
  content: Blob
  /** Added to the address, with "?". */
  query?: string
}

/** Uploads an object and returns its tag. Uses XMLHttpRequest, because `fetch` reports no upload progress. */
export function send(upload: Upload): Promise<string | undefined> {
  const { credential, objectKey, query = '', content, signal, onProgress } = upload
  const request = new XMLHttpRequest()
  request.open('PUT', addressOf(credential, objectKey) + query)
  request.responseType = 'blob'
  for (const [name, value] of Object.entries(headersOf(upload))) request.setRequestHeader(name, value)
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const fail = () => {
      reject(unreachable())
      request.abort()
    }
    let silence = setTimeout(fail, SILENCE_TIMEOUT)
    request.onloadend = () => clearTimeout(silence)
    request.upload.onprogress = ({ loaded, total }) => {
      clearTimeout(silence)
      silence = setTimeout(fail, SILENCE_TIMEOUT)
      onProgress?.(loaded, total)
    }
    signal.addEventListener('abort', () => request.abort(), { once: true })
    request.onabort = () => reject(signal.reason as Error)
    request.onerror = () => reject(unreachable())
    request.onload = () => {
      if (request.status === 200) resolve(/^etag: (.*)$/im.exec(request.getAllResponseHeaders())?.[1])
      else void failureOf(request.status, request.response as Blob).then(reject)
    }
    request.send(content)
  })
}

/** Downloads an object. No cache: cached vault files could be read without a credential. */
export async function receive(download: Transfer): Promise<Blob> {
  const { credential, objectKey, signal, onProgress } = download
  const options: RequestInit = { headers: headersOf(download), cache: 'no-store', signal }
  const response = await fetch(addressOf(credential, objectKey), options).catch(() => {
    throw unreachable()
  })
  if (!response.ok) throw await failureOf(response.status, await response.blob())
  return readBody(response, onProgress).catch(() => {
    throw unreachable()
  })
}
