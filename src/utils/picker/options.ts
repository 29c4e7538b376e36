/** What a page asks of the picker, and what it answers. Dates are texts in local time. */
export const DAY_TYPE = { SOLAR: 0, LUNAR: 1 } as const
export type DayType = (typeof DAY_TYPE)[keyof typeof DAY_TYPE]

/** The accent colours, also for the phone's own pickers. */
export const PICKER_COLOUR = '#19d1ac'
export const PRIVATE_PICKER_COLOUR = '#18cbe2'

export interface PickerOptions {
  title?: string
  /** "date" if absent. */
  mode?: 'date' | 'datetime' | 'time' | 'selector' | 'multiSelector'
  /** A date, a time, the chosen row, or the chosen rows. Dates are Gregorian, whatever `dayType` says. */
  value?: string | number | readonly number[]
  /** Rows of a "selector", or a list of rows for each column of a "multiSelector". */
  range?: readonly string[] | readonly (readonly string[])[]
  /** Offers the lunar calendar too. */
  lunar?: boolean
  /** The calendar in which the lunar picker opens. */
  dayType?: DayType
  /** False keeps the lunar picker in the calendar of `dayType`. */
  allowDayTypeSwitch?: boolean
  themeColor?: string
  /** The latest moment that can be chosen. */
  maxDate?: string
  /** The phone's own picker shows date and time apart. */
  splitDateTime?: boolean
}

/** "YYYY-MM-DD", "YYYY-MM-DD HH:mm:00" or "HH:mm"; a row or rows; from the lunar picker also the calendar used. */
export type PickerResult = string | number | readonly number[] | { value: string; dayType: DayType }
