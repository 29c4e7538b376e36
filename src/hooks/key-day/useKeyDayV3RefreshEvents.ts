import type { Ref } from 'vue'
import { bus } from '@/kit/bus'
import { useOpenerChannel } from '@/kit/pages'
import { useUserStore } from '@/store/modules/user'
import { clearKeyDayListCaches, removeKeyDayFromListCaches } from '@/utils/key-day/cache'
import type { KeyDayChange } from '@/utils/key-day/events'

/** Takes a key day out of all lists, also if they can't be loaded again. */
export function announceDeletion(userId: string, id: string): void {
  removeKeyDayFromListCaches(userId, id)
  bus.emit('key-day-deleted', { id })
}

/** Tells the lists and the page that opened this one what has changed. */
export function useKeyDayV3RefreshEvents({ categoryId }: { categoryId: Readonly<Ref<string>> }) {
  const user = useUserStore()
  const opener = useOpenerChannel()
  let isTelling = false

  function emitRefresh(change: KeyDayChange = {}): void {
    const userId = String(user.userInfo?.id ?? '')
    isTelling = true
    if (change.deleted && change.id) announceDeletion(userId, change.id)
    else clearKeyDayListCaches(userId)
    bus.emit('refresh-key-day-v3')
    if (categoryId.value && !change.deleted)
      bus.emit('refresh-key-day-v3-with-tab', { categoryId: categoryId.value })
    isTelling = false
    opener.emit('refreshKeyDayV3', change)
  }

  /** Not called for what this page tells itself. */
  const onRefreshElsewhere = (listener: () => void) =>
    bus.on('refresh-key-day-v3', () => {
      if (!isTelling) listener()
    })

  return { emitRefresh, onRefreshElsewhere, opener }
}
export type KeyDayRefreshEvents = ReturnType<typeof useKeyDayV3RefreshEvents>
