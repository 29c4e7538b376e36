import { NOT_FOUND } from '@contract/envelope'
import { computed } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { bus } from '@/kit/bus'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { navigateBackWithFallback } from '@/utils/navigation'
import { NO_ANSWER } from '@/utils/request'
import { confirmOverwriting, confirmSavingAsNew } from '@/utils/save-questions'
import { stopwatch } from '@/utils/time-window'
import { toastHelper } from '@/utils/toast'
import { canRetry } from '@/utils/vault/attachments'
import { fetchSafeBoxFile, fetchSafeBoxFiles, saveSafeBoxFile } from '@/utils/vault/calls'
import { leaveVaultToUserTab } from '@/utils/vault/leave'
import type { SafeBoxFile } from '@/utils/vault/records'
import type { useVaultForm } from './useVaultForm'

/** The service counts in whole seconds. */
const SECOND = 1000
const toast = (title: string, icon?: 'success') => toastHelper.showToast({ title, icon })

/** Saves the edited vault item, and leaves. Changes from another phone are kept, and no item is saved twice. */
export function useVaultSave({
  gate,
  id,
  form,
  loadState,
  attachments,
  hasContent,
  takeOver,
  noteSeen,
  noteSent,
}: ReturnType<typeof useVaultForm>) {
  const drafts = useSafeBoxAttachmentDraftStore()
  const { waitFor, leave } = useThisPage()
  const { stage } = attachments
  /** Stays true after a success: the page is leaving, and nothing can be typed or saved any more. */
  const isSaving = computed(() => stage.value === 'saving' || stage.value === 'saved')
  const canSave = computed(
    () =>
      !isSaving.value &&
      hasContent.value &&
      !attachments.hasRunning() &&
      attachments.findUnsent().length === 0,
  )
  /** An item that was deleted on another phone and is saved as a new one. */
  let formerId: string | undefined
  /** Whether the service may have something that was sent without an answer. */
  let hasLostAnswer = false
  /** The first save of a new item, if its answer was lost: the item may exist. */
  let unanswered: { title: string; content: string; age: () => number } | undefined

  /** Finds the item that a save without an answer has left. Returns false if that can't be found out. */
  async function findUnanswered({ title, content, age }: NonNullable<typeof unanswered>): Promise<boolean> {
    let now = Date.now()
    const [, page] = await fetchSafeBoxFiles(
      { limit: 10 },
      { isShowToast: true, onServerTime: (time) => (now = time) },
    )
    if (!page) return false
    const sentAt = now - age() - SECOND
    const saved = page.files.find(
      (file) => file.title === title && file.content === content && file.created_at * 1000 >= sentAt,
    )
    id.value = saved?.id ?? ''
    unanswered = undefined
    return true
  }

  /** Returns what the service has of an existing item, or false if it can't be saved now. */
  async function fetchStored(): Promise<SafeBoxFile | undefined | false> {
    const [error, stored] = await fetchSafeBoxFile(id.value, { isShowToast: true })
    if (stored) {
      if (takeOver(stored)) return stored
      if (!(await confirmOverwriting())) return false
      noteSeen(stored)
      return fetchStored()
    }
    if (error?.code !== NOT_FOUND) return false
    if (!(await confirmSavingAsNew())) return false
    attachments.forgetStored()
    formerId = id.value
    id.value = ''
    return undefined
  }

  /** Returns whether the service has the item now. */
  async function send(): Promise<boolean> {
    await drafts.attachAll()
    const refused = drafts.draftsOf(id.value).find(({ errorMessage }) => errorMessage)
    if (refused) {
      toast(refused.errorMessage)
      return false
    }
    if (unanswered && !(await findUnanswered(unanswered))) return false
    const stored = id.value ? await fetchStored() : undefined
    if (stored === false) return false

    const lists = await attachments.toLists(stored)
    const isNew = id.value === ''
    const title = form.title.trim()
    const age = stopwatch()
    const save = () =>
      saveSafeBoxFile({
        id: id.value || undefined,
        folder_id: form.folderId,
        title,
        content: form.content,
        template_type: form.templateType,
        medias: lists.medias,
        files: lists.files,
      })
    let [error, savedId] = await save()
    if (error?.code === NOT_FOUND && form.folderId) {
      // The folder was deleted on another phone: its items are in the default one now.
      Object.assign(form, { folderId: '', folderName: '' })
      ;[error, savedId] = await save()
    }
    if (error?.code === NO_ANSWER) {
      hasLostAnswer = true
      noteSent()
      if (isNew) unanswered = { title, content: form.content, age }
    }
    if (error) return false
    // A picker may still be copying files: they are attached to this item.
    id.value = savedId!
    bus.emit('vault-refresh', { action: isNew ? 'create' : 'update', targetId: id.value, formerId })
    return true
  }

  async function save(): Promise<void> {
    if (isSaving.value || !hasContent.value || loadState.value !== 'ready') return
    if (attachments.hasRunning()) return toast('媒体上传中，请稍候')
    const unsent = attachments.findUnsent()
    if (unsent.length) return toast(unsent.every(canRetry) ? '媒体上传失败，请重试' : '文件是空的，无法上传')
    stage.value = 'saving'
    const isSaved = await waitFor('保存中...', send())
    stage.value = isSaved ? 'saved' : 'open'
    if (!isSaved) return
    toast('保存成功', 'success')
    hasLostAnswer = false
    abandon()
  }

  /** Leaves, and ends the uploads that aren't attached. */
  function abandon(): void {
    if (hasLostAnswer) {
      toast('网络异常，内容可能已保存')
      bus.emit('vault-refresh', { action: 'update', targetId: id.value })
    }
    attachments.discard()
    // Behind the lock the page below would only ask for the password again.
    if (gate.isLockShown.value) leaveVaultToUserTab()
    else leave(navigateBackWithFallback, {})
  }

  return { isSaving, canSave, save, abandon }
}
