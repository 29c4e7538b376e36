import { useTimeoutFn } from '@vueuse/core'
import { type Ref, watch } from 'vue'
import { onAppShow } from '@/kit/app'
import { storage } from '@/kit/storage'

/** Lets the first screen load before. */
const DELAY = 1200

/** Writes alarms that couldn't be written before: the user may come from the settings, where he has allowed it. */
export function useAlarms(isLocked: Ref<boolean>): void {
  const { start } = useTimeoutFn(async () => {
    if (isLocked.value || !storage.get('keyday_alarms')) return
    const { retryAlarms } = await import('@/hooks/key-day/alarms')
    retryAlarms()
  }, DELAY)
  onAppShow(start)
  watch(isLocked, start)
}
