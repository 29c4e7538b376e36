import { computed, ref } from 'vue'
import { useNoScreenshots } from '@/hooks/useNoScreenshots'
import { onHide, onShow, onUnload, pageList } from '@/kit/pages'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'

/**
 * Whether this page may show vault content and ask for it. The vault closes when its token is lost: the user has left
 * the app, or the service refuses the token. What the page holds in memory stays. Screenshots are forbidden meanwhile.
 *
 *   <VaultLock v-if="isLockShown" />
 *   <main v-if="isOpen">…</main>
 */
export function useVaultGate() {
  const user = useUserStore()
  const vault = useSafeVaultStore()
  const appLock = useAppLockStore()
  useNoScreenshots()
  const isInFront = ref(true)
  onShow(() => (isInFront.value = true))
  onHide(() => (isInFront.value = false))

  // Whoever leaves the vault closes it.
  onUnload(() => {
    if (!pageList().some(({ route }) => route.startsWith('pages/vault/'))) vault.clearSafeBoxToken()
  })

  /** Heirs need no vault password: the service shows them what the owner shares. */
  const isHeir = computed(() => user.inheritToken !== '')
  const isOpen = computed(() => isHeir.value || vault.safeBoxToken !== '')
  /** Only the page on top asks for the password, and not behind the app lock. */
  const isLockShown = computed(() => !isOpen.value && isInFront.value && !appLock.isResumeAuthActive)

  return { isOpen, isHeir, isLockShown, close: vault.clearSafeBoxToken }
}
