import { createSharedComposable, useIntervalFn } from '@vueuse/core'
import dayjs from 'dayjs'
import { onScopeDispose, ref } from 'vue'
import { onAppShow } from '@/kit/app'

const INTERVAL = 30_000

/** The local date, "YYYY-MM-DD"; also right after midnight and after a night in the background. */
export const useToday = createSharedComposable(() => {
  const read = () => dayjs().format('YYYY-MM-DD')
  const today = ref(read())
  const update = () => void (today.value = read())
  useIntervalFn(update, INTERVAL)
  onScopeDispose(onAppShow(update))
  return today
})
