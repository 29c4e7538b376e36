import { onScopeDispose } from 'vue'
import { onAppHide } from '@/kit/app'
import { useAppLockStore } from '@/store/modules/app-lock'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'

/** Runs when the user leaves an app that asks for no proof on return. A picker of the app itself doesn't count. */
export function useUnlockedLeave(hide: () => unknown): void {
  const lock = useAppLockStore()
  onScopeDispose(
    onAppHide(() => {
      const isOwnTrip = lock.isPicking || lock.isPermissionPromptActive
      if (!isBackgroundAuthEnabled() && !isOwnTrip) hide()
    }),
  )
}
