import { ref } from 'vue'
import { useNoScreenshots } from '@/hooks/useNoScreenshots'
import { useTabLifecycle } from '@/hooks/useTabLifecycle'
import { bus } from '@/kit/bus'
import { onShow } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
/** Of each half of the turn, in ms; also in the style. */
const TURN_TIME = 250

/** The private key days are a world of their own, behind the same proof as the app. The lists turn like a page. */
export function usePrivateMode() {
  const isPrivate = ref(false)
  const isTurned = ref(false)
  let stopWaiting = () => {}
  let isAsking = false
  /** Whether the user has left the app while the lists were turning. */
  let hasLeft = false

  async function turnTo(isPrivateNext: boolean): Promise<void> {
    hasLeft = false
    isTurned.value = true
    await pause(TURN_TIME)
    // A phone stops the pause while the app is hidden.
    isPrivate.value = isPrivateNext && !hasLeft
    isTurned.value = false
  }

  function toggle(): void {
    stopWaiting()
    if (isPrivate.value) return void turnTo(false)
    stopWaiting = bus.once('private-mode-auth:success', () => turnTo(true))
    guardedNavigateTo({
      url: pageUrl('pages/auth/index', { from: 'private_mode' }),
      animationType: 'none',
      success: () => (isAsking = true),
    })
  }

  const { isShown: isTabShown } = useTabLifecycle('keyDay')
  useNoScreenshots(() => isPrivate.value && isTabShown.value)

  // Nothing would ask the next person who opens the app.
  bus.on('app:left-open', () => {
    hasLeft = true
    isPrivate.value = false
  })
  // The user has come back without a proof.
  onShow(() => {
    if (isAsking) setTimeout(stopWaiting, TURN_TIME)
    isAsking = false
  })

  return { isPrivate, isTurned, toggle }
}
