import type { DayType } from '@contract/key-days'

export type { PickerOptions } from '@contract/shell'

/** The accent colours, also for the phone's own pickers. */
export const PICKER_COLOUR = '#19d1ac'
export const PRIVATE_PICKER_COLOUR = '#18cbe2'

/** "YYYY-MM-DD", "YYYY-MM-DD HH:mm:00" or "HH:mm"; a row or rows; from the lunar picker also the calendar used. */
export type PickerResult = string | number | readonly number[] | { value: string; dayType: DayType }
