import { computed, shallowRef } from 'vue'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import { MAX_VAULT_FILES, MAX_VAULT_MEDIA, pickVaultAttachments } from '@/hooks/vault/pickVaultAttachments'
import { useAttachmentState } from '@/hooks/vault/useAttachmentState'
import { bus } from '@/kit/bus'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { isStored, type UploadMediaItem } from '@/utils/upload-media-item'
import {
  attachmentsOf,
  toSafeBoxAttachment,
  toSafeBoxMedia,
  type VaultAttachment,
} from '@/utils/vault/attachments'
import type { SafeBoxFile } from '@/utils/vault/records'

const idsOf = (items: VaultAttachment[]) => items.map(({ id }) => id)

/**
 * The photos, videos and files of the edited vault item. For an existing item they are attached as soon as they are
 * uploaded, for a new one when it is saved.
 */
export function useAttachments(fileId: () => string, title: () => string) {
  const drafts = useSafeBoxAttachmentDraftStore()
  const stateOf = useAttachmentState()
  const scopeKey = crypto.randomUUID()
  /** In the order on the screen. */
  const items = shallowRef<VaultAttachment[]>([])
  /** What the service has, in its order. */
  let storedIds: string[] = []
  const uploader = useTosUploader(items, { autoUpload: false, isKms: true })

  const medias = computed(() => items.value.filter(({ type }) => type !== 'file'))
  const files = computed(() => items.value.filter(({ type }) => type === 'file'))
  const states = () => items.value.map((item) => stateOf(item).state)
  const hasRunning = () => states().some((state) => state === 'waiting' || state === 'progress')
  const hasFailed = () => states().includes('failed')

  /** Whether something has failed before it was uploaded. Uploaded files are attached again by the next save. */
  const hasUnsent = () =>
    items.value.some((item) => stateOf(item).state === 'failed' && !drafts.drafts[item.id]?.remoteUrl)

  function start(stored: SafeBoxFile): void {
    const attached = attachmentsOf(stored)
    storedIds = idsOf(attached)
    items.value = [...attached, ...drafts.draftsOf(fileId()).map(({ item }) => item)]
  }

  /** Something was attached while the vault was closed: its address doesn't open it. */
  const hasUnsigned = () => items.value.some(({ id, url }) => id === url)

  function renewAddresses(stored: SafeBoxFile): void {
    const attached = new Map(attachmentsOf(stored).map((item) => [item.id, item]))
    items.value = items.value.map((item) => attached.get(item.id) ?? item)
  }

  function add(chosen: UploadMediaItem[]): void {
    if (!chosen.length) return
    items.value = [...items.value, ...chosen]
    drafts.addDrafts(chosen, { scopeKey, safeBoxFileId: fileId(), safeBoxFileTitle: title() })
    void uploader.uploadItems(chosen)
  }

  let isPicking = false
  async function pick(kind: 'camera' | 'media' | 'file'): Promise<void> {
    if (isPicking) return
    isPicking = true
    const room =
      kind === 'file' ? MAX_VAULT_FILES - files.value.length : MAX_VAULT_MEDIA - medias.value.length
    const chosen = await pickVaultAttachments(kind, room)
    isPicking = false
    add(chosen)
  }

  function remove({ id }: VaultAttachment): void {
    items.value = items.value.filter((item) => item.id !== id)
    if (drafts.drafts[id]) void drafts.removeDrafts([id])
  }

  function retry(item: VaultAttachment): void {
    if (drafts.drafts[item.id]?.remoteUrl) void drafts.attachAll()
    else void uploader.uploadItems([item])
  }

  bus.on('vault-attachment-saved', ({ safeBoxFileId, taskId, attachment }) => {
    if (safeBoxFileId !== fileId()) return
    storedIds.push(attachment.id)
    items.value = items.value.map((item) => (item.id === taskId ? attachment : item))
  })

  const addressOf = (item: VaultAttachment) =>
    isStored(item) ? item.url : drafts.drafts[item.id]?.remoteUrl || uploader.getRemoteUrl(item.id)

  /**
   * The lists to save; empty if the service already has them in this order. `stored` is what it has of an existing
   * item: what another phone has attached meanwhile stays, what it has removed is left out.
   */
  async function toLists(stored?: SafeBoxFile) {
    if (stored && idsOf(items.value).join() === storedIds.join()) return {}
    const present = stored && attachmentsOf(stored)
    const own = items.value.filter((item) => !isStored(item) || idsOf(present ?? [item]).includes(item.id))
    const known = [...storedIds, ...idsOf(items.value)]
    const all = [...own, ...(present ?? []).filter(({ id }) => !known.includes(id))]
    const isFile = ({ type }: VaultAttachment) => type === 'file'
    return {
      medias: await Promise.all(
        all.filter((item) => !isFile(item)).map((item) => toSafeBoxMedia(item, addressOf(item))),
      ),
      files: all.filter(isFile).map((item) => toSafeBoxAttachment(item, addressOf(item))),
    }
  }

  /** The item is gone, and its files with it. */
  function forgetStored(): void {
    storedIds = []
    items.value = items.value.filter((item) => !isStored(item))
  }

  /** Ends the uploads from this editor that aren't attached yet. */
  function discard(): void {
    const own = Object.values(drafts.drafts).filter((draft) => draft.scopeKey === scopeKey)
    void drafts.removeDrafts(own.map(({ taskId }) => taskId))
  }

  return {
    items,
    medias,
    files,
    hasRunning,
    hasFailed,
    hasUnsent,
    start,
    hasUnsigned,
    renewAddresses,
    add,
    pick,
    remove,
    retry,
    toLists,
    forgetStored,
    discard,
  }
}
