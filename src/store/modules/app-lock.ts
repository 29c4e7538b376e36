import { defineStore } from 'pinia'
import { ref } from 'vue'
import { timeWindow } from '@/utils/time-window'

/** Another user may return after this time, in ms. */
const TRIP_TIME = 60_000
/** Phones report a return up to this time after the answer of the other screen, in ms. */
const GRACE_TIME = 1500

/** A trip to another screen that the app itself opens: a picker, a permission dialog, the settings, another app. */
export type Trip = ReturnType<typeof timeWindow>

/** Whether the app is locked, and the trips from which the user returns to an open app. */
export const useAppLockStore = defineStore('app-lock', () => {
  /** Whether the app is locked. Only `useAppLock` changes it. */
  const isResumeAuthActive = ref(false)
  let isInFront = true
  let trips: Trip[] = []
  /** The time after an unlock. It excuses one return, but is no trip: no other screen may open because of it. */
  const unlocked = timeWindow(GRACE_TIME)
  const lastTrip = () => trips.findLast((trip) => trip.isOpen())
  const isAnswered = (trip: Trip) => trip.isOpen() && trip.timeLeft() <= GRACE_TIME

  /**
   * To be called when the other screen opens, not before. Returns undefined if the app is locked or the user has left it
   * for something else: a trip that began then would let in whoever returns.
   */
  function beginTrip(time = TRIP_TIME): Trip | undefined {
    const isUserHere = isInFront || lastTrip() !== undefined
    // A return from here must end this trip, not an earlier excuse.
    if (isInFront) {
      trips = trips.filter((trip) => !isAnswered(trip))
      unlocked.close()
    }
    if (!isUserHere || isResumeAuthActive.value) return undefined
    const trip = timeWindow(time)
    trip.open()
    trips.push(trip)
    return trip
  }

  /** The other screen has answered. */
  function endTrip(trip?: Trip): void {
    if (isInFront) trip?.close()
    else trip?.open(Math.min(GRACE_TIME, trip.timeLeft()))
  }

  /** The app is hidden. */
  function leave() {
    isInFront = false
    const isOnTrip = lastTrip() !== undefined
    return { isOnTrip, isExcused: isOnTrip || unlocked.isOpen() }
  }

  /** The app is shown again. Returns whether the user comes from a trip, which ends, or has just unlocked the app. */
  function comeBack(): boolean {
    isInFront = true
    // The next screen may be opening already when the phone reports the return from an answered one.
    const trip = trips.find(isAnswered) ?? lastTrip()
    const isExcused = trip !== undefined || unlocked.isOpen()
    trip?.close()
    unlocked.close()
    trips = trips.filter((other) => other.isOpen())
    return isExcused
  }

  /** The user has unlocked the app. The phone's prompt may have hidden it. */
  function unlock(): void {
    isResumeAuthActive.value = false
    unlocked.open()
  }

  return {
    isResumeAuthActive,
    setResumeAuthActive: (value: boolean) => void (isResumeAuthActive.value = value),
    beginTrip,
    endTrip,
    leave,
    comeBack,
    unlock,
  }
})

/** Runs what opens another screen, such as a picker. Returns undefined if nothing may open: see `beginTrip`. */
export async function withPickerGuard<T>(open: () => Promise<T>, time?: number): Promise<T | undefined> {
  const lock = useAppLockStore()
  const trip = lock.beginTrip(time)
  if (!trip) return undefined
  try {
    return await open()
  } finally {
    lock.endTrip(trip)
  }
}
