import { type Ref, watchEffect } from 'vue'
import { usePopGesture } from '@/kit/pages'

/** A lock or a full-screen viewer inside a page must not be swiped away with the page while one of its flags is on. */
export function useLockEntrySwipeBack(covers: Ref<boolean> | Ref<boolean>[]): void {
  const popGesture = usePopGesture()
  watchEffect(() => (popGesture.value = [covers].flat().some((flag) => flag.value) ? 'none' : 'close'))
}
