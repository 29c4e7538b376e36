import { SAFE_BOX_FILE_TEMPLATE_TYPE as TYPE, type SafeBoxFileTemplateType } from '@contract/vault'
import { computed, reactive, ref, watch } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { useVaultGate } from '@/hooks/vault/useVaultGate'
import { bus } from '@/kit/bus'
import { useOpenerChannel } from '@/kit/pages'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { navigateBackWithFallback, onPageLoad } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import { fetchSafeBoxFile, fetchSafeBoxFiles, saveSafeBoxFile } from '@/utils/vault/calls'
import { getVaultTemplateEntries } from '@/utils/vault/content'
import { useAttachments } from './useAttachments'

const toast = (title: string, icon?: 'success') => toastHelper.showToast({ title, icon })

/** The edited vault item: loads it, saves it, and leaves. What is typed stays in memory while the vault is closed. */
export function useVaultForm() {
  const gate = useVaultGate()
  const drafts = useSafeBoxAttachmentDraftStore()
  const { waitFor, leave } = useThisPage()
  /** '' until a new item is saved. */
  const id = ref('')
  /** Whether the page was opened for an existing item. */
  const isExisting = ref(false)
  const form = reactive({
    title: '',
    content: '',
    templateType: TYPE.DEFAULT as SafeBoxFileTemplateType,
    folderId: '',
    folderName: '',
  })
  const loadState = ref<'loading' | 'ready' | 'failed'>('ready')
  const isSaving = ref(false)
  const attachments = useAttachments(
    () => id.value,
    () => form.title.trim() || '未命名',
  )
  /** The form before the first change. */
  let untouched = ''
  /** The answer to the first save was lost: the item may exist. */
  let isUnanswered = false

  useOpenerChannel().on('vault-edit:init', ({ initialMedia }) => attachments.add(initialMedia))

  /** Whether the user wants to begin with a template. */
  const wantsTemplate = ref(false)
  onPageLoad('pages/vault/edit/index', (query) => {
    id.value = query.id ?? ''
    isExisting.value = id.value !== ''
    wantsTemplate.value = query.entry_type === 'text'
    Object.assign(form, { folderId: query.folder_id ?? '', folderName: query.folder_name ?? '' })
    untouched = JSON.stringify(form)
    if (id.value) loadState.value = 'loading'
  })

  async function load(): Promise<void> {
    loadState.value = 'loading'
    const [, file] = await fetchSafeBoxFile(id.value, { isShowToast: false })
    if (!file) return void (loadState.value = 'failed')
    const { title, content, template_type: templateType, folder } = file
    Object.assign(form, { title, content, templateType, folderId: folder.id, folderName: folder.name })
    untouched = JSON.stringify(form)
    attachments.start(file)
    loadState.value = 'ready'
  }
  watch(
    () => gate.isOpen.value && loadState.value === 'loading',
    (isNeeded) => isNeeded && void load(),
  )

  const hasContent = computed(() => {
    const { title, content, templateType } = form
    const fields = getVaultTemplateEntries(content, templateType)
    const hasText = fields ? fields.length > 0 : content.trim() !== ''
    return title.trim() !== '' || hasText || attachments.items.value.length > 0
  })
  /** An existing item always counts: its attachments are changed at once. */
  const isChanged = () =>
    isExisting.value || JSON.stringify(form) !== untouched || attachments.items.value.length > 0

  /** The id of the item that a save without an answer has left, '' if there is none, undefined after an error. */
  async function findUnanswered(): Promise<string | undefined> {
    const request = { folder_id: form.folderId || undefined, limit: 10 }
    const [, page] = await fetchSafeBoxFiles(request, { isShowToast: true })
    if (!page) return undefined
    const saved = page.files.find(
      ({ title, content }) => title === form.title.trim() && content === form.content,
    )
    return saved?.id ?? ''
  }

  /** Returns whether the service has the item now. */
  async function send(): Promise<boolean> {
    await drafts.attachAll()
    const refused = drafts.draftsOf(id.value).find(({ errorMessage }) => errorMessage)
    if (refused) {
      toast(refused.errorMessage)
      return false
    }
    if (isUnanswered) {
      const savedId = await findUnanswered()
      if (savedId === undefined) return false
      id.value = savedId
      isUnanswered = false
    }
    const lists = await attachments.toLists()
    if (!lists) return false
    const isNew = id.value === ''
    const [error, savedId] = await saveSafeBoxFile({
      id: id.value || undefined,
      folder_id: form.folderId,
      title: form.title.trim(),
      content: form.content,
      template_type: form.templateType,
      ...lists,
    })
    if (error) {
      isUnanswered = isNew && error.code === 0
      return false
    }
    bus.emit('vault-refresh', { action: isNew ? 'create' : 'update', targetId: savedId! })
    return true
  }

  async function save(): Promise<void> {
    if (isSaving.value || !hasContent.value || loadState.value !== 'ready') return
    if (attachments.hasRunning()) return toast('媒体上传中，请稍候')
    if (attachments.hasFailed()) return toast('媒体上传失败，请重试')
    isSaving.value = true
    const isSaved = await waitFor('保存中...', send())
    // After a success the page is leaving: nothing can be typed or saved any more.
    if (!isSaved) return void (isSaving.value = false)
    toast('保存成功', 'success')
    abandon()
  }

  /** Leaves, and ends the uploads that aren't attached. */
  function abandon(): void {
    attachments.discard()
    leave(navigateBackWithFallback, {})
  }

  return {
    ...{ gate, id, isExisting, form, loadState, isSaving, attachments, hasContent, wantsTemplate },
    ...{ load, isChanged, save, abandon },
  }
}
