import { storage } from '@/kit/storage'
import { text } from '../answers'
import { call } from '../request'
import { closingUser, forgetClosing } from './closing-mark'

interface Tokens {
  token: string
  refreshToken: string
}

declare module '@/kit/storage' {
  interface StoredValues {
    /** Of sessions that have ended here, but perhaps not at the service. */
    'varnel:logout:sessions': Tokens[]
  }
}

const KEY = 'varnel:logout:sessions'
const REFUSED = 401
const read = () => storage.get(KEY) || []

/**
 * The user signs out, and the service may not hear of it: it would go on sending his reminders to this phone. Must be
 * called before the sign-out is sent, because the app can end at any time.
 */
export const keepLogout = (session: Tokens): void => storage.set(KEY, [...read(), session])
export const forgetLogout = (token: string): void =>
  storage.set(
    KEY,
    read().filter((session) => session.token !== token),
  )

/** Whether the service has ended the session, or knows it no more. `code` is that of the error, if there is one. */
export const isLogoutDone = (code?: number): boolean => code === undefined || code === REFUSED

const withoutSession = { needToken: false, isShowToast: false } as const

async function logOut(token: string): Promise<number | undefined> {
  const options = { ...withoutSession, header: { Authorization: `Bearer ${token}` } }
  // After a sign-out nobody could tell whether the closing had arrived: the service forgets the session either way.
  if (closingUser()) {
    const [error, answer] = await call('user/info', {}, options)
    if (error) return error.code ?? 0
    // Another user may have signed out on this phone before.
    const userId = text(answer?.user?.id)
    if (!userId || userId === closingUser()) forgetClosing()
  }
  const [error] = await call('account/logout', {}, options)
  return error && (error.code ?? 0)
}

let sending: Promise<void> | undefined

/** Tells the service of the sign-outs that didn't reach it. */
export const sendLateLogout = (): Promise<void> =>
  (sending ??= sendAll().finally(() => (sending = undefined)))
export const hasLateLogout = (): boolean => read().length > 0

async function sendAll(): Promise<void> {
  for (const { token, refreshToken } of read()) {
    let code = await logOut(token)
    if (code === REFUSED) {
      // The token may only be too old.
      const [error, fresh] = await call('token/refresh', { refresh_token: refreshToken }, withoutSession)
      const renewed = text(fresh?.access_token)
      if (renewed) keepLogout({ token: renewed, refreshToken: text(fresh?.refresh_token) || refreshToken })
      code = renewed ? await logOut(renewed) : (error?.code ?? REFUSED)
      if (renewed) forgetLogout(token)
      if (renewed && isLogoutDone(code)) forgetLogout(renewed)
    }
    if (isLogoutDone(code)) forgetLogout(token)
  }
}
