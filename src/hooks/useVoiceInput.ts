import { computed, type Ref, watch } from 'vue'
import { ensurePermission } from '@/hooks/permission'
import { useAsr } from '@/hooks/use-asr'
import * as keyboard from '@/kit/keyboard'
import { onHide } from '@/kit/pages'
import { spokenTextIn } from '@/utils/spoken-text'

/** One tap starts to listen, the next one ends it. The words appear behind what stands in the text. */
export function useVoiceInput(text: Ref<string>) {
  const { status, result, start, stop } = useAsr()
  const spoken = spokenTextIn(text)
  const isListening = computed(() => status.value === 'recording' || status.value === 'processing')

  /** The caller has asked for the permission. */
  async function listen(): Promise<void> {
    spoken.begin()
    await start()
  }

  async function toggleVoice(): Promise<void> {
    keyboard.hide()
    if (isListening.value) return stop()
    if (await ensurePermission('record')) await listen()
  }

  watch(result, spoken.show, { flush: 'sync' })
  onHide(() => void stop())

  return { status, isListening, listen, toggleVoice, stopVoice: stop }
}
