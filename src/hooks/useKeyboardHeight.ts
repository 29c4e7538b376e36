import { onScopeDispose, type Ref, ref } from 'vue'
import * as keyboard from '@/kit/keyboard'

/** In px, 0 while the keyboard is hidden. */
export function useKeyboardHeight(): Ref<number> {
  const height = ref(keyboard.height())
  onScopeDispose(keyboard.onHeight((next) => (height.value = next)))
  return height
}
