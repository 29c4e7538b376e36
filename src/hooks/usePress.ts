import type { TouchHandlers } from '@/kit/touch'

/**
 * A long press is followed by a click; this ignores that click:
 * `<li v-touch="onPress(openMenu)" @click="onTap(open)">`. Without a function a long press is a tap.
 */
export function usePress() {
  let wasLong = false
  const onPress = (longPress?: () => void): TouchHandlers => ({
    start: () => {
      wasLong = false
    },
    longPress() {
      if (!longPress) return
      wasLong = true
      longPress()
    },
  })
  const onTap = (tap: () => void): void => {
    if (!wasLong) tap()
  }
  return { onPress, onTap }
}
