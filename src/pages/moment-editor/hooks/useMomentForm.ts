import { NOT_FOUND } from '@contract/envelope'
import dayjs from 'dayjs'
import { computed, reactive, ref, shallowRef } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { useOpenerChannel } from '@/kit/pages'
import { useMomentTagStore } from '@/store/modules/moment-tag'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { type EditorMediaItem, getInitialHasMedia } from '@/utils/moment'
import { requestMomentDetail } from '@/utils/moment/calls'
import { fieldsOf, isRealTag, type MomentFields, versionOf } from '@/utils/moment/fields'
import type { Moment } from '@/utils/moment/records'
import type { SentMoment } from '@/utils/moment/sent-moment'
import { announceGone } from '@/utils/moment/story-changes'
import { type KnownVersions, lookAgain } from '@/utils/moment/versions'
import { navigateBackWithFallback, onPageLoad } from '@/utils/navigation'
import { showError } from '@/utils/request'
import { takeOverChanges } from '@/utils/save-questions'
import { readTopic, type Topic } from '@/utils/topic'
import { useMomentDraft } from './useMomentDraft'

function parseTopics(json = '{}'): Topic[] {
  try {
    return [readTopic(JSON.parse(json))].filter(({ id }) => id)
  } catch {
    // An address from outside may hold anything.
    return []
  }
}

/** A changed order alone is no change. */
const textOf = (fields: MomentFields) =>
  JSON.stringify({ ...versionOf(fields), selectedMedia: fields.selectedMedia.map(({ url }) => url).sort() })

/** What is written on the editor page, and where it comes from: a stored moment, a draft, or the page before. */
export function useMomentForm() {
  const page = useThisPage()
  const tagStore = useMomentTagStore()
  const uploads = useUploadTaskStore()

  const begunAt = dayjs().unix()
  const emptyForm = (): MomentFields & { unanswered?: SentMoment } => ({
    ...{ title: '', content: '', isFeatured: false, locationInfo: null, momentTime: begunAt },
    ...{ selectedTags: [], selectedTopics: [], selectedMedia: [] },
  })
  const form = reactive(emptyForm())
  /** The form before the user's first change. */
  const untouched = emptyForm()
  const isPublic = ref(false)
  /** Whether it was opened among stories of others. */
  const isOpenedFromFeed = ref(true)
  /** Whether it has topics, or tags and a time. */
  const hasTopics = computed(() => isOpenedFromFeed.value && isPublic.value)
  /** Photos come first, and there is no title. */
  const isMediaFirst = ref(false)
  /** '' for a new moment. */
  const editedId = ref('')
  const versions = shallowRef<KnownVersions>({})
  const loadState = ref<'loading' | 'failed' | 'ready'>('loading')

  const isChanged = () => textOf(form) !== textOf(untouched)
  const hasContent = computed(() => form.content.trim() !== '' || form.selectedMedia.length > 0)

  /** The web address of what is uploaded by now. */
  const addressOf = ({ id, url }: EditorMediaItem) => uploads.getTask(id)?.url || url
  const withAddresses = <Fields extends MomentFields>(fields: Fields): Fields => ({
    ...fields,
    selectedMedia: fields.selectedMedia.map((item) => ({ ...item, url: addressOf(item) })),
  })
  const written = () => withAddresses(form)
  // The draft stores no time unless the user has chosen one.
  const drafts = useMomentDraft(form, () => ({
    ...written(),
    momentTime: form.momentTime === begunAt ? undefined : form.momentTime,
  }))

  function fillIn(fields: Partial<typeof form>): void {
    Object.assign(form, fields)
    Object.assign(untouched, fields)
  }

  /** Old moments with photos may have their text in the title. */
  function toShown(fields: MomentFields): MomentFields {
    const { title, content, selectedMedia } = fields
    if (selectedMedia.length && !content.trim()) return { ...fields, title: '', content: title }
    return isMediaFirst.value ? { ...fields, title: '' } : fields
  }

  async function loadMoment(): Promise<void> {
    loadState.value = 'loading'
    const question = requestMomentDetail(editedId.value, { isShowToast: false })
    const [error, stored] = (await page.waitFor('加载中', question)) ?? []
    if (error?.code === NOT_FOUND) {
      announceGone(editedId.value)
      showError(error)
      return page.leave(navigateBackWithFallback, {})
    }
    // Canned answers may bring another moment.
    if (stored?.id !== editedId.value) return void (loadState.value = 'failed')
    const fields = fieldsOf(stored)
    versions.value = { seen: fields }
    isPublic.value = stored.is_public
    isMediaFirst.value = getInitialHasMedia(stored)
    fillIn(toShown(fields))
    loadState.value = 'ready'
  }

  /** The service has deleted the files of these photos. */
  function leaveOut(media: EditorMediaItem[]): void {
    const gone = media.map(({ url }) => url)
    form.selectedMedia = form.selectedMedia.filter((item) => !gone.includes(addressOf(item)))
  }

  /** Takes over what another phone has changed. Returns false if the user has changed the same differently. */
  function takeOver(stored: Moment): boolean {
    const seen = fieldsOf(stored)
    const { before, removed } = lookAgain(versions.value, seen)
    versions.value = { seen }
    // The editor never changes who can read a stored moment.
    isPublic.value = stored.is_public
    const isFree = takeOverChanges(form, { loaded: toShown(before), stored: toShown(seen) }, (fields) =>
      versionOf(withAddresses(fields)),
    )
    leaveOut(removed)
    return isFree
  }

  /** Another phone has deleted the moment: what is written becomes a new one. */
  function becomeNew(): void {
    editedId.value = ''
    form.unanswered = undefined
    leaveOut(versions.value.seen?.selectedMedia ?? [])
    versions.value = {}
    drafts.claimFreePlace(isPublic.value)
  }

  async function beginMoment(topics: Topic[], tagId?: string): Promise<void> {
    const { key, draft } = await drafts.find(isPublic.value, isMediaFirst.value)
    // The layout for photos has no field for a title.
    if (draft?.title) isMediaFirst.value = false
    fillIn({ ...draft })
    if (topics.length) fillIn({ selectedTopics: topics })
    const tags = tagStore.tags.filter((tag) => tag.id === tagId && isRealTag(tag))
    if (tags.length && !isPublic.value) fillIn({ selectedTags: tags })
    drafts.begin(key)
    loadState.value = 'ready'
  }

  useOpenerChannel().on('moment-editor:init', ({ initialMedia }) => (form.selectedMedia = initialMedia))

  onPageLoad('pages/moment-editor/index', ({ id = '', entryMode = 'text', topic, tagId, ...query }) => {
    editedId.value = id
    isPublic.value = query.isPublic === '1'
    isOpenedFromFeed.value = query.hasTopics !== '0'
    isMediaFirst.value = entryMode !== 'text'
    if (id) void loadMoment()
    else void beginMoment(parseTopics(topic), tagId)
  })

  return {
    ...{ form, written, isPublic, hasTopics, isMediaFirst, editedId, loadState, hasContent, drafts },
    ...{ isChanged, loadMoment, takeOver, becomeNew, versions },
  }
}

export type MomentForm = ReturnType<typeof useMomentForm>
