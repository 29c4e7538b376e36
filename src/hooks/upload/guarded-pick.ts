import { ensurePermission } from '@/hooks/permission'
import { onAppShow } from '@/kit/app'
import { askPlugin } from '@/kit/ask-plugin'
import { bus } from '@/kit/bus'
import { withPickerGuard } from '@/store/modules/app-lock'
import { timeWindow } from '@/utils/time-window'

export type PermissionRequest = Parameters<typeof ensurePermission>

const REPORT_TIMEOUT = 1000
const PICKING_TIME = 600_000
/** Some pickers answer long after the return, because they copy what was chosen, and some never. */
const ANSWER_TIME = 30_000
/** No other picker opens meanwhile. */
let picking = timeWindow(PICKING_TIME)

/** Locks the app if the user left the phone's last picker for another app or the home screen. */
async function lockIfLeft(): Promise<void> {
  const answer = await askPlugin('picture-selector', 'consumeDidBackgroundDuringPicker', [], REPORT_TIMEOUT)
  const { didBackgroundDuringPicker, value } = Object(answer) as Record<string, unknown>
  if ([answer, didBackgroundDuringPicker, value].some((hasLeft) => String(hasLeft) === 'true'))
    bus.emit('resume-auth:request')
}

async function askUnderGuard<T>(pick: () => Promise<T>): Promise<T> {
  const stopListening = onAppShow(() => {
    stopListening()
    picking.open(ANSWER_TIME)
    void lockIfLeft()
  })
  try {
    return await pick()
  } finally {
    stopListening()
    await lockIfLeft()
  }
}

/**
 * Asks for the permissions and opens a picker, if `isReady` agrees. The user may take minutes to choose: the return isn't
 * locked, unless he left the picker for something else. Returns undefined if nothing opened: also if the user has left
 * the app meanwhile, or if another picker is open.
 */
export async function guardedPick<T>(
  permissions: PermissionRequest[],
  pick: () => Promise<T>,
  isReady: () => Promise<boolean> = () => Promise.resolve(true),
): Promise<T | undefined> {
  if (picking.isOpen()) return undefined
  const own = (picking = timeWindow(PICKING_TIME))
  own.open()
  try {
    for (const request of permissions) if (!(await ensurePermission(...request))) return undefined
    if (!(await isReady())) return undefined
    return await withPickerGuard(() => askUnderGuard(pick), PICKING_TIME)
  } finally {
    own.close()
  }
}
