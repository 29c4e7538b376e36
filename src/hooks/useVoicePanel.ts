import { useTimeoutFn } from '@vueuse/core'
import { type Ref, ref, watch } from 'vue'
import { ensurePermission } from '@/hooks/permission'
import { useThisPage } from '@/hooks/useThisPage'
import { useVoiceInput } from '@/hooks/useVoiceInput'
import * as keyboard from '@/kit/keyboard'
import { onHide, onShow } from '@/kit/pages'
import { useAppLockStore } from '@/store/modules/app-lock'
import { toastHelper } from '@/utils/toast'

const MAX_TIME = 60_000

/**
 * Speech input that listens while a panel is open. It pauses while the page is hidden. After the return it goes on as
 * soon as the app is unlocked and `mayListen` returns true.
 */
export function useVoicePanel(text: Ref<string>, mayListen = () => true) {
  const lock = useAppLockStore()
  const { isInFront } = useThisPage()
  const { status, isListening, listen, stopVoice } = useVoiceInput(text)
  const isPanelOpen = ref(false)
  const close = () => void (isPanelOpen.value = false)
  const limit = useTimeoutFn(
    () => {
      toastHelper.showToast({ title: '已达最大识别时长' })
      close()
    },
    MAX_TIME,
    { immediate: false },
  )

  async function togglePanel(): Promise<void> {
    keyboard.hide()
    if (isPanelOpen.value) close()
    else isPanelOpen.value = await ensurePermission('record')
  }

  function begin(): void {
    limit.start()
    void listen()
  }

  watch(isPanelOpen, (isOpen) => {
    // Who has left meanwhile isn't listened to until his return.
    if (isOpen) return isInFront() ? begin() : undefined
    limit.stop()
    void stopVoice()
  })
  watch(status, () => status.value === 'error' && close())
  onHide(limit.stop)
  const goOn = () => {
    if (isPanelOpen.value && !lock.isResumeAuthActive && mayListen()) begin()
  }
  onShow(goOn)
  watch(mayListen, goOn)

  return { isPanelOpen, isListening, togglePanel, stopVoice }
}
