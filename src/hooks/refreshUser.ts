import { useUserStore } from '@/store/modules/user'
import { fetchUser } from '@/utils/session/sign-in'

/** The number may have been changed on another phone. Returns false if the service doesn't answer. */
export async function refreshUser(): Promise<boolean> {
  const user = useUserStore()
  const [session, version] = [user.getSession(), user.getInfoVersion()]
  const known = await fetchUser()
  if (!known || session !== user.getSession()) return false
  // The user has changed something meanwhile.
  if (version !== user.getInfoVersion()) return refreshUser()
  user.setUserInfo({ ...user.userInfo, ...known })
  return true
}
