import { controlled, registerTestEvent } from './controls'
import { scrollerOf, toPx } from './elements'
import { runAndReport } from './errors'
import { isInFrame } from './frame'

/**
 * The soft keyboard covers the lower part of the app. The mode of the top page says who makes room: the page itself
 * ("adjustNothing"), or the kit, by moving the page up until the field shows ("adjustPan") or by making the page
 * shorter ("adjustResize").
 */
export type KeyboardMode = 'adjustNothing' | 'adjustPan' | 'adjustResize'
type HeightListener = (height: number) => void

interface VirtualKeyboard extends EventTarget {
  overlaysContent: boolean
  readonly boundingRect: DOMRect
  hide(): void
}

/** Space between a field and the keyboard, in px. */
const SPACING = 24
/** Space below a field that is scrolled into view, in layout units. */
const ROOM_BELOW_FIELD = 64
/** In px. */
const HALF_LINE = 12
/** Waits for pages that move the field themselves, in ms. */
const PAN_DELAY = 350

const { virtualKeyboard } = navigator as { virtualKeyboard?: VirtualKeyboard }
/** Not available inside an iframe. */
const virtual = isInFrame ? undefined : virtualKeyboard
const listeners = new Set<HeightListener>()
let current = 0
let mode: KeyboardMode = 'adjustPan'
let pan = 0
let panTimer: ReturnType<typeof setTimeout> | undefined
let scrollTimer: ReturnType<typeof setTimeout> | undefined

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

/** Event handler for a scrolling element: scrolls the focused field into view. */
export function showField({ currentTarget }: Event): void {
  const field = document.activeElement
  if (currentTarget instanceof Element && currentTarget.contains(field))
    field?.scrollIntoView({ block: 'nearest' })
}

/** Where the last finger touched: in a long text, the line with the caret. 0 when the text has moved since. */
let touchedAt = 0
document.addEventListener('pointerdown', ({ clientY }) => (touchedAt = clientY), { capture: true })

/** The browser scrolls to a field, or to the caret of a long text, only when a key is pressed. */
function scrollToCaret(): void {
  const field = document.activeElement
  const scroller = current && field && scrollerOf(field)
  if (!scroller) return
  const { bottom } = field.getBoundingClientRect()
  const end = field instanceof HTMLInputElement ? bottom : Math.min(bottom, touchedAt + HALF_LINE)
  touchedAt = 0
  const hidden = end + toPx(ROOM_BELOW_FIELD) - scroller.getBoundingClientRect().bottom
  if (hidden > 0) scroller.scrollBy({ top: hidden, behavior: 'smooth' })
}

function scrollToCaretSoon(): void {
  clearTimeout(scrollTimer)
  scrollTimer = setTimeout(scrollToCaret, PAN_DELAY)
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
  scrollToCaretSoon()
  for (const listener of [...listeners]) runAndReport(listener, current)
}

function makeRoom(): void {
  clearTimeout(panTimer)
  const { style } = document.body
  style.height = current && mode === 'adjustResize' ? `calc(100% - ${current}px)` : ''
  // For styles: the height of the page that the keyboard covers.
  style.setProperty('--keyboard', `${mode === 'adjustResize' ? 0 : current}px`)
  if (current && mode === 'adjustPan') panTimer = setTimeout(() => panTo(hiddenPart()), PAN_DELAY)
  else panTo(0)
}

/** How far the page must move up to show the focused field, in px: 0 if the page has made room itself. */
function hiddenPart(): number {
  const field = document.activeElement
  if (!field || field === document.body) return 0
  const overlap = field.getBoundingClientRect().bottom + pan - (innerHeight - current)
  return overlap < 1 ? 0 : Math.min(current, overlap + SPACING)
}

function panTo(next: number): void {
  pan = next
  // `translate` on the body also moves fixed elements.
  document.body.style.translate = pan ? `0 ${-pan}px` : current && mode === 'adjustResize' ? '0 0' : ''
}

if (virtual) {
  virtual.overlaysContent = true
  virtual.addEventListener('geometrychange', () => change(virtual.boundingRect.height))
} else {
  visualViewport?.addEventListener('resize', () => change(innerHeight - visualViewport!.height))
}
document.addEventListener('focusin', () => {
  makeRoom()
  scrollToCaretSoon()
})
// Fields grow with their text.
document.addEventListener('input', makeRoom)
registerTestEvent('keyboard', (px) => change(Number(px)))
