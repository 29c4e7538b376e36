import { type Ref, watchEffect } from 'vue'
import { usePopGesture } from '@/kit/pages'

/** Turns off iOS's swipe back while the page shows the vault's lock. */
export function useLockEntrySwipeBack(isLockShown: Ref<boolean>): void {
  const popGesture = usePopGesture()
  watchEffect(() => (popGesture.value = isLockShown.value ? 'none' : 'close'))
}
