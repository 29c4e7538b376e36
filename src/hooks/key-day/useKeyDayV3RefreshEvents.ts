import type { KeyDayUpdateRequest } from '@contract/key-days'
import type { Ref } from 'vue'
import { bus } from '@/kit/bus'
import { useUserStore } from '@/store/modules/user'
import { clearKeyDayListCaches, removeKeyDayFromListCaches } from '@/utils/key-day/cache'

declare module '@/kit/bus' {
  interface BusEvents {
    'refresh-key-day-v3': void
    'key-day-deleted': { id: string }
    'key-day-saved': KeyDayUpdateRequest
    /** The category of the key day that has changed, and whether it was there before. */
    'refresh-key-day-v3-with-tab': { categoryId: string; wasThere: boolean }
  }
}

/** Takes a key day out of all lists, also if they can't be loaded again. */
export function announceDeletion(userId: string, id: string): void {
  removeKeyDayFromListCaches(userId, id)
  bus.emit('key-day-deleted', { id })
}

/** Tells the lists that something has changed. */
export function useKeyDayV3RefreshEvents({
  categoryId,
  wasThere = () => false,
}: {
  categoryId: Readonly<Ref<string>>
  wasThere?: () => boolean
}) {
  const user = useUserStore()
  let isTelling = false

  function emitRefresh({ saved, deletedId }: { saved?: KeyDayUpdateRequest; deletedId?: string } = {}): void {
    const userId = String(user.userInfo?.id ?? '')
    isTelling = true
    if (deletedId) announceDeletion(userId, deletedId)
    else clearKeyDayListCaches(userId)
    if (saved) bus.emit('key-day-saved', saved)
    bus.emit('refresh-key-day-v3')
    if (categoryId.value && !deletedId)
      bus.emit('refresh-key-day-v3-with-tab', { categoryId: categoryId.value, wasThere: wasThere() })
    isTelling = false
  }

  /** Not called for what this page tells itself. */
  const onRefreshElsewhere = (listener: () => void) =>
    bus.on('refresh-key-day-v3', () => {
      if (!isTelling) listener()
    })

  return { emitRefresh, onRefreshElsewhere }
}
export type KeyDayRefreshEvents = ReturnType<typeof useKeyDayV3RefreshEvents>
