import { useDebounceFn } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { onAppHide } from '@/kit/app'
import { bus } from '@/kit/bus'
import { withTimeout } from '@/kit/with-timeout'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useUserStore } from '@/store/modules/user'
import {
  type DraftKey,
  findMomentEditorDraft,
  isWhollySaved,
  type MomentEditorDraft,
  readMomentEditorDraft,
  readMomentEditorDrafts,
  removeMomentEditorDraft,
  writeMomentEditorDraft,
} from '@/utils/moment/editor-draft'
import { findSentMoment, toSentMoment } from '@/utils/moment/sent-moment'
import { toastHelper } from '@/utils/toast'

/** The user has stopped typing for this long, in ms. */
const TYPING_PAUSE = 1500
/** Who types without a pause loses no more than this, in ms. */
const MAX_WAIT = 5000
/** How long the page waits to learn whether its draft was saved, in ms. */
const CHECK_TIME = 4000

type Form = Omit<MomentEditorDraft, 'updatedAt'>

/**
 * Keeps a new moment as a draft while it is written: the phone can end the app at any time, and a session can end too.
 * `written` returns what the draft holds.
 */
export function useMomentDraft(form: Form, written: () => Form) {
  const page = useThisPage()
  const uploads = useUploadTaskStore()
  /** The writer's, also when his session has ended. */
  const userId = useUserStore().userInfo?.id ?? ''
  /** Where the moment is kept. Undefined before the page shows what was there, and after it is saved or given up. */
  let key: DraftKey | undefined
  const copy = () => JSON.stringify(written())
  /** What the page has shown at first: looking at a draft doesn't change it. */
  let firstCopy = ''

  /** The draft with which the user goes on, and where it is kept. Call `begin` as soon as the page shows it. */
  async function find(isPublic: boolean, isMediaFirst: boolean) {
    const found = findMomentEditorDraft(isPublic, isMediaFirst, userId)
    return { key: found.key, draft: found.draft && (await withoutSaved(found.draft, found.key)) }
  }

  /** A save whose answer was lost may have arrived, but the user may have written on since. */
  async function withoutSaved(draft: MomentEditorDraft, place: DraftKey) {
    if (!draft.unanswered) return draft
    const question = withTimeout(findSentMoment(draft.unanswered, false), CHECK_TIME)
    const stored = await page.waitFor('加载中', question)
    if (stored === undefined) return draft
    if (!stored) return { ...draft, unanswered: undefined }
    if (!isWhollySaved(draft, stored)) return { ...draft, unanswered: toSentMoment(stored) }
    removeMomentEditorDraft(place, userId)
    const copies = draft.selectedMedia.map(({ id }) => id)
    void uploads.disposeUploadTasks(copies, { cleanupSource: true })
    bus.emit('updateShortNote', stored)
    bus.emit('refreshStoryList')
    toastHelper.showToast({ title: '上次的内容已保存' })
    return undefined
  }

  function begin(place: DraftKey): void {
    key = place
    firstCopy = copy()
  }

  /** For a moment that was deleted on another phone and becomes a new one. Drafts, also its own, keep their places. */
  function claimFreePlace(isPublic: boolean): void {
    const places = Object.values(readMomentEditorDrafts(isPublic, userId))
    key ??= places.find(({ draft }) => !draft)?.key
  }

  const hasPlace = () => key !== undefined

  function write(): void {
    if (!key || copy() === firstCopy) return
    firstCopy = ''
    writeMomentEditorDraft(key, userId, { ...written(), updatedAt: Date.now() })
  }

  /** The moment is saved or given up. */
  function remove(): void {
    if (key) removeMomentEditorDraft(key, userId)
    key = undefined
  }

  const writeLater = useDebounceFn(() => page.isOpen() && write(), TYPING_PAUSE, { maxWait: MAX_WAIT })
  watch(form, writeLater)
  // Photos from the camera exist nowhere else, and phones like to end apps behind it.
  watch(() => form.selectedMedia, write, { flush: 'post' })
  onScopeDispose(onAppHide(write))
  onScopeDispose(write)

  /** Their uploads must go on when the page closes. */
  const keptMedia = () => (key && readMomentEditorDraft(key, userId)?.selectedMedia.map(({ id }) => id)) ?? []

  return { find, begin, claimFreePlace, hasPlace, write, remove, keptMedia }
}
