import type { DayType } from '../key-days'
import type { LocalPath } from './uploads'

export type MediaKind = 'image' | 'video'

export interface Crop {
  width: number
  height: number
  circle?: boolean
}

export interface MediaPickOptions {
  count?: number
  mediaType?: MediaKind[]
  sourceType?: ('album' | 'camera')[]
  allowMixedSelection?: boolean
  allowOriginal?: boolean
  crop?: Crop & { quality?: number; resize?: boolean }
}

/** `path` or `tempFilePath` is needed. */
export interface PickedFile {
  path?: LocalPath
  tempFilePath?: LocalPath
  mediaType?: string
  /** A picture of a video. */
  thumbUrl?: LocalPath
  thumbTempFilePath?: LocalPath
  name?: string
  mimeType?: string
  size?: number | string | { value?: number | string }
}

type PickedList = (LocalPath | PickedFile)[]
/** Phones answer with a list, with its JSON text, with a single path, or with more about the choice. */
type Answer = (
  answer:
    PickedList | string | { files?: PickedList; cancelled?: boolean; success?: boolean; message?: string },
) => void

export interface PictureSelectorPlugin {
  openCameraForImage(answer: Answer): void
  openCameraForVideo(answer: Answer): void
  openSinglePhoto(answer: Answer): void
  openMultiplePhoto(count: number, answer: Answer): void
  /** Android: count, whether photos and videos can be mixed, answer. iOS: count, answer. */
  openVideoAndImage(count: number, ...rest: [isMixed: boolean, answer: Answer] | [answer: Answer]): void
  /** This or `openMedia` is needed for the camera. */
  openUnifiedCamera?(answer: Answer): void
  openMedia?(options: MediaPickOptions, answer: Answer): void
  openFiles?(count: number, mode: string, answer: (files: PickedFile[] | string) => void): void
  /** Whether the user left the app while the last picker was open, whoever opened it: then the app locks. Tells it once. */
  consumeDidBackgroundDuringPicker?(answer: (hasLeft: unknown) => void): void
}

export interface FilePickerPlugin {
  /** `types` are iOS's identifiers, such as "public.item". */
  pickFiles(
    options: { types: string[]; allowMultiple: boolean },
    answer: (answer: { files?: PickedFile[]; cancelled?: boolean; error?: string }) => void,
  ): void
}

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
  /** Shows date and time apart. */
  splitDateTime?: boolean
}

export interface DatePickerPlugin {
  /** An empty answer isn't a cancel: it counts as the first row. */
  showPicker(options: PickerOptions, answer: (chosen?: { indices?: number[] }) => void): void
  showDatePicker(
    options: PickerOptions,
    /** `value` is written like "2027-06-15 09:30". */
    answer: (chosen?: { value?: string; dayType?: DayType }) => void,
  ): void
}

export interface ConfirmDialogPlugin {
  showConfirm(
    options: { title?: string; content?: string; confirmText?: string; cancelText?: string },
    answer: (answer: { confirmed: boolean }) => void,
  ): void
}
