import { position } from '@/kit/location'
import { wgs84ToGcj02 } from '@/utils/map'
import { cityAt } from '@/utils/region/city'
import { ensurePermission } from './permission'

/** Finds the city where the phone is, or says why it can't. Asks for the permission first. */
export async function locateCity(): ReturnType<typeof cityAt> {
  const isAllowed = await ensurePermission('location').catch(() => false)
  if (!isAllowed) return { message: '获取定位失败，请在设置中开启定位权限' }
  const found = await position().catch(() => undefined)
  return found ? cityAt(wgs84ToGcj02(found.longitude, found.latitude)) : { message: '定位失败' }
}
