import { until } from '@vueuse/core'
import { computed, getCurrentScope, ref, shallowRef } from 'vue'
import { distinct } from '@/hooks/list/usePagedList'
import { dropPicked } from '@/hooks/upload/dropPicked'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import { MAX_VAULT_FILES, MAX_VAULT_MEDIA, pickVaultAttachments } from '@/hooks/vault/pickVaultAttachments'
import { useAttachmentState } from '@/hooks/vault/useAttachmentState'
import { bus } from '@/kit/bus'
import { beginRemoval } from '@/kit/double-tap'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { isStored, type UploadMediaItem } from '@/utils/upload-media-item'
import {
  attachmentsOf,
  plainAddress,
  toSafeBoxAttachment,
  toSafeBoxMedia,
  type VaultAttachment,
} from '@/utils/vault/attachments'
import type { SafeBoxFile } from '@/utils/vault/records'

/**
 * The photos, videos and files of the edited vault item. For an existing item they are attached as soon as they are
 * uploaded, for a new one when it is saved.
 */
export function useAttachments(fileId: () => string, title: () => string) {
  const drafts = useSafeBoxAttachmentDraftStore()
  const stateOf = useAttachmentState()
  /** In the order on the screen. */
  const items = shallowRef<VaultAttachment[]>([])
  /** The addresses that the service has, in its order. */
  let storedOrder: string[] = []
  /** All addresses that the service has had, or may have had from here. What it has besides, another phone has attached. */
  const seen = new Set<string>()
  /** What was chosen on this page. */
  const added = new Set<string>()
  /** Whether the lists were ever changed here: a save may have arrived without an answer, so they are sent from then on. */
  let isChanged = false
  const uploader = useTosUploader(items, { autoUpload: false, isKms: true })

  const medias = computed(() => items.value.filter(({ type }) => type !== 'file'))
  const files = computed(() => items.value.filter(({ type }) => type === 'file'))
  const states = () => items.value.map((item) => stateOf(item).state)
  const hasRunning = () => states().some((state) => state === 'waiting' || state === 'progress')
  const hasFailed = () => states().includes('failed')

  /** What has failed before it was uploaded. Uploaded files are attached again by the next save. */
  const findUnsent = () =>
    items.value.filter((item) => stateOf(item).state === 'failed' && !drafts.drafts[item.id]?.remoteUrl)

  function start(stored: SafeBoxFile): void {
    const attached = attachmentsOf(stored)
    storedOrder = attached.map(({ id }) => id)
    for (const address of storedOrder) seen.add(address)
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
    for (const { id } of chosen) added.add(id)
    items.value = [...items.value, ...chosen]
    drafts.addDrafts(chosen, { safeBoxFileId: fileId(), safeBoxFileTitle: title() })
    void uploader.uploadItems(chosen)
  }

  const scope = getCurrentScope()!
  /** What the editor does with these attachments. `saved` and `left`: its page is closing. */
  const stage = ref<'open' | 'saving' | 'saved' | 'left'>('open')
  let isPicking = false
  async function pick(kind: 'camera' | 'media' | 'file'): Promise<void> {
    if (isPicking) return
    isPicking = true
    const room =
      kind === 'file' ? MAX_VAULT_FILES - files.value.length : MAX_VAULT_MEDIA - medias.value.length
    const chosen = await pickVaultAttachments(kind, room)
    isPicking = false
    // The picker may have copied until now. A running save doesn't know these files; after "放弃修改" nobody wants them.
    await until(stage).not.toBe('saving')
    if (stage.value === 'saved' || (stage.value === 'open' && scope.active)) add(chosen)
    else dropPicked(chosen)
  }

  /** An item can have the same photo twice: this removes one copy. */
  function remove(removed: VaultAttachment): void {
    if (!beginRemoval()) return
    items.value = items.value.filter((item) => item !== removed)
    // The service may have attached it without an answer.
    seen.add(addressOf(removed))
    isChanged = true
    if (drafts.drafts[removed.id]) void drafts.removeDrafts([removed.id])
  }

  function retry(item: VaultAttachment): void {
    if (drafts.drafts[item.id]?.remoteUrl) void drafts.attachAll()
    else void uploader.uploadItems([item])
  }

  bus.on('vault-attachment-saved', ({ safeBoxFileId, taskId, attachment }) => {
    if (safeBoxFileId !== fileId()) return
    storedOrder.push(attachment.id)
    seen.add(attachment.id)
    items.value = items.value.map((item) => (item.id === taskId ? attachment : item))
  })

  // The next save asks whether all becomes a new item: the uploaded files wait for that.
  bus.on('vault-item-gone', ({ safeBoxFileId }) => {
    if (safeBoxFileId !== fileId()) return
    const uploaded = items.value.filter(({ id }) => drafts.drafts[id]?.remoteUrl)
    drafts.addDrafts(uploaded, { safeBoxFileId: '', safeBoxFileTitle: title() })
  })

  const urlOf = (item: VaultAttachment) =>
    isStored(item) ? item.url : drafts.drafts[item.id]?.remoteUrl || uploader.getRemoteUrl(item.id)
  const addressOf = (item: VaultAttachment) => plainAddress(urlOf(item))

  /** What another phone has attached to the item stays, and what it has removed is left out. */
  function mergeWith(stored: VaultAttachment[]): VaultAttachment[] {
    const present = stored.map(addressOf)
    const isSeen = (item: VaultAttachment) => seen.has(addressOf(item))
    const own = items.value.filter((item) => present.includes(addressOf(item)) || !isSeen(item))
    return [...own, ...stored.filter((item) => !isSeen(item))]
  }

  /**
   * The lists to save; empty if the service already has them in this order. `stored` is what it has of an existing item.
   */
  async function toLists(stored?: SafeBoxFile) {
    const addresses = items.value.map(addressOf)
    isChanged ||= addresses.join() !== storedOrder.join()
    if (stored && !isChanged) return {}
    if (!stored) for (const address of addresses) seen.add(address)
    const all = distinct(stored ? mergeWith(attachmentsOf(stored)) : items.value, addressOf)
    const isFile = ({ type }: VaultAttachment) => type === 'file'
    return {
      medias: await Promise.all(
        all.filter((item) => !isFile(item)).map((item) => toSafeBoxMedia(item, urlOf(item))),
      ),
      files: all.filter(isFile).map((item) => toSafeBoxAttachment(item, urlOf(item))),
    }
  }

  /** The item is gone, and its files with it. */
  function forgetStored(): void {
    storedOrder = []
    seen.clear()
    items.value = items.value.filter((item) => !isStored(item))
  }

  /**
   * Ends the uploads that aren't attached yet, also those that an earlier visit has begun. What had failed there stays: the
   * user may only have looked.
   */
  function discard(): void {
    if (stage.value !== 'saved') stage.value = 'left'
    const isEnded = (item: VaultAttachment) => added.has(item.id) || stateOf(item).state !== 'failed'
    const ended = items.value.filter((item) => item.id in drafts.drafts && isEnded(item))
    void drafts.removeDrafts(ended.map(({ id }) => id))
  }

  return {
    stage,
    isPicking: () => isPicking,
    items,
    medias,
    files,
    hasRunning,
    hasFailed,
    findUnsent,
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
