import type { AiWritingType } from '@contract/ai-writing'
import { computed, ref, toRef } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { useVoicePanel } from '@/hooks/useVoicePanel'
import { fieldsOf } from '@/utils/moment/fields'
import { type Moment, readLocation } from '@/utils/moment/records'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import { useAIPopup } from './useAIPopup'
import type { MomentForm } from './useMomentForm'
import type { useMomentMedia } from './useMomentMedia'

/** '' if none is open. */
export type EditorPanel = '' | 'ai' | 'voice' | 'import'

/** What the tools of the editor do with the text and its details. */
export function useEditorTools(
  { form, isMediaFirst, hasContent }: MomentForm,
  { replaceMedia }: ReturnType<typeof useMomentMedia>,
) {
  const page = useThisPage()
  const content = toRef(form, 'content')
  const voice = useVoicePanel(content)
  const ai = useAIPopup(content)

  const openPanel = ref<Exclude<EditorPanel, 'voice'>>('')
  /** The voice panel opens when the microphone is allowed. */
  const panel = computed<EditorPanel>({
    get: () => (voice.isPanelOpen.value ? 'voice' : openPanel.value),
    set(wanted) {
      openPanel.value = wanted === 'voice' ? '' : wanted
      // Who taps into the text keeps the keyboard.
      if (wanted !== 'voice') voice.isPanelOpen.value = false
      else if (!voice.isPanelOpen.value) void voice.togglePanel()
    },
  })

  async function write(action: AiWritingType): Promise<void> {
    panel.value = ''
    await page.waitFor('请稍候...', voice.stopVoice())
    if (!page.isInFront()) return
    if (form.content.trim()) void ai.start(action)
    else toastHelper.showToast({ title: '请输入内容' })
  }

  /** A text from outside goes behind what stands there. */
  function append(text: string): void {
    const isNewLine = !form.content || form.content.endsWith('\n')
    form.content += isNewLine ? text : `\n${text}`
  }

  function choosePlace(): void {
    const locationData = form.locationInfo ? JSON.stringify(form.locationInfo) : undefined
    guardedNavigateTo({
      url: pageUrl('pages/location-select/index', { locationData }),
      events: { onLocationSelect: (location) => (form.locationInfo = readLocation(location)) },
    })
  }

  function selectStory(): void {
    const events = { acceptDataFromOpenedPage: ({ item }: { item: Moment }) => void takeOver(item) }
    guardedNavigateTo({ url: '/pages/story-selector/index', events })
  }

  /** Featured mark and time stay. */
  async function takeOver(story: Moment): Promise<void> {
    if (hasContent.value || form.title.trim()) {
      const question = { title: '替换当前内容？', content: '所选故事会替换已写的标题、正文和图片。' }
      const { confirm } = await toastHelper.showModal({ ...question, confirmText: '替换' })
      if (!confirm) return
    }

    // Without its row the title would be lost.
    if (story.title) isMediaFirst.value = false
    const { title, content, selectedTags, selectedTopics, locationInfo, selectedMedia } = fieldsOf(story)
    Object.assign(form, { title, content, selectedTags, selectedTopics, locationInfo })
    replaceMedia(selectedMedia)
  }

  return { panel, voice, ai, write, append, choosePlace, selectStory }
}
