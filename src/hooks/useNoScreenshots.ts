import { watch } from 'vue'
import { forbidScreenshots } from '@/kit/system'

/** How many open pages show something private. */
let pageCount = 0

/** Forbids screenshots while the page is open, or only while `isPrivate` returns true. */
export function useNoScreenshots(isPrivate: () => boolean | undefined = () => true): void {
  watch(
    () => isPrivate() === true,
    (isNowPrivate, _, onChange) => {
      if (!isNowPrivate) return
      if (++pageCount === 1) forbidScreenshots(true)
      onChange(() => {
        if (--pageCount === 0) forbidScreenshots(false)
      })
    },
    { immediate: true },
  )
}
