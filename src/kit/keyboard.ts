import { controlled, registerTestEvent } from './controls'
import { scrollerOf, toPx } from './elements'
import { runAndReport } from './errors'
import { isInFrame } from './frame'

/**
 * The soft keyboard covers the lower part of the app. The mode of the top page says who makes room: the page itself
 * ("adjustNothing"), or the kit, by scrolling to the field and moving the page up if that isn't enough ("adjustPan"),
 * or by making the page shorter ("adjustResize").
 */
export type KeyboardMode = 'adjustNothing' | 'adjustPan' | 'adjustResize'
type HeightListener = (height: number) => void

interface VirtualKeyboard extends EventTarget {
  overlaysContent: boolean
  readonly boundingRect: DOMRect
  hide(): void
}

/** Space between a field and the keyboard when the page moves up, in px. */
const SPACING = 24
/** Space below a field that is scrolled into view, in layout units. */
const SPACE_BELOW_FIELD = 64
/** In px. */
const HALF_LINE = 12
/** Waits for pages that move the field themselves, in ms. */
const MOVE_DELAY = 350

const { virtualKeyboard } = navigator as { virtualKeyboard?: VirtualKeyboard }
/** Not available inside an iframe. */
const virtual = isInFrame ? undefined : virtualKeyboard
const listeners = new Set<HeightListener>()
let current = 0
let mode: KeyboardMode = 'adjustPan'
let pan = 0
let frame = 0

/** On iPhones `innerHeight` may shrink with the keyboard. */
const fullHeight = () => document.documentElement.clientHeight

/** In px, 0 while it is hidden. */
export const height = (): number => current

/** Returns a function that stops listening. */
export function onHeight(listener: HeightListener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const hide = controlled('keyboard.hide', (): void => {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  virtual?.hide()
})

/** Where the last finger touched: in a long text, the line with the caret. 0 when the text has moved since. */
let touchedAt = 0
document.addEventListener('pointerdown', ({ clientY }) => (touchedAt = clientY), { capture: true })

/** The lowest point that must show: the end of the field, or of its form's button if both fit into `room`. */
function endToShow(field: Element, room: number): number {
  const { top, bottom } = field.getBoundingClientRect()
  const button = field.closest('form')?.querySelector('[type=submit]')?.getBoundingClientRect()
  if (button && button.bottom - top < room) return Math.max(bottom, button.bottom)
  const isLongText = mode !== 'adjustPan' && field instanceof HTMLTextAreaElement
  return isLongText ? Math.min(bottom, touchedAt + HALF_LINE) : bottom
}

/**
 * Scrolls the focused field above the keyboard, and moves the page up by what is missing. The browser itself scrolls
 * only when a key is pressed.
 */
function showFocusedField(): void {
  const field = document.activeElement
  if (!field || field === document.body) return
  const scroller = scrollerOf(field)
  const { top, bottom } = (scroller ?? document.body).getBoundingClientRect()
  const keyboardTop = fullHeight() - current
  // Where things are when the page isn't moved up.
  const visibleEnd = Math.min(bottom + pan, keyboardTop)
  const space = toPx(SPACE_BELOW_FIELD)
  let end = endToShow(field, visibleEnd - top - pan - 2 * space) + pan
  touchedAt = 0

  const hidden = end + space - visibleEnd
  if (scroller && hidden > 0) {
    end -= Math.min(hidden, scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop)
    scroller.scrollBy({ top: hidden, behavior: 'smooth' })
  }
  const covered = end - keyboardTop
  if (mode === 'adjustPan') panTo(covered < 1 ? 0 : Math.min(current, covered + SPACING))
}

/** Called by the page stack for the top page. */
export function setKeyboardMode(next: KeyboardMode = 'adjustPan'): void {
  mode = next
  makeRoom()
}

function change(next: number): void {
  const rounded = Math.max(0, Math.round(next))
  if (rounded === current) return
  current = rounded
  makeRoom()
  for (const listener of [...listeners]) runAndReport(listener, current)
}

function makeRoom(): void {
  cancelAnimationFrame(frame)
  const { style } = document.body
  style.height = current && mode === 'adjustResize' ? `calc(100% - ${current}px)` : ''
  // For styles: the height of the page that the keyboard covers.
  style.setProperty('--keyboard', `${mode === 'adjustResize' ? 0 : current}px`)
  if (!current || mode !== 'adjustPan') panTo(0)
  if (current) showFieldAfterMove()
}

/** Pages begin to move in the next frame, which comes late on a busy phone. */
function showFieldAfterMove(begin?: number): void {
  frame = requestAnimationFrame((now) => {
    if (begin && now - begin > MOVE_DELAY) showFocusedField()
    else showFieldAfterMove(begin ?? now)
  })
}

function panTo(next: number): void {
  pan = next
  // `translate` on the body also moves fixed elements. Styles use `--pan` for what stays in place.
  document.body.style.setProperty('--pan', `${pan}px`)
  document.body.style.translate = pan ? `0 ${-pan}px` : current && mode === 'adjustResize' ? '0 0' : ''
}

if (virtual) {
  virtual.overlaysContent = true
  virtual.addEventListener('geometrychange', () => change(virtual.boundingRect.height))
} else {
  const follow = () => {
    change(fullHeight() - visualViewport!.height)
    // An iPhone also moves the view to the field. Here the page makes the room.
    scrollTo(0, 0)
  }
  visualViewport?.addEventListener('resize', follow)
  visualViewport?.addEventListener('scroll', follow)
}
document.addEventListener('focusin', makeRoom)
// Chromium looks for the caret in each frame, also when its field is gone.
document.addEventListener('focusout', () =>
  setTimeout(() => {
    const selection = getSelection()
    if (document.activeElement === document.body && selection?.isCollapsed) selection.removeAllRanges()
  }),
)
// Fields grow with their text. In the other modes the browser itself scrolls to the caret.
document.addEventListener('input', () => {
  if (mode === 'adjustPan') makeRoom()
})
registerTestEvent('keyboard', (px) => change(Number(px)))
