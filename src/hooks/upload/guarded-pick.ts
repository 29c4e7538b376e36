import { ensurePermission } from '@/hooks/permission'
import { onAppShow } from '@/kit/app'
import { askPlugin } from '@/kit/ask-plugin'
import { bus } from '@/kit/bus'
import { beginLongPickerGuard, endPickerGuard } from '@/store/modules/app-lock'

export type PermissionRequest = Parameters<typeof ensurePermission>

const REPORT_TIMEOUT = 1000
const RETURN_TIMEOUT = 30_000
/** A second picker would end the guard of the first. */
let isPicking = false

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
  if (isPicking) return undefined
  isPicking = true
  try {
    for (const request of permissions) if (!(await ensurePermission(...request))) return undefined
    return await pickUnderGuard(pick)
  } finally {
    isPicking = false
  }
}

/** Some pickers never answer. Copying the chosen photos may take a while after the return. */
const returnWithoutAnswer = () =>
  new Promise<undefined>((resolve) => {
    const stopListening = onAppShow(() => {
      stopListening()
      setTimeout(resolve, RETURN_TIMEOUT)
    })
  })

async function pickUnderGuard<T>(pick: () => Promise<T>): Promise<T | undefined> {
  try {
    return await beginLongPickerGuard(() => Promise.race([pick(), returnWithoutAnswer()]))
  } finally {
    const hasLeft = await consumeDidBackgroundDuringPicker()
    endPickerGuard()
    bus.emit(hasLeft ? 'resume-auth:request' : 'resume-auth:suppress-once')
  }
}
