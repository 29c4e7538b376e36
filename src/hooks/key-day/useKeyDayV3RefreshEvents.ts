import type { Ref } from 'vue'
import { bus } from '@/kit/bus'
import { useOpenerChannel } from '@/kit/pages'
import { useUserStore } from '@/store/modules/user'
import { clearKeyDayListCaches, removeKeyDayFromListCaches } from '@/utils/key-day/cache'
import type { KeyDayChange } from '@/utils/key-day/events'

/** Tells the lists and the page that opened this one what has changed. */
export function useKeyDayV3RefreshEvents({ categoryId }: { categoryId: Readonly<Ref<string>> }) {
  const user = useUserStore()
  const opener = useOpenerChannel()
  let isTelling = false

  function emitRefresh(change: KeyDayChange = {}): void {
    const userId = String(user.userInfo?.id ?? '')
    if (change.deleted && change.id) removeKeyDayFromListCaches(userId, change.id)
    else clearKeyDayListCaches(userId)

    isTelling = true
    bus.emit('refresh-key-day-v3')
    if (categoryId.value) bus.emit('refresh-key-day-v3-with-tab', { categoryId: categoryId.value })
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
