import { type Ref, watch } from 'vue'
import { onShow, setPopGesture } from '@/kit/pages'

/** A lock or a full-screen viewer inside a page must not be swiped away with the page while one of its flags is on. */
export function useLockEntrySwipeBack(covers: Ref<boolean> | Ref<boolean>[]): void {
  const flags = [covers].flat()
  const apply = () => setPopGesture(flags.some((flag) => flag.value) ? 'none' : 'close')
  watch(flags, apply, { immediate: true })
  onShow(apply)
}
