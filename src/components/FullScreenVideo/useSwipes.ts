import { clamp } from '@vueuse/core'
import { computed, type Ref, ref } from 'vue'
import { info, platform } from '@/kit/system'
import type { Touch, TouchHandlers } from '@/kit/touch'
import { formatDuration } from '@/utils/text'

/** A finger within this distance from its start, in px, taps. */
const TAP_DISTANCE = 10
/** A swipe over the whole width seeks this far, in seconds, or over the whole video if that is shorter. */
const SEEK_RANGE = 90
const MIN_BRIGHTNESS = 0.2

const percent = (share: number) => `${Math.round(share * 100)}%`

/**
 * Swipes over a video: sideways seeks, up and down changes the brightness in the left half and the volume in the
 * right half. On an iPhone both halves change the brightness, as only its keys change the volume.
 */
export function useSwipes(video: {
  position: Ref<number>
  duration: Ref<number>
  isMuted: Ref<boolean>
  /** Drawn turned by 90° if the phone is upright. */
  isAcross: Ref<boolean>
  seek: (seconds: number) => void
}) {
  const { position, duration, isMuted, isAcross, seek } = video
  const volume = ref(1)
  const brightness = ref(1)
  /** Where the video goes on when the finger is lifted. */
  const target = ref<number>()
  const changed = ref<'position' | 'volume' | 'brightness'>()
  let startValue = 0

  /** The swipe as the user sees it, as a part of the video's width and height. */
  function swipeOf({ x, y, dx, dy }: Touch) {
    const { windowWidth: width, windowHeight: height } = info()
    return isAcross.value && height > width
      ? { start: (y - dy) / height, right: dy / height, up: dx / width }
      : { start: (x - dx) / width, right: dx / width, up: -dy / height }
  }

  function begin({ start, right, up }: ReturnType<typeof swipeOf>): void {
    if (Math.abs(right) > Math.abs(up)) changed.value = 'position'
    else changed.value = start < 0.5 || platform() === 'ios' ? 'brightness' : 'volume'
    startValue = { position, volume, brightness }[changed.value].value
  }

  const touch: TouchHandlers = {
    move(touch) {
      const swipe = swipeOf(touch)
      if (!changed.value) {
        if (Math.hypot(touch.dx, touch.dy) < TAP_DISTANCE) return
        touch.claim()
        begin(swipe)
      }
      if (changed.value === 'position') {
        const range = Math.min(SEEK_RANGE, duration.value)
        target.value = clamp(startValue + swipe.right * range, 0, duration.value)
      } else if (changed.value === 'brightness') {
        brightness.value = clamp(startValue + swipe.up, MIN_BRIGHTNESS, 1)
      } else if (!isMuted.value) volume.value = clamp(startValue + swipe.up, 0, 1)
    },
    end() {
      if (target.value !== undefined) seek(target.value)
      endSwipe()
    },
    cancel: endSwipe,
  }

  function endSwipe(): void {
    target.value = changed.value = undefined
  }

  /** For the next video. */
  function reset(): void {
    endSwipe()
    volume.value = brightness.value = 1
  }

  /** What the finger is changing; '' if nothing. */
  const hint = computed(() => {
    if (target.value !== undefined)
      return `${formatDuration(target.value)} / ${formatDuration(duration.value)}`
    if (changed.value === 'brightness') return `亮度 ${percent(brightness.value)}`
    if (changed.value === 'volume') return isMuted.value ? '已静音' : `音量 ${percent(volume.value)}`
    return ''
  })

  return { touch, volume, brightness, target, hint, endSwipe, reset }
}
