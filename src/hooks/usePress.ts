import type { TouchHandlers } from '@/kit/touch'

/**
 * Tells a tap from a long press, whose lifted finger gives a tap too:
 * `<li v-touch="onPress(openMenu)" @click="onTap(open)">`
 */
export function usePress() {
  let wasLong = false
  const onPress = (longPress: () => void): TouchHandlers => ({
    start: () => {
      wasLong = false
    },
    longPress() {
      wasLong = true
      longPress()
    },
  })
  const onTap = (tap: () => void): void => {
    if (!wasLong) tap()
  }
  return { onPress, onTap }
}
