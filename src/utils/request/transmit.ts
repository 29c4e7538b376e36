import * as http from '@/kit/http'
import type { RequestOptions } from './options'
import type { CallContext } from './send'

const TIMEOUT = 10_000
const UPLOAD_TIMEOUT = 30_000

export function transmit({ options, config, token, origin }: CallContext): http.HttpTask {
  const { method = 'POST', files, formData } = options
  const header = {
    ...(!files && { 'Content-Type': 'application/json' }),
    os: 'wx_miniapp',
    timestamp: String(Date.now()),
    ...config.getHeaders?.(),
    'Inherit-Token': origin.inheritToken,
    ...options.header,
    ...(token && { Authorization: token }),
  }
  const url = options.url.startsWith('http') ? options.url : config.baseUrl + options.url
  if (files) return http.upload({ url, files, formData, header, timeout: options.timeout ?? UPLOAD_TIMEOUT })
  const timeout = options.timeout ?? config.timeout ?? TIMEOUT
  return http.request({ ...withBody(url, method, options.data), method, header, timeout })
}

/** A DELETE request has no body: its data goes into the address. */
function withBody(url: string, method: string, data: RequestOptions['data']) {
  if (method.toUpperCase() !== 'DELETE' || typeof data !== 'object') return { url, data }
  const query = Object.entries(data).map((pair) => pair.map(encodeURIComponent).join('='))
  return { url: url + (url.includes('?') ? '&' : '?') + query.join('&') }
}
