import { NOT_FOUND } from '@contract/envelope'
import { SAFE_BOX_FILE_TEMPLATE_TYPE as TYPE, type SafeBoxFileTemplateType } from '@contract/vault'
import { computed, reactive, ref, watch } from 'vue'
import { useFreshAddresses } from '@/hooks/vault/useFreshAddresses'
import { useVaultGate } from '@/hooks/vault/useVaultGate'
import { bus } from '@/kit/bus'
import { useOpenerChannel } from '@/kit/pages'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { onPageLoad } from '@/utils/navigation'
import { takeOverChanges } from '@/utils/save-questions'
import { fetchSafeBoxFile } from '@/utils/vault/calls'
import { changeTemplateFields, getVaultTemplateEntries, type TemplateForm } from '@/utils/vault/content'
import type { SafeBoxFile } from '@/utils/vault/records'
import { useAttachments } from './useAttachments'

export interface VaultFields {
  title: string
  content: string
  templateType: SafeBoxFileTemplateType
  folderId: string
  folderName: string
}

const fieldsOf = ({ title, content, template_type, folder }: SafeBoxFile): VaultFields => ({
  ...{ title, content, templateType: template_type as SafeBoxFileTemplateType },
  ...{ folderId: folder.id, folderName: folder.name },
})

/** What belongs together changes together: a content is nothing without its template. */
const versionOf = ({ title, content, folderId }: VaultFields) => ({
  ...{ title, content, templateType: content, folderId, folderName: folderId },
})

/** The edited vault item. What is typed stays in memory while the vault is closed. */
export function useVaultForm() {
  const gate = useVaultGate()
  const drafts = useSafeBoxAttachmentDraftStore()
  /** '' until a new item is saved. */
  const id = ref('')
  /** Whether the page was opened for an existing item. */
  const isExisting = ref(false)
  const form = reactive<VaultFields>({
    ...{ title: '', content: '', templateType: TYPE.DEFAULT },
    ...{ folderId: '', folderName: '' },
  })
  /** The stored version that the user has seen: only what another phone changes after it counts. */
  let seen = { ...form }
  /** The existing item as it was last loaded. */
  let latest: SafeBoxFile | undefined
  const loadState = ref<'loading' | 'ready' | 'failed' | 'gone'>('ready')
  const attachments = useAttachments(
    () => id.value,
    () => form.title.trim() || '未命名',
  )
  /** A text from which an address is read. */
  const pastedAddress = ref('')

  useOpenerChannel().on('vault-edit:init', ({ initialMedia }) => attachments.add(initialMedia))
  function fillInAddress(fields: TemplateForm): void {
    if (form.templateType !== TYPE.ADDRESS) return
    form.content = changeTemplateFields(form.content, form.templateType, fields)
  }
  bus.on('address-template-region-selected', ({ displayName }) => {
    if (displayName) fillInAddress({ region: displayName })
  })

  /** Whether the user wants to begin with a template. */
  const wantsTemplate = ref(false)
  onPageLoad('pages/vault/edit/index', (query) => {
    id.value = query.id ?? ''
    isExisting.value = id.value !== ''
    wantsTemplate.value = query.entry_type === 'text'
    Object.assign(form, { folderId: query.folder_id ?? '', folderName: query.folder_name ?? '' })
    seen = { ...form }
    if (id.value) loadState.value = 'loading'
  })

  async function load(): Promise<void> {
    loadState.value = 'loading'
    const [error, file] = await fetchSafeBoxFile(id.value, { isShowToast: false })
    if (file) {
      Object.assign(form, fieldsOf(file))
      seen = { ...form }
      latest = file
      attachments.start(file)
      loadState.value = 'ready'
    } else if (error?.code === NOT_FOUND) {
      loadState.value = 'gone'
      bus.emit('vault-refresh', { action: 'delete', targetId: id.value })
      void drafts.removeDrafts(drafts.draftsOf(id.value).map(({ taskId }) => taskId))
    } else if (gate.isOpen.value) loadState.value = 'failed'
  }
  watch(
    () => gate.isOpen.value && loadState.value === 'loading',
    (isNeeded) => isNeeded && void load(),
  )

  async function loadAddresses(): Promise<void> {
    const [, file] = await fetchSafeBoxFile(id.value, { isShowToast: false })
    if (!file) return
    latest = file
    attachments.renewAddresses(file)
  }
  watch(
    () => gate.isOpen.value && attachments.hasUnsigned(),
    (isNeeded) => isNeeded && void loadAddresses(),
  )
  const renewAddresses = useFreshAddresses(() => [latest], loadAddresses)

  const hasContent = computed(() => {
    const { title, content, templateType } = form
    const fields = getVaultTemplateEntries(content, templateType)
    const hasText = fields ? fields.length > 0 : content.trim() !== ''
    return title.trim() !== '' || hasText || attachments.items.value.length > 0
  })
  /** An existing item always counts: its attachments are changed at once. So do files that are still being copied. */
  const isChanged = () =>
    loadState.value === 'ready' && (isExisting.value || hasContent.value || attachments.isPicking())

  /** Saved without an answer: the service may have it. */
  const sent: VaultFields[] = []
  /** To be called when a save had no answer. */
  const noteSent = () => void sent.push({ ...form, title: form.title.trim() })
  /** Returns false if another phone and the user have changed the same differently. */
  const takeOver = (stored: SafeBoxFile): boolean =>
    takeOverChanges(form, { loaded: seen, sent, stored: fieldsOf(stored) }, versionOf)
  /** To be called when the user overwrites this version: from then on only later changes count. */
  const noteSeen = (stored: SafeBoxFile) => void (seen = fieldsOf(stored))

  return {
    ...{ gate, id, isExisting, form, loadState, attachments, hasContent, wantsTemplate },
    ...{ pastedAddress, fillInAddress },
    ...{ load, renewAddresses, isChanged, takeOver, noteSeen, noteSent },
  }
}
