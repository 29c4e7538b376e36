import { type Ref, watchEffect } from 'vue'
import { usePopGesture } from '@/kit/pages'

/** Turns off iOS's swipe back while one of these flags is true. */
export function useLockEntrySwipeBack(flags: Ref<boolean> | Ref<boolean>[]): void {
  const popGesture = usePopGesture()
  watchEffect(() => (popGesture.value = [flags].flat().some((flag) => flag.value) ? 'none' : 'close'))
}
