import type { Ref } from 'vue'
import { bus } from '@/kit/bus'
import { isFree, openLayer } from '@/kit/layers'
import { pageList } from '@/kit/pages'
import { untilIdle } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo } from '@/utils/navigation'
import { requestSiteNotifications, type SiteNotification } from '@/utils/site-notification'

const FIRST_DELAY = 1000
const NEXT_DELAY = 400

/**
 * Announcements of the service. Fetched once per session and shown one at a time, never above the lock or below a
 * dialog.
 */
export function useSiteNotifications(isLocked: Ref<boolean>) {
  const user = useUserStore()
  let isFetched = false
  let isShowing = false
  let queue: SiteNotification[] = []

  async function fetchSiteNotifications(): Promise<void> {
    if (!user.token || isFetched) return
    isFetched = true
    const session = user.getSession()
    await untilIdle()
    if (session !== user.getSession()) return
    const [, notifications] = await requestSiteNotifications()
    if (!notifications?.length || !isFetched) return
    queue.push(...notifications)
    if (!isShowing) setTimeout(showFirst, FIRST_DELAY)
  }

  /** Not on the launch page: the next session fetches them again. */
  function showFirst(): void {
    const top = pageList().at(-1)
    if (top && !top.route.includes('pages/launch/')) return showNextSiteNotification()
    reset()
  }

  function showNextSiteNotification(): void {
    const top = pageList().at(-1)?.route
    if (isShowing || isLocked.value || top === 'pages/common/notification' || top === 'pages/auth/index')
      return
    const [next, ...rest] = queue
    if (!next) return
    if (!isFree()) return showSoon()
    storage.set('temp_notification_data', next)
    // Nothing else comes while the card opens.
    const endLayer = openLayer({})
    isShowing = guardedNavigateTo({
      url: '/pages/common/notification',
      animationType: 'fade-in',
      scope: 'app',
      fail: () => (isShowing = false),
      complete: endLayer,
    })
    if (isShowing) queue = rest
    else {
      endLayer()
      showSoon()
    }
  }

  function reset(): void {
    isFetched = false
    queue = []
  }

  const showSoon = () => void setTimeout(showNextSiteNotification, NEXT_DELAY)

  bus.on('notification-closed', () => {
    isShowing = false
    showSoon()
  })
  // Shows waiting cards after the lock's page has closed.
  bus.on('auth:success', () => setTimeout(showSoon, FIRST_DELAY))

  return { fetchSiteNotifications, reset }
}
