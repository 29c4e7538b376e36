import { computed, onScopeDispose, type Ref, ref, watch } from 'vue'
import { ensurePermission } from '@/hooks/permission'
import { useAsr } from '@/hooks/use-asr'
import { onHide } from '@/kit/pages'
import type { Touch } from '@/kit/touch'
import { spokenTextIn } from '@/utils/spoken-text'
import { toastHelper } from '@/utils/toast'

/** "direct" sends the words when the finger is lifted; "chain" leaves them in the field. */
export type VoiceMode = 'direct' | 'chain'

const VOICE_FINAL_WAIT_MS = 3200
/** Upwards. Between the two, a press that is about to be cancelled stays so. */
const VOICE_CANCEL_DISTANCE_PX = 50
const VOICE_RESUME_DISTANCE_PX = 35

interface Inputs {
  aiText: Ref<string>
  voiceMode: Readonly<Ref<VoiceMode>>
  isPublishing: Readonly<Ref<boolean>>
  submitAiText: () => Promise<void>
}

/** Hold to talk, slide up to cancel. The words appear in `aiText` behind what stands there. */
export function useVoicePress({ aiText, voiceMode, isPublishing, submitAiText }: Inputs) {
  const { status, result, start, stop, cancel } = useAsr()
  const spoken = spokenTextIn(aiText)
  /** "asking": for the microphone. "awaiting": the last words, to send all. "sending": what was spoken. */
  const phase = ref<'idle' | 'asking' | 'pressing' | 'awaiting' | 'sending'>('idle')
  const isCancelZone = ref(false)
  let latestPress = 0
  let finalWait: ReturnType<typeof setTimeout> | undefined

  const isPressing = computed(() => phase.value === 'pressing')
  const isListening = computed(() => status.value === 'recording' || status.value === 'processing')
  const isBusy = computed(() => isPressing.value || isListening.value || isPublishing.value)

  function enter(next: typeof phase.value): void {
    clearTimeout(finalWait)
    phase.value = next
  }

  async function startVoicePress(): Promise<void> {
    if (isBusy.value) return
    enter('asking')
    const press = ++latestPress
    const isAllowed = await ensurePermission('record')
    // The finger may have been lifted meanwhile.
    if (press !== latestPress || phase.value !== 'asking') return
    if (!isAllowed) return enter('idle')
    enter('pressing')
    isCancelZone.value = false
    spoken.begin()
    void start()
  }

  function trackVoiceSlide({ dy }: Touch): void {
    if (-dy > VOICE_CANCEL_DISTANCE_PX) isCancelZone.value = true
    else if (-dy < VOICE_RESUME_DISTANCE_PX) isCancelZone.value = false
  }

  function finishVoicePress(): void {
    if (phase.value === 'asking') return enter('idle')
    if (!isPressing.value) return
    if (isCancelZone.value) return cancelVoice()
    enter(voiceMode.value === 'direct' ? 'awaiting' : 'idle')
    if (phase.value === 'awaiting') finalWait = setTimeout(finishDirectVoice, VOICE_FINAL_WAIT_MS)
    void stop()
  }

  /** Also takes the words out of the field again. */
  function cancelVoice(): void {
    if (phase.value === 'sending') return
    if (phase.value !== 'idle' || isListening.value) cancel()
    enter('idle')
  }

  function giveUp(message: string): void {
    enter('idle')
    spoken.show('')
    toastHelper.showToast({ title: message })
  }

  /** Called by the last words or by the end of the wait for them: the first counts. */
  async function finishDirectVoice(): Promise<void> {
    if (phase.value !== 'awaiting') return
    if (!result.value.trim()) return giveUp('未识别到语音内容')
    enter('sending')
    await submitAiText()
    // After a success the page leaves.
    if (!isPublishing.value) enter('idle')
  }

  // Synchronous: "success" lasts only until the next event of the phone.
  watch(result, spoken.show, { flush: 'sync' })
  watch(
    status,
    () => {
      if (status.value === 'success') void finishDirectVoice()
      else if (status.value === 'error' && phase.value === 'awaiting') giveUp('语音识别失败，请重试')
    },
    { flush: 'sync' },
  )
  onHide(cancelVoice)
  onScopeDispose(() => enter('idle'))

  return {
    ...{ phase, isPressing, isListening, isCancelZone, isBusy },
    ...{ startVoicePress, trackVoiceSlide, finishVoicePress, cancelVoice },
  }
}
export type VoicePress = ReturnType<typeof useVoicePress>
