import { globalData } from '@/kit/app'
import type { RequestConfig } from './options'

const KEY = '__requestConfig'

export const getConfig = (): RequestConfig | undefined => globalData[KEY] as RequestConfig | undefined
export const setConfig = (config: RequestConfig): void => void (globalData[KEY] = config)

export function requireConfig(): RequestConfig {
  const config = getConfig()
  if (!config) throw new Error('Call setupRequest() before any request.')
  return config
}
