import { globalData } from '@/kit/app'
import { bus } from '@/kit/bus'
import { getConfig } from './config'

declare module '@/kit/bus' {
  interface BusEvents {
    __UNI_TOKEN_REFRESHED__: { success: boolean }
  }
}

const STARTED_AT = '__UNI_TOKEN_REFRESHING__'

/** Refreshes the token and announces start and end. */
export async function refreshTokenAcrossEngines(config = getConfig()): Promise<boolean> {
  if (!config?.refreshToken) return false
  const isFirst = !(STARTED_AT in globalData)
  if (isFirst) globalData[STARTED_AT] = Date.now()
  const success = await config.refreshToken()
  if (isFirst) {
    delete globalData[STARTED_AT]
    bus.emit('__UNI_TOKEN_REFRESHED__', { success })
  }
  return success
}
