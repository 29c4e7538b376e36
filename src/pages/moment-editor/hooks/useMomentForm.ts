import { PSEUDO_TAG } from '@contract/moments'
import { computed, reactive, ref, watch } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import { useOpenerChannel } from '@/kit/pages'
import { withTimeout } from '@/kit/with-timeout'
import { useMomentTagStore } from '@/store/modules/moment-tag'
import { useUserStore } from '@/store/modules/user'
import { type EditorMediaItem, momentMediaToEditorMedia } from '@/utils/moment'
import { fetchMomentTags, requestMomentDetail } from '@/utils/moment/calls'
import {
  hasMomentEditorDraftMedia,
  isWhollySaved,
  type MomentEditorDraft,
  readMomentEditorDraft,
  removeMomentEditorDraft,
  withEarlier,
  writeMomentEditorDraft,
} from '@/utils/moment/editor-draft'
import type { Moment, MomentTag } from '@/utils/moment/records'
import { findSentMoment, type SentMoment, toSentMoment } from '@/utils/moment/sent-moment'
import { onPageLoad } from '@/utils/navigation'
import { htmlToPlainText } from '@/utils/storyFeedMoment'
import { toastHelper } from '@/utils/toast'
import { readTopic, type Topic } from '@/utils/topic'

const nowUnixSeconds = () => Math.floor(Date.now() / 1000)
const isOn = (flag?: string) => flag === '1' || flag === 'true'
const idsOf = (items: { id: string }[]) => items.map(({ id }) => id).sort()

const emptyForm = () => ({
  title: '',
  content: '',
  isFeatured: false,
  locationInfo: undefined as Moment['location'],
  /** In seconds. */
  momentTime: nowUnixSeconds(),
  selectedTags: [] as MomentTag[],
  selectedTopics: [] as Topic[],
  selectedMedia: [] as EditorMediaItem[],
  unanswered: undefined as SentMoment | undefined,
})

/** How long the page waits to learn whether its draft was saved, in ms. */
const DRAFT_CHECK_TIME = 4000

