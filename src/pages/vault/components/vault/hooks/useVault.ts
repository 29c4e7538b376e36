import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { usePagedList } from '@/hooks/list/usePagedList'
import { useThisPage } from '@/hooks/useThisPage'
import { useFreshAddresses } from '@/hooks/vault/useFreshAddresses'
import { useVaultGate } from '@/hooks/vault/useVaultGate'
import { bus } from '@/kit/bus'
import { onShow } from '@/kit/pages'
import { retries } from '@/kit/views/retry'
import { fetchFolders, fetchSafeBoxFiles } from '@/utils/vault/calls'
import type { SafeBoxFile, SafeBoxFolder } from '@/utils/vault/records'

declare module '@/kit/bus' {
  interface BusEvents {
    /** A vault item was saved, moved or deleted. */
    'vault-refresh': {
      action: 'create' | 'update' | 'move' | 'delete'
      targetId: string
      /** The deleted item in whose place a new one was saved. */
      formerId?: string
    }
  }
}

const PAGE_SIZE = 10
/** Files that are attached one after the other cause one refresh, this long after the last, in ms. */
const ATTACHING_PAUSE = 500

/** The vault's folders, and the items of the chosen one that contain the keyword. Loads only while the vault is open. */
export function useVault(keyword: () => string) {
  const gate = useVaultGate()
  const folders = shallowRef<SafeBoxFolder[]>([])
  const folderId = ref('')
  const folder = computed(() => folders.value.find(({ id }) => id === folderId.value))
  const state = ref<'loading' | 'failed' | 'ended'>('loading')
  let latestLoad = 0
  /** Whether files were attached without a save since the last refresh. */
  let hasNewFiles = false
  const { isInFront } = useThisPage()

  const list = usePagedList<SafeBoxFile, { folder_id: string; keyword?: string }>({
    fullPage: PAGE_SIZE,
    query: () =>
      gate.isOpen.value && folder.value
        ? { folder_id: folderId.value, keyword: keyword().trim() || undefined }
        : undefined,
    async fetch({ cursor, query, signal, limit }) {
      const [, page] = await fetchSafeBoxFiles(
        { ...query, cursor, limit },
        { signal, isShowToast: false, retry: true },
      )
      return page && { items: page.files, next: page.cursor }
    },
  })

  /** A folder that is gone gives way to the first one. */
  async function loadFolders(): Promise<void> {
    if (!gate.isOpen.value) return
    const load = ++latestLoad
    state.value = 'loading'
    const [, fresh] = await fetchFolders({ isShowToast: false })
    if (load !== latestLoad) return
    state.value = fresh ? 'ended' : 'failed'
    if (!fresh) return
    folders.value = fresh
    if (!folder.value) folderId.value = fresh[0]?.id ?? ''
  }

  async function refresh(): Promise<void> {
    hasNewFiles = false
    await loadFolders()
    if (gate.isOpen.value) await list.renew('shown')
  }
  watch(gate.isOpen, (isOpen) => isOpen && void refresh(), { immediate: true })
  watch(retries, () => state.value === 'failed' && void loadFolders())
  watch([folderId, () => keyword().trim()], ([folder], [folderBefore]) => {
    if (!gate.isOpen.value) return
    if (folder === folderBefore) return void list.renew()
    list.reset()
    void list.loadMore()
  })

  bus.on('vault-refresh', ({ action, targetId }) => {
    if (action === 'delete') list.change((items) => items.filter(({ id }) => id !== targetId))
    else void refresh()
  })
  const showNewFiles = () => {
    if (!hasNewFiles || !isInFront() || !gate.isOpen.value) return
    hasNewFiles = false
    void list.renew('shown')
  }
  const { start: showNewFilesSoon } = useTimeoutFn(showNewFiles, ATTACHING_PAUSE, { immediate: false })
  bus.on('vault-attachment-saved', () => {
    hasNewFiles = true
    showNewFilesSoon()
  })
  onShow(showNewFiles)

  const renewAddresses = useFreshAddresses(
    () => list.items.value,
    () => list.renew('shown'),
  )

  return { gate, list, folders, folderId, folder, state, loadFolders, refresh, renewAddresses }
}
