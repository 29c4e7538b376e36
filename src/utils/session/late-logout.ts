import { storage } from '@/kit/storage'
import { call } from '../request'

declare module '@/kit/storage' {
  interface StoredValues {
    'varnel:logout:token': string
  }
}

const KEY = 'varnel:logout:token'

/** The user has signed out, but the service hasn't heard of it: it would go on sending his reminders to this phone. */
export const keepLogout = (token: string): void => storage.set(KEY, token)

/** Tells the service of the last sign-out that didn't reach it. */
export async function sendLateLogout(): Promise<void> {
  const token = storage.get(KEY)
  if (!token) return
  const header = { Authorization: `Bearer ${token}` }
  const [error] = await call('account/logout', {}, { needToken: false, isShowToast: false, header })
  if (error?.code !== 0 && storage.get(KEY) === token) storage.remove(KEY)
}