/** What is written on the editor page, and where it comes from: a stored moment, a draft, or the page before. */
export function useMomentForm() {
  const user = useUserStore()
  const tagStore = useMomentTagStore()
  const page = useThisPage()

  const form = reactive(emptyForm())
  const isPublic = ref(false)
  /** The moment that is edited; `loadState` says whether it is there. */
  const editedId = ref('')
  const moment = ref<Moment>()
  const loadState = ref<'loading' | 'failed' | 'ready'>('ready')
  /** The moment was begun with photos: they come first, and there is no title. */
  const isMediaFirst = ref(false)
  watch(isMediaFirst, () => isMediaFirst.value && (form.title = ''))

  /** Otherwise the moment's time is when its writing began, which a draft forgets. */
  let hasChosenTime = false
  let hasOpenerMedia = false
  /** The page shows its draft, if it has one. Nothing may be written over it before. */
  let isBegun = false
  /** `form.unanswered` was sent from this page, not by the one that left the draft. */
  const isSentHere = ref(false)
  /** Only a draft that this page has read or written may be removed by it. */
  let ownsDraft = false
  /** A draft that was there before and that this page has never shown. */
  let unseenDraft: MomentEditorDraft | undefined

  /** Changes of the order alone don't count. */
  const snapshot = computed(() =>
    JSON.stringify([
      ...[form.title, form.content, form.isFeatured, form.momentTime, form.locationInfo?.id],
      ...[idsOf(form.selectedTags), idsOf(form.selectedTopics), idsOf(form.selectedMedia)],
    ]),
  )
  const unchanged = ref('')
  const keepAsUnchanged = () => (unchanged.value = snapshot.value)
  const isChanged = () => hasOpenerMedia || snapshot.value !== unchanged.value
  const hasContent = computed(() => form.content.trim() !== '' || form.selectedMedia.length > 0)

  async function loadMoment(): Promise<void> {
    loadState.value = 'loading'
    const [, loaded] =
      (await page.waitFor('加载中', requestMomentDetail(editedId.value, { isShowToast: false }))) ?? []
    // Canned answers may bring another moment.
    if (loaded?.id !== editedId.value) return void (loadState.value = 'failed')
    const { title, content, is_plain_content, media } = loaded
    const hasMedia = media.image_urls.length + media.videos.length > 0
    const plainContent = is_plain_content ? content : htmlToPlainText(content, true)
    const isTitleTheText = hasMedia && title !== '' && !plainContent.trim()
    isMediaFirst.value = loaded.init_has_media ?? isMediaFirst.value
    Object.assign(form, {
      title: isMediaFirst.value || isTitleTheText ? '' : title,
      content: isTitleTheText ? title : plainContent,
      isFeatured: loaded.is_featured,
      locationInfo: loaded.location,
      momentTime: loaded.moment_time || loaded.created_at || form.momentTime,
      selectedTags: loaded.tags,
      selectedTopics: loaded.topics,
      selectedMedia: momentMediaToEditorMedia(loaded),
    })
    moment.value = loaded
    isPublic.value = loaded.is_public
    loadState.value = 'ready'
    keepAsUnchanged()
  }

  /** The writer's, also when his session has ended. */
  const userId = user.userInfo?.id ?? ''

  async function loadDraft(isWanted: (draft: MomentEditorDraft) => boolean): Promise<void> {
    const stored = readMomentEditorDraft(isPublic.value, userId)
    if (!stored || !isWanted(stored)) return
    const rest = await withoutSaved(stored)
    if (!rest) return removeMomentEditorDraft(isPublic.value, userId)
    if (rest !== stored) writeMomentEditorDraft(isPublic.value, userId, rest)

    const { momentTime, locationInfo, unanswered, ...draft } = withEarlier(rest)
    const { title, content, selectedTags, selectedTopics, isFeatured, selectedMedia } = draft
    // Without its row the title would be lost.
    if (title) isMediaFirst.value = false
    Object.assign(form, { title, content, selectedTags, selectedTopics, isFeatured, selectedMedia })
    form.unanswered = unanswered
    form.locationInfo = locationInfo ?? undefined
    if (momentTime) chooseTime(momentTime)
    ownsDraft = true
  }

  /**
   * A save whose answer was lost may have arrived. Then only the earlier draft is left, if there was one; but if the user
   * has written on since, the whole draft is.
   */
  async function withoutSaved(draft: MomentEditorDraft): Promise<MomentEditorDraft | undefined> {
    const earlier = draft.earlier && (await withoutSaved(draft.earlier))
    const rest = earlier === draft.earlier ? draft : { ...draft, earlier }
    if (!draft.unanswered) return rest
    loadState.value = 'loading'
    const question = withTimeout(findSentMoment(draft.unanswered, false), DRAFT_CHECK_TIME)
    const stored = await page.waitFor('加载中', question)
    loadState.value = 'ready'
    if (stored === undefined) return rest
    if (!stored) return { ...rest, unanswered: undefined }
    if (!isWhollySaved(draft, stored))
      return { ...rest, unanswered: { ...toSentMoment(stored), id: stored.id } }
    bus.emit('refreshStoryList')
    toastHelper.showToast({ title: '上次的内容已保存' })
    return earlier
  }

  function chooseTime(seconds: number): void {
    hasChosenTime = true
    form.momentTime = seconds
  }

  function saveDraft(selectedMedia: EditorMediaItem[]): void {
    const { momentTime, locationInfo, ...fields } = form
    if (!ownsDraft) unseenDraft = readMomentEditorDraft(isPublic.value, userId)
    writeMomentEditorDraft(isPublic.value, userId, {
      ...fields,
      selectedMedia,
      ...(unseenDraft && { earlier: unseenDraft }),
      locationInfo: locationInfo ?? null,
      ...(hasChosenTime && { momentTime }),
      updatedAt: Date.now(),
    })
    ownsDraft = true
  }

  /** The moment is saved or given up. An older draft that this page hasn't shown comes back. */
  function clearDraft(): void {
    if (!ownsDraft || editedId.value) return
    if (unseenDraft) writeMomentEditorDraft(isPublic.value, userId, unseenDraft)
    else removeMomentEditorDraft(isPublic.value, userId)
  }

  /** Uploads that a stored draft names must go on when the page closes. */
  function mediaInDraft(): Set<string> {
    const draft = readMomentEditorDraft(isPublic.value, userId)
    return new Set(draft?.selectedMedia.map(({ id }) => id))
  }

  /** The tag of the list from which the user came. */
  async function selectTag(id: string): Promise<void> {
    const find = (tags: MomentTag[] = []) => tags.filter((tag) => tag.id === id)
    let tags = find(tagStore.tags)
    if (!tags.length) {
      form.selectedTags = []
      const [, loaded] = await fetchMomentTags()
      if (form.selectedTags.length) return
      tags = find(loaded)
    }

    const wasUnchanged = !isChanged()
    form.selectedTags = tags
    if (wasUnchanged) keepAsUnchanged()
  }

  function selectTopic(json: string): void {
    try {
      const topic = readTopic(JSON.parse(json))
      if (topic.id) form.selectedTopics = [topic]
    } catch {
      // An address from outside may hold anything.
    }
  }

  const opener = useOpenerChannel()
  opener.on('moment-editor:init', ({ initialMedia }) => {
    if (editedId.value || !initialMedia.length) return
    hasOpenerMedia = true
    form.selectedMedia = initialMedia
  })

  onPageLoad('pages/moment-editor/index', async (query) => {
    const { id = '', tab, entryMode, tagId, topic } = query
    editedId.value = id
    isPublic.value =
      !isOn(query.forcePrivate) && (query.isPublic ? isOn(query.isPublic) : !id && tab === 'story')
    isMediaFirst.value = entryMode === 'album' || entryMode === 'camera' || isOn(query.initialHasMedia)
    if (id) return void loadMoment()
    if (!isOn(query.initialHasMedia)) {
      await loadDraft((draft) =>
        entryMode !== 'album' && entryMode !== 'camera' ? true : hasMomentEditorDraftMedia(draft),
      )
    }
    if (topic) selectTopic(topic)
    keepAsUnchanged()
    isBegun = true
    const isRealTag = tagId && tagId !== PSEUDO_TAG.ALL && tagId !== PSEUDO_TAG.UNTAGGED
    if (isRealTag && !isPublic.value) void selectTag(tagId)
  })

  return {
    ...{ form, isPublic, editedId, moment, isMediaFirst, hasContent, isSentHere, opener },
    isBegun: () => isBegun,
    ...{ loadState, loadMoment, isChanged, chooseTime, saveDraft, clearDraft, mediaInDraft },
  }
}

export type MomentForm = ReturnType<typeof useMomentForm>
