import { SAFE_BOX_FILE_TEMPLATE_TYPE as TYPE } from '@contract/vault'
import { computed, type Ref, ref } from 'vue'
import { useVoicePanel } from '@/hooks/useVoicePanel'
import { changeTemplateFields, readTemplateForm, TEMPLATE_FIELDS } from '@/utils/vault/content'
import type { VaultFields } from './useVaultForm'

/**
 * Speech goes into the text field that had the focus last: the title, the content, a field of the template, or the text
 * from which an address is read.
 */
export function useVaultVoiceInput(
  form: VaultFields,
  pastedAddress: Ref<string>,
  maxLengths: { title: number; content: number },
  isVaultOpen: () => boolean,
) {
  /** Of the focused field, as in its `data-voice`. */
  const focused = ref('content')
  /** Stays the same until the next start: the last words may come when another field has the focus. */
  const target = ref('content')

  const isForAddress = () => target.value === 'pasted' && form.templateType === TYPE.ADDRESS

  const text = computed({
    get() {
      const labels = TEMPLATE_FIELDS[form.templateType]
      if (target.value === 'title') return form.title
      if (isForAddress()) return pastedAddress.value
      return labels ? readTemplateForm(form.content, labels)[fieldIn(labels)]! : form.content
    },
    set(spoken) {
      const labels = TEMPLATE_FIELDS[form.templateType]
      if (target.value === 'title') form.title = spoken.slice(0, maxLengths.title)
      else if (isForAddress()) pastedAddress.value = spoken
      else if (labels)
        form.content = changeTemplateFields(form.content, form.templateType, { [fieldIn(labels)]: spoken })
      else form.content = spoken.slice(0, maxLengths.content)
    },
  })
  const fieldIn = (labels: Record<string, string>) =>
    [target.value, 'remark', 'detailAddress', ...Object.keys(labels)].find((field) => field in labels)!

  const { isListening, isPanelOpen: isVoiceSheetOpen, togglePanel } = useVoicePanel(text, isVaultOpen)

  function speak(): void {
    target.value = focused.value
    void togglePanel()
  }

  function noteFocus({ target: field }: FocusEvent): void {
    focused.value =
      (field as HTMLElement).closest<HTMLElement>('[data-voice]')?.dataset.voice ?? focused.value
  }

  return { isListening, isVoiceSheetOpen, speak, noteFocus }
}
