import { NOT_FOUND } from '@contract/envelope'
import { ref, shallowRef, watch } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import { onShow } from '@/kit/pages'
import { retries } from '@/kit/views/retry'
import { requestMomentDetail } from '@/utils/moment/calls'
import { type Moment, readMoment } from '@/utils/moment/records'
import { readStoryDetailCache, writeStoryDetailCache } from '@/utils/moment/story-cache'
import { announceGone } from '@/utils/moment/story-changes'
import { navigateBackWithFallback } from '@/utils/navigation'
import { showPendingChanges } from '@/utils/optimistic-update'
import { countLostAnswers, showError } from '@/utils/request'

/** One story: shown from its copy at once, then as the service has it. A story that is gone closes the page. */
export function useStoryDetail({ isStored = () => true }: { isStored?: () => boolean } = {}) {
  const { isOpen, leave } = useThisPage()
  const story = shallowRef<Moment>()
  /** Whether the service has told: a copy has neither counts nor the reader's likes. */
  const isFresh = ref(false)
  const state = ref<'loading' | 'failed' | 'gone'>('loading')
  let id = ''
  let latestLoad = 0
  /** `countLostAnswers()` when the shown story was asked for. */
  let lostAnswersBefore = countLostAnswers()

  function open(storyId = ''): Promise<void> {
    id = storyId
    const copy = readStoryDetailCache(id, { allowPrefetch: true })
    if (copy) story.value = readMoment(copy)
    return load()
  }

  /** With `isQuiet` no toast tells that there is no network. */
  async function load({ isQuiet = false } = {}): Promise<void> {
    const order = ++latestLoad
    const [shown, lostBefore] = [story.value, countLostAnswers()]
    state.value = 'loading'
    const [error, fresh] = await requestMomentDetail(id, { isShowToast: false, retry: true })
    if (order !== latestLoad || !isOpen()) return
    // The answer may be older than what the user has changed since.
    if (fresh && story.value !== shown) return load({ isQuiet })
    const isGone = error?.code === NOT_FOUND
    // Without a copy the page says it itself.
    if (error && story.value && (isGone || !isQuiet)) showError(error)
    if (fresh) {
      story.value = { ...fresh, init_has_media: fresh.init_has_media ?? story.value?.init_has_media }
      isFresh.value = true
      // What had no answer may have changed it: the lists below don't know that either.
      if (lostBefore > lostAnswersBefore) bus.emit('storyValuesChanged', { id, values: story.value })
      lostAnswersBefore = lostBefore
      writeStoryDetailCache(fresh, { source: 'detail', persist: isStored() })
      showPendingChanges()
    } else if (isGone) {
      forget()
      announceGone(id)
    } else state.value = 'failed'
  }

  /** Its author has deleted it, or keeps it to himself now. */
  function forget(): void {
    // A running call must not bring it back.
    latestLoad++
    const isShown = story.value !== undefined
    story.value = undefined
    if (isShown) goBack()
    state.value = 'gone'
  }

  const goBack = () => leave(navigateBackWithFallback, {})
  watch(retries, () => {
    if (state.value === 'failed') void load({ isQuiet: true })
  })
  // What another page has sent without an answer may have arrived.
  onShow(() => {
    if (countLostAnswers() > lostAnswersBefore) void load({ isQuiet: true })
  })
  // On another page.
  bus.on('momentDeleted', (gone) => {
    if (gone.id === id && story.value) forget()
  })
  return { story, isFresh, state, open, load, goBack }
}
