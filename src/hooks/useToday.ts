import { createSharedComposable, useIntervalFn } from '@vueuse/core'
import dayjs from 'dayjs'
import { onScopeDispose, ref } from 'vue'
import { onAppShow } from '@/kit/app'
import { dayInChina } from '@/utils/china-time'

const INTERVAL = 30_000

/** Follows a date, "YYYY-MM-DD"; also right after midnight and after a night in the background. */
const followed = (read: () => string) =>
  createSharedComposable(() => {
    const today = ref(read())
    const update = () => void (today.value = read())
    useIntervalFn(update, INTERVAL)
    onScopeDispose(onAppShow(update))
    return today
  })

export const useToday = followed(() => dayjs().format('YYYY-MM-DD'))

/** For key days. */
export const useTodayInChina = followed(() => dayInChina())
