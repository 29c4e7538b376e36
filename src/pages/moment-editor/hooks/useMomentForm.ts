import dayjs from 'dayjs'
import { computed, reactive, ref, shallowRef } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { useOpenerChannel } from '@/kit/pages'
import { useMomentTagStore } from '@/store/modules/moment-tag'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { getInitialHasMedia } from '@/utils/moment'
import { requestMomentDetail } from '@/utils/moment/calls'
import { fieldsOf, isRealTag, type MomentFields, versionOf } from '@/utils/moment/fields'
import type { Moment } from '@/utils/moment/records'
import type { SentMoment } from '@/utils/moment/sent-moment'
import { onPageLoad } from '@/utils/navigation'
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
  /** Photos come first, and there is no title. */
  const isMediaFirst = ref(false)
  /** '' for a new moment. */
  const editedId = ref('')
  /** The edited moment as it was loaded. */
  const loaded = shallowRef<Moment>()
  const loadState = ref<'loading' | 'failed' | 'ready'>('loading')

  const isChanged = () => textOf(form) !== textOf(untouched)
  const hasContent = computed(() => form.content.trim() !== '' || form.selectedMedia.length > 0)

  /** With the web addresses of what is uploaded by now. */
  const written = () => ({
    ...form,
    selectedMedia: form.selectedMedia.map((item) => ({
      ...item,
      url: uploads.getTask(item.id)?.url || item.url,
    })),
  })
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
  function shownFieldsOf(stored: Moment): MomentFields {
    const fields = fieldsOf(stored)
    const { title, content, selectedMedia } = fields
    if (selectedMedia.length && !content.trim()) return { ...fields, title: '', content: title }
    return isMediaFirst.value ? { ...fields, title: '' } : fields
  }

  async function loadMoment(): Promise<void> {
    loadState.value = 'loading'
    const question = requestMomentDetail(editedId.value, { isShowToast: false })
    const [, stored] = (await page.waitFor('加载中', question)) ?? []
    // Canned answers may bring another moment.
    if (stored?.id !== editedId.value) return void (loadState.value = 'failed')
    loaded.value = stored
    isPublic.value = stored.is_public
    isMediaFirst.value = getInitialHasMedia(stored)
    fillIn(shownFieldsOf(stored))
    loadState.value = 'ready'
  }

  /** Another phone has changed the moment. Returns false if the user has changed the same differently. */
  function takeOver(stored: Moment): boolean {
    isPublic.value = stored.is_public
    return takeOverChanges(form, { loaded: untouched, stored: shownFieldsOf(stored) }, versionOf)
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
    isMediaFirst.value = entryMode !== 'text'
    if (id) void loadMoment()
    else void beginMoment(parseTopics(topic), tagId)
  })

  return {
    ...{ form, written, isPublic, isMediaFirst, editedId, loaded, loadState, hasContent, drafts },
    ...{ isChanged, loadMoment, takeOver },
  }
}

export type MomentForm = ReturnType<typeof useMomentForm>
