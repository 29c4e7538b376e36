import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'
import { storage } from '@/kit/storage'
import { guardedNavigateTo } from '@/utils/navigation'
import type { PickerOptions, PickerResult } from '@/utils/picker/options'

declare module '@/kit/bus' {
  interface BusEvents {
    'common-picker-confirm': PickerResult
    /** Once for each opened picker, after a confirm too. */
    'common-picker-close': void
  }
}

const log = logger('[Picker]')

/** The phone's own picker. False if there is none, or if it fails. */
function openNativePicker(options: PickerOptions, choose: (result: PickerResult) => void): boolean {
  try {
    const native = plugin('UniDatePickerModule')
    if (!native) return false
    if (options.mode === 'selector' || options.mode === 'multiSelector') {
      native.showPicker(options, (chosen) => {
        const rows = chosen?.indices ?? []
        choose(options.mode === 'selector' ? (rows[0] ?? 0) : rows)
      })
    } else {
      const given = { mode: 'date', value: '', dayType: 0, allowDayTypeSwitch: false, ...options } as const
      native.showDatePicker(given, (chosen) => {
        if (chosen?.value) choose({ value: chosen.value, dayType: chosen.dayType ?? given.dayType })
      })
    }
    return true
  } catch (error) {
    log.warn('Global picker native module unavailable:', error)
    return false
  }
}

/**
 * Lets the user choose a date, a time or rows of a list:
 *
 *   const { openGlobalPicker } = useGlobalPicker()
 *   const row = await openGlobalPicker({ title: '毕业时间', mode: 'selector', range: years })
 *
 * Returns undefined if the user cancels, and for a second tap while the picker page is open or opening. The phone's own
 * picker says nothing when it is cancelled: opened again, the earlier one has no answer any more.
 */
export function useGlobalPicker() {
  let stopWaiting = () => {}
  let isPageOpen = false

  async function openGlobalPicker(options: PickerOptions): Promise<PickerResult | undefined> {
    if (isPageOpen) return undefined
    stopWaiting()
    return new Promise((resolve) => {
      const stopListening: (() => void)[] = []
      const end = (result?: PickerResult) => {
        stopListening.forEach((stop) => stop())
        isPageOpen = false
        resolve(result)
      }
      stopWaiting = end
      if (openNativePicker(options, end)) return
      isPageOpen = true
      storage.set('temp_picker_options', options)
      stopListening.push(
        bus.on('common-picker-confirm', end),
        bus.on('common-picker-close', () => end()),
      )
      const isOpening = guardedNavigateTo({
        url: '/pages/common/picker',
        animationType: 'fade-in',
        fail: () => end(),
      })
      if (!isOpening) end()
    })
  }

  return { openGlobalPicker }
}
