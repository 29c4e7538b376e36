import { ensurePermission } from '@/hooks/permission'
import { onAppShow } from '@/kit/app'
import { askPlugin } from '@/kit/ask-plugin'
import { bus } from '@/kit/bus'
import { beginLongPickerGuard, endPickerGuard } from '@/store/modules/app-lock'

export type PermissionRequest = Parameters<typeof ensurePermission>

const REPORT_TIMEOUT = 1000
const RETURN_TIMEOUT = 30_000
/** A second picker would end the guard of the first. */
let openPicker: symbol | undefined

/** Whether the user left the phone's last picker for another app or the home screen. */
async function consumeDidBackgroundDuringPicker(): Promise<boolean> {
  const answer = await askPlugin('picture-selector', 'consumeDidBackgroundDuringPicker', [], REPORT_TIMEOUT)
  if (typeof answer !== 'object') return answer === true || answer === 'true'
  const { didBackgroundDuringPicker, value } = answer as Record<string, unknown>
  return didBackgroundDuringPicker === true || value === true
}

/**
 * Asks for the permissions and opens a picker. However long the user chooses, the app isn't locked afterwards, unless
 * the user left the picker for something else. Returns undefined if a permission is refused, or if another picker is
 * open.
 */
export async function guardedPick<T>(
  permissions: PermissionRequest[],
  pick: () => Promise<T>,
): Promise<T | undefined> {
  if (openPicker) return undefined
  const own = Symbol('picker')
  openPicker = own
  const free = () => {
    if (openPicker === own) openPicker = undefined
  }
  try {
    for (const request of permissions) if (!(await ensurePermission(...request))) return undefined
    return await pickUnderGuard(pick, free)
  } finally {
    free()
  }
}

/**
 * Some pickers answer long after the return, because they copy what was chosen, and some never. Their guard ends, and
 * another picker may open; a late answer still counts.
 */
async function pickUnderGuard<T>(pick: () => Promise<T>, free: () => void): Promise<T> {
  let hasEnded = false
  async function end(): Promise<void> {
    if (hasEnded) return
    hasEnded = true
    const hasLeft = await consumeDidBackgroundDuringPicker()
    endPickerGuard()
    free()
    bus.emit(hasLeft ? 'resume-auth:request' : 'resume-auth:suppress-once')
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  const stopListening = onAppShow(() => {
    stopListening()
    timer = setTimeout(end, RETURN_TIMEOUT)
  })
  try {
    return await beginLongPickerGuard(pick)
  } finally {
    stopListening()
    clearTimeout(timer)
    await end()
  }
}
