import { computed } from 'vue'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'

/**
 * Whether vault content may be shown and asked for. The vault closes when its token is lost: the app was left, or the
 * service refuses the token. Each page then hides its content and asks for the password in its own way.
 */
export function useVaultGate() {
  const user = useUserStore()
  const vault = useSafeVaultStore()
  const appLock = useAppLockStore()

  /** Heirs need no vault password: the service shows them what the owner shares. */
  const isHeir = computed(() => user.inheritToken !== '')
  /** The app lock covers everything, and the token may come back behind it. */
  const isOpen = computed(() => isHeir.value || vault.safeBoxToken !== '' || appLock.isResumeAuthActive)

  return { isOpen, isHeir, close: vault.clearSafeBoxToken }
}
