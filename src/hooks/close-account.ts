import { watch } from 'vue'
import { onAppShow } from '@/kit/app'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { storeLogoutMessage } from '@/utils/logout-state'
import { call } from '@/utils/request'
import { refreshUser } from './refreshUser'

declare module '@/kit/storage' {
  interface StoredValues {
    /** Whose closing was sent, while nobody knows whether it arrived. */
    'varnel:account:closing': string
  }
}

const KEY = 'varnel:account:closing'
const log = logger('[CloseAccount]')

async function finish(userId: string): Promise<void> {
  storeLogoutMessage('注销申请已提交，7天内重新登录将自动取消')
  try {
    // The start doesn't need it.
    const { forgetUser } = await import('./forget-user')
    await forgetUser(userId)
    forgetClosing()
  } catch (error) {
    log.error('the next start removes what is left of the account:', error)
  }
}

/** The account is deleted in 7 days unless the user signs in again. */
export async function closeAccount(): Promise<boolean> {
  const user = useUserStore()
  const userId = user.userInfo?.id ?? ''
  storage.set(KEY, userId)
  const [error] = await call('account/close', {}, { isShowToast: true })
  // Only the answer may be lost: then the service knows this session no more, and the next call ends it.
  const isOpen = error && (error.code !== 0 || (await refreshUser()))
  if (isOpen) forgetClosing()
  if (error && user.token) return false
  await finish(userId)
  return true
}

/** The service still knows the session, or the user has signed out by himself. */
export const forgetClosing = (): void => storage.remove(KEY)

/** Finds out what has become of a closing without an answer. */
export function watchClosing(): void {
  const user = useUserStore()
  async function check(): Promise<void> {
    const userId = storage.get(KEY)
    if (!userId) return
    // The service has ended the session, so the closing had arrived.
    if (!user.token) await finish(userId)
    else if (await refreshUser()) forgetClosing()
  }
  void check()
  // Only a call of a living session brings these.
  watch(
    () => user.userInfo,
    () => user.token && forgetClosing(),
  )
  onAppShow(check)
  bus.on('user:session-ended', check)
}
