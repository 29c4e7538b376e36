import { NOT_FOUND } from '@contract/envelope'
import { computed, ref, shallowRef, watch } from 'vue'
import { useFreshAddresses } from '@/hooks/vault/useFreshAddresses'
import { useVaultGate } from '@/hooks/vault/useVaultGate'
import { bus } from '@/kit/bus'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { attachmentsOf, type VaultAttachment } from '@/utils/vault/attachments'
import { fetchSafeBoxFile } from '@/utils/vault/calls'
import type { SafeBoxFile } from '@/utils/vault/records'

/** An item of the vault with its attachments, also those that are still on their way. Loads while the vault is open. */
export function useVaultItem(id: () => string) {
  const gate = useVaultGate()
  const drafts = useSafeBoxAttachmentDraftStore()
  const item = shallowRef<SafeBoxFile>()
  const state = ref<'loading' | 'ready' | 'failed' | 'gone'>('loading')
  /** Attached since the last answer, which doesn't have them yet. */
  const arrived = shallowRef<VaultAttachment[]>([])
  let latestLoad = 0

  async function load(): Promise<void> {
    if (!id() || !gate.isOpen.value) return
    const order = ++latestLoad
    const before = arrived.value
    if (!item.value) state.value = 'loading'
    const [error, fresh] = await fetchSafeBoxFile(id(), { isShowToast: false })
    if (order !== latestLoad) return
    if (fresh) {
      item.value = fresh
      arrived.value = arrived.value.filter((attachment) => !before.includes(attachment))
    }

    // Lists may still show it: it was deleted on another phone, or the answer was lost.
    if (error?.code === NOT_FOUND) bus.emit('vault-refresh', { action: 'delete', targetId: id() })
    state.value = fresh ? 'ready' : error?.code === NOT_FOUND ? 'gone' : item.value ? 'ready' : 'failed'
  }
  watch([id, gate.isOpen], load, { immediate: true })

  const renewAddresses = useFreshAddresses(() => [item.value], load)

  const attachments = computed((): VaultAttachment[] => {
    const underWay = gate.isHeir.value ? [] : drafts.draftsOf(id()).map((draft) => draft.item)
    const all = [...(item.value ? attachmentsOf(item.value) : []), ...arrived.value, ...underWay]
    return [...new Map(all.map((attachment) => [attachment.id, attachment])).values()]
  })

  bus.on('vault-attachment-saved', ({ safeBoxFileId, attachment }) => {
    if (safeBoxFileId !== id()) return
    arrived.value = [...arrived.value, attachment]
    void load()
  })
  bus.on('vault-refresh', ({ action, targetId }) => {
    if (targetId !== id()) return
    if (action !== 'delete') return void load()
    item.value = undefined
    state.value = 'gone'
  })

  return { gate, item, state, attachments, load, renewAddresses }
}
