import type { Ref } from 'vue'
import { stripLoneSurrogates } from './text'

/**
 * Shows recognised speech in a text that the user may edit meanwhile. The words stand where the text ended at `begin`,
 * and change there with each `show`.
 */
export function spokenTextIn(text: Ref<string>) {
  let position = 0
  let shown = ''

  function begin(): void {
    position = text.value.length
    shown = ''
  }

  /** All words since `begin`; '' removes them. What the user has changed stays: then only new words are added. */
  function show(spoken: string): void {
    const words = stripLoneSurrogates(spoken)
    const before = text.value.slice(0, position)
    const behind = text.value.slice(position)
    if (behind.startsWith(shown)) text.value = before + words + behind.slice(shown.length)
    else text.value += words.slice(sharedLength(shown, words))
    shown = words
  }

  return { begin, show }
}

function sharedLength(one: string, other: string): number {
  let length = 0
  while (length < one.length && one[length] === other[length]) length++
  return length
}
