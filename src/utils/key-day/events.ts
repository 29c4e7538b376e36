/** What key-day pages tell each other after a change. */
export interface KeyDayChange {
  /** Missing if the service hasn't named it. */
  id?: string
  deleted?: boolean
}

declare module '@/kit/bus' {
  interface BusEvents {
    'refresh-key-day-v3': void
    'key-day-deleted': { id: string }
    /** The category of the key day that has changed. */
    'refresh-key-day-v3-with-tab': { categoryId: string }
  }
}

declare module '@/kit/pages' {
  interface ChannelMessages {
    /** To the page that opened the sender. */
    refreshKeyDayV3: KeyDayChange
    /** To an open edit page: it shows this key day instead. */
    acceptKeyDayV3EditData: { id: string; timeDirection?: number }
  }
}
