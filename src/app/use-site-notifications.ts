import type { SiteNotification } from '@contract/session'
import type { Ref } from 'vue'
import { bus } from '@/kit/bus'
import { pageList } from '@/kit/pages'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo } from '@/utils/navigation'
import { call } from '@/utils/request'

const FIRST_AFTER = 1000
const NEXT_AFTER = 400

/** Announcements of the service, fetched once a session and shown one card at a time, never over the lock. */
export function useSiteNotifications(isLocked: Ref<boolean>) {
  const user = useUserStore()
  let isFetched = false
  let isShowing = false
  let queue: SiteNotification[] = []

  async function fetchSiteNotifications(): Promise<void> {
    if (!user.token || isFetched) return
    isFetched = true
    const [, answer] = await call('site_notifications', {}, { isShowToast: false })
    if (!answer?.notifications?.length || !isFetched) return
    queue.push(...answer.notifications)
    if (!isShowing) setTimeout(showFirst, FIRST_AFTER)
  }

  /** Too early on the launch page: the next session start asks again. */
  function showFirst(): void {
    const top = pageList().at(-1)
    if (top && !top.route.includes('pages/launch/')) return showNextSiteNotification()
    forget()
  }

  function showNextSiteNotification(): void {
    const top = pageList().at(-1)?.route
    if (isShowing || isLocked.value || top === 'pages/common/notification' || top === 'pages/auth/index')
      return
    const [next, ...rest] = queue
    if (!next) return
    storage.set('temp_notification_data', next)
    isShowing = guardedNavigateTo({
      url: '/pages/common/notification',
      animationType: 'fade-in',
      scope: 'app',
      fail: () => (isShowing = false),
    })
    if (isShowing) queue = rest
    else showSoon()
  }

  function forget(): void {
    isFetched = false
    queue = []
  }

  const showSoon = () => void setTimeout(showNextSiteNotification, NEXT_AFTER)

  bus.on('notification-closed', () => {
    isShowing = false
    showSoon()
  })
  // Cards that waited behind the lock come once its page has gone.
  bus.on('auth:success', () => setTimeout(showSoon, FIRST_AFTER))

  return { fetchSiteNotifications, forget }
}
