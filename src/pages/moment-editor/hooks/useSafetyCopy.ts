import { useDebounceFn } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { onAppHide } from '@/kit/app'
import type { EditorMediaItem } from '@/utils/moment'
import type { MomentForm } from './useMomentForm'

/** The user has stopped typing for this long, in ms. */
const TYPING_PAUSE = 1500
/** Who types without a pause loses no more than this, in ms. */
const MAX_WAIT = 5000

/**
 * Keeps a new moment as a draft while it is written: the phone can end the app at any time, and a session can end too.
 * Must be called before `useMomentMedia`, which deletes what no draft names when the page closes.
 */
export function useSafetyCopy(moment: MomentForm, draftMedia: () => EditorMediaItem[]) {
  let hasEnded = false

  function write(): void {
    if (!hasEnded && !moment.editedId.value && moment.isBegun()) moment.saveDraft(draftMedia())
  }

  function keep(): void {
    if (moment.isChanged()) write()
  }

  watch(
    () => moment.isChanged() && JSON.stringify(moment.form),
    useDebounceFn(keep, TYPING_PAUSE, { maxWait: MAX_WAIT }),
  )
  // Photos from the camera exist nowhere else, and phones like to end apps behind it.
  watch(() => moment.form.selectedMedia, write, { flush: 'post' })
  onScopeDispose(onAppHide(keep))
  onScopeDispose(keep)

  return {
    write,
    /** The moment is saved, or the user has decided about the draft. */
    end: () => void (hasEnded = true),
  }
}
