import { nextTick, onMounted, type Ref, watch } from 'vue'

/** The label of the keyboard's confirm key. All but "next" and "send" take the keyboard away. */
export type ConfirmKey = 'done' | 'search' | 'go' | 'next' | 'send'

interface TextFieldOptions {
  /** Each change gives the field the focus or takes it. */
  isFocused: () => boolean
  /** What remains of typed text. */
  clean?: (typed: string) => string
  /** Without one the key breaks the line. */
  confirmKey: () => ConfirmKey | undefined
  confirm: (text: string) => void
}

/**
 * Keeps a field and its model in step. What is typed reaches the model at once, also words that an input method is
 * still composing: a tap on "save" does not end them. What the host makes of it reaches the field at once too, but
 * never disturbs the composing. The caret keeps its distance from the end.
 */
export function useTextField(
  element: Readonly<Ref<HTMLInputElement | HTMLTextAreaElement | null>>,
  model: Ref<string>,
  { isFocused, clean = (typed) => typed, confirmKey, confirm }: TextFieldOptions,
) {
  let isComposing = false

  function show(): void {
    const field = element.value
    if (!field || isComposing || field.value === model.value) return
    const behind = field.value.length - (field.selectionEnd ?? 0)
    field.value = model.value
    if (document.activeElement !== field) return
    const caret = Math.max(0, field.value.length - behind)
    field.setSelectionRange(caret, caret)
  }

  async function take(): Promise<void> {
    const typed = element.value!.value
    model.value = isComposing ? typed : clean(typed)
    await nextTick()
    show()
  }

  const focus = () => element.value?.focus({ preventScroll: true })
  const blur = () => element.value?.blur()

  watch(model, show, { flush: 'post' })
  watch(isFocused, (isOn) => (isOn ? focus() : blur()), { flush: 'post' })
  onMounted(() => {
    show()
    if (isFocused()) focus()
  })

  /** What is inserted at once is cleaned first: the field's own `maxlength` would cut "138 0013 8000" before. */
  function cleanInserted(event: Event): void {
    const { data, cancelable } = event as InputEvent
    if (!data || !cancelable || isComposing || clean(data) === data) return
    event.preventDefault()
    document.execCommand('insertText', false, clean(data))
  }

  const listeners = {
    onBeforeinput: cleanInserted,
    onInput: take,
    onCompositionstart: () => {
      isComposing = true
    },
    onCompositionend: () => {
      isComposing = false
      return take()
    },
    onKeydown: (event: KeyboardEvent) => {
      const key = confirmKey()
      if (event.key !== 'Enter' || event.isComposing || !key) return
      event.preventDefault()
      confirm(model.value)
      if (key !== 'next' && key !== 'send') blur()
    },
  }
  return { listeners, focus, blur }
}
