import { afterEach, expect, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { type App, type Component, createApp, h, nextTick, ref } from 'vue'
import InputField from './InputField.vue'
import TextArea from './TextArea.vue'

const text = ref('')
const confirmed = ref<string[]>([])
let app: App
let field: HTMLInputElement

async function open(
  props: object,
  change = (typed: string) => typed,
  start = '',
  view: Component = InputField,
) {
  text.value = start
  confirmed.value = []
  document.body.innerHTML = '<div id="app"></div>'
  app = createApp(() =>
    h(view, {
      ...props,
      modelValue: text.value,
      'onUpdate:modelValue': (typed: string) => (text.value = change(typed)),
      onConfirm: (typed: string) => confirmed.value.push(typed),
    }),
  )
  app.mount('#app')
  field = document.querySelector('input, textarea')!
  field.focus()
  await nextTick()
}
afterEach(() => app.unmount())

const ime = {
  compose: (words: string) =>
    cdp().send('Input.imeSetComposition', {
      text: words,
      selectionStart: words.length,
      selectionEnd: words.length,
    }),
  commit: (words: string) => cdp().send('Input.insertText', { text: words }),
}

test.each([
  ['a parent that removes blanks', {}, (typed: string) => typed.replaceAll(' ', ''), '1 3 8', '138'],
  ['a parent that keeps its text', {}, () => 'kept', 'abc', 'kept'],
  ['a keypad without letters', { type: 'number' }, undefined, '1a3.8', '138'],
])('%s decides what the field shows', async (_, props, change, typed, expected) => {
  await open(props, change)
  await userEvent.type(field, typed)
  expect(text.value).toBe(expected)
  expect(field.value).toBe(expected)
})

test('the length counts UTF-16 units, splits no character and does not limit text set by the program', async () => {
  await open({ maxlength: 5 })
  await ime.commit('😀😀😀')
  expect(text.value).toBe('😀😀')
  app.unmount()
  await open({ maxlength: 3 }, undefined, 'longer')
  expect(field.value).toBe('longer')
})

test.each([
  ['138 0013 8000', {}],
  ['１３８００１３８０００', {}],
  ['+86 138 0013 8000', { clean: (digits: string) => digits.replace(/^86/, '') }],
])('the pasted number "%s" is cleaned before it is shortened', async (pasted, props) => {
  await open({ type: 'number', maxlength: 11, ...props })
  const source = document.body.appendChild(document.createElement('input'))
  source.value = pasted
  source.select()
  await userEvent.copy()
  field.focus()
  await userEvent.paste()
  expect([text.value, field.value]).toEqual(['13800138000', '13800138000'])
})

test('a text area with a confirm key takes no line breaks', async () => {
  await open({ confirmType: 'done' }, undefined, '', TextArea)
  await ime.commit('招商银行\n深圳支行\n')
  await expect.poll(() => field.value).toBe('招商银行深圳支行')
  expect(text.value).toBe('招商银行深圳支行')
})

test('the caret stays in place when the parent changes the text', async () => {
  await open({}, (typed) => typed.toUpperCase(), 'AD')
  field.setSelectionRange(1, 1)
  await userEvent.keyboard('bc')
  expect(field.value).toBe('ABCD')
})

test('text is in the model while it is composed, and cleaned afterwards', async () => {
  await open({ maxlength: 3 }, (typed) => typed.replaceAll('坏', ''))
  await ime.compose('ni')
  await ime.compose('ni hao')
  expect(text.value).toBe('ni hao')
  expect(field.value).toBe('ni hao')
  await userEvent.keyboard('{Enter}')
  expect(confirmed.value).toEqual([])
  await ime.commit('你坏好')
  await expect.poll(() => field.value).toBe('你好')
  expect(text.value).toBe('你好')
  await ime.compose('shijie')
  await ime.commit('世界')
  await expect.poll(() => field.value).toBe('你好世')
  expect(text.value).toBe('你好世')
})

test('a digit of another width counts, though the page removes it while it is composed', async () => {
  await open({ type: 'number' }, (typed) => typed.replace(/\D/g, ''))
  await ime.compose('１')
  await ime.commit('１')
  await expect.poll(() => text.value).toBe('1')
})

test('a text that is composed beyond the limit is cut when the field loses the focus', async () => {
  await open({ maxlength: 5 }, undefined, 'abcd', TextArea)
  await ime.compose('shi')
  field.blur()
  await expect.poll(() => text.value).toBe('abcds')
})

test.each([
  ['the keyboard keeps the word', () => ime.commit('ok')],
  ['the field loses the focus', () => Promise.resolve(field.blur())],
])('what the page has emptied while a word was composed stays empty when %s', async (_, end) => {
  await open({}, undefined, '', TextArea)
  await ime.compose('ok')
  expect(text.value).toBe('ok')
  text.value = ''
  await nextTick()
  await end()
  await expect.poll(() => field.value).toBe('')
  expect(text.value).toBe('')
})

test('what the page has emptied stays empty when Safari ends a word, which it removes and inserts', async () => {
  await open({}, undefined, '', TextArea)
  const happen = async (type: string, value: string, inputType = '') => {
    field.value = value
    field.dispatchEvent(Object.defineProperty(new Event(type), 'inputType', { value: inputType }))
    await nextTick()
  }
  await happen('compositionstart', '')
  await happen('input', 'ok', 'insertCompositionText')
  text.value = ''
  await nextTick()
  await happen('input', '', 'deleteCompositionText')
  await happen('input', 'ok', 'insertFromComposition')
  await happen('compositionend', 'ok')
  expect([text.value, field.value]).toEqual(['', ''])
})

test.each([
  [InputField, ['搜索']],
  [TextArea, []],
])('the confirm key hides the keyboard, and a single line tells its text', async (view, told) => {
  await open({ confirmType: 'search' }, undefined, '搜索', view)
  // As Safari tells the key that has ended a composed word.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229 }))
  expect(document.activeElement).toBe(field)
  await userEvent.keyboard('{Enter}')
  expect(confirmed.value).toEqual(told)
  expect(document.activeElement).not.toBe(field)
})

test('a text longer than the screen stays in place while it grows in a browser without `field-sizing`', async () => {
  const supports = vi.spyOn(CSS, 'supports').mockReturnValue(false)
  const style = 'field-sizing: fixed; max-height: none'
  await open({ style }, undefined, 'line\n'.repeat(200), TextArea)
  const page = document.querySelector('#app')!
  page.setAttribute('style', 'height: 300px; overflow: auto; overflow-anchor: none')
  page.scrollTop = 1000
  text.value += 'more\n'
  await nextTick()
  expect(field.clientHeight).toBe(field.scrollHeight)
  expect(page.scrollTop).toBe(1000)
  supports.mockRestore()
})
