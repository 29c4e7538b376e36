import { NOT_FOUND } from '@contract/envelope'
import { ref, shallowRef } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import { requestMomentDetail } from '@/utils/moment/calls'
import { type Moment, readMoment } from '@/utils/moment/records'
import { readStoryDetailCache, writeStoryDetailCache } from '@/utils/moment/story-cache'
import { announceGone } from '@/utils/moment/story-changes'
import { navigateBackWithFallback } from '@/utils/navigation'

/** One story: shown from its copy at once, then as the service has it. A story that is gone closes the page. */
export function useStoryDetail({ isStored = () => true }: { isStored?: () => boolean } = {}) {
  const { isOpen, leave } = useThisPage()
  const story = shallowRef<Moment>()
  /** Whether the service has told: a copy has neither counts nor the reader's likes. */
  const isFresh = ref(false)
  const state = ref<'loading' | 'failed' | 'gone'>('loading')
  let id = ''
  let latestLoad = 0

  function open(storyId = ''): Promise<void> {
    id = storyId
    const copy = readStoryDetailCache(id, { allowPrefetch: true })
    if (copy) story.value = readMoment(copy)
    return load()
  }

  async function load(): Promise<void> {
    const order = ++latestLoad
    state.value = 'loading'
    const options = { isShowToast: story.value !== undefined, retry: true }
    const [error, fresh] = await requestMomentDetail(id, options)
    if (order !== latestLoad || !isOpen()) return
    if (fresh) {
      story.value = { ...fresh, init_has_media: fresh.init_has_media ?? story.value?.init_has_media }
      isFresh.value = true
      writeStoryDetailCache(fresh, { source: 'detail', persist: isStored() })
    } else if (error?.code === NOT_FOUND) {
      forget()
      announceGone(id)
    } else state.value = 'failed'
  }

  /** Its author has deleted it, or keeps it to himself now. */
  function forget(): void {
    latestLoad++
    // The toast has told why; without a copy the page says it.
    const isShown = story.value !== undefined
    story.value = undefined
    if (isShown) goBack()
    state.value = 'gone'
  }

  const goBack = () => leave(navigateBackWithFallback, {})
  // On another page.
  bus.on('momentDeleted', (gone) => {
    if (gone.id === id && story.value) forget()
  })
  return { story, isFresh, state, open, load, goBack }
}
