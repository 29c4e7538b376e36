import { storage } from '@/kit/storage'
import { text } from '../answers'
import { call } from '../request'

interface Tokens {
  token: string
  refreshToken: string
}

declare module '@/kit/storage' {
  interface StoredValues {
    'varnel:logout:tokens': Tokens
  }
}

const KEY = 'varnel:logout:tokens'

/**
 * The user signs out, and the service may not hear of it: it would go on sending his reminders to this phone. Must be
 * called before the sign-out is sent, because the app can end at any time.
 */
export const keepLogout = (tokens: Tokens): void => storage.set(KEY, tokens)
export const forgetLogout = (): void => storage.remove(KEY)

const withoutSession = { needToken: false, isShowToast: false } as const

/** Tells the service of the last sign-out that didn't reach it. */
export async function sendLateLogout(): Promise<void> {
  const kept = storage.get(KEY)
  if (!kept) return
  const logOut = async (token: string) => {
    const header = { Authorization: `Bearer ${token}` }
    const [error] = await call('account/logout', {}, { ...withoutSession, header })
    return error?.code
  }

  let code = await logOut(kept.token)
  if (code === 401) {
    const [error, fresh] = await call('token/refresh', { refresh_token: kept.refreshToken }, withoutSession)
    code = fresh?.access_token ? await logOut(fresh.access_token) : error?.code
    const tokens = { token: text(fresh?.access_token), refreshToken: text(fresh?.refresh_token) }
    if (code === 0 && tokens.token) return keepLogout(tokens)
  }
  if (code !== 0 && JSON.stringify(storage.get(KEY)) === JSON.stringify(kept)) forgetLogout()
}
