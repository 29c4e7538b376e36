import { nextTick, onMounted, type Ref, watch } from 'vue'

/** The label of the keyboard's confirm key. All except "next" hide the keyboard. */
export type ConfirmKey = 'done' | 'search' | 'next'

interface TextFieldOptions {
  /** Every change sets or removes the focus. */
  isFocused?: () => boolean
  /** Removes forbidden characters from typed text. */
  clean?: (typed: string) => string
  /** Without it the key adds a line break. */
  confirmKey: () => ConfirmKey | undefined
  confirm?: (text: string) => void
}

/**
 * Syncs field and model. Text that an input method is still composing counts too, because "save" may be tapped first.
 * If the parent changes the text, the field shows it after composing. The caret keeps its distance from the end.
 */
export function useTextField(
  element: Readonly<Ref<HTMLInputElement | HTMLTextAreaElement | null>>,
  model: Ref<string>,
  { isFocused = () => false, clean = (typed) => typed, confirmKey, confirm }: TextFieldOptions,
) {
  let isComposing = false
  /** While a word is composed: the field's text at its last change, and what the page has made of it. */
  let composed: { typed: string; taken: string } | undefined

  function showModel(): void {
    const field = element.value
    if (!field || isComposing || field.value === model.value) return
    const behind = field.value.length - (field.selectionEnd ?? 0)
    field.value = model.value
    if (document.activeElement !== field) return
    const caret = Math.max(0, field.value.length - behind)
    field.setSelectionRange(caret, caret)
  }

  async function readField(): Promise<void> {
    const typed = element.value!.value
    // The keyboard ends the last word after "send" has emptied the text.
    const isReplaced = composed?.typed === typed && composed.taken !== model.value
    if (!isReplaced) {
      model.value = isComposing ? typed : clean(typed)
      await nextTick()
      composed = isComposing ? { typed, taken: model.value } : undefined
    }
    showModel()
  }

  const focus = () => element.value?.focus({ preventScroll: true })
  const blur = () => element.value?.blur()

  watch(model, showModel, { flush: 'post' })
  watch(isFocused, (isOn) => (isOn ? focus() : blur()), { flush: 'post' })
  onMounted(() => {
    showModel()
    if (isFocused()) focus()
  })

  /** Clean pasted text first, or `maxlength` cuts "138 0013 8000" too early. */
  function cleanPasted(event: Event): void {
    const { data, cancelable } = event as InputEvent
    if (!data || !cancelable || isComposing || clean(data) === data) return
    event.preventDefault()
    document.execCommand('insertText', false, clean(data))
  }

  const listeners = {
    onBeforeinput: cleanPasted,
    // Safari ends a word by removing and inserting it.
    onInput: (event: Event) => {
      if ((event as InputEvent).inputType !== 'deleteCompositionText') return readField()
    },
    onCompositionstart: () => {
      isComposing = true
      composed = { typed: element.value!.value, taken: model.value }
    },
    onCompositionend: async () => {
      isComposing = false
      await readField()
      composed = undefined
    },
    onKeydown: (event: KeyboardEvent) => {
      const key = confirmKey()
      // Safari ends the word before the key that ends it, which then has this code.
      const isComposed = event.isComposing || event.keyCode === 229
      if (event.key !== 'Enter' || isComposed || !key) return
      event.preventDefault()
      confirm?.(model.value)
      if (key !== 'next') blur()
    },
  }
  return { listeners, focus, blur }
}
