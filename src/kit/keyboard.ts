import { controlled, offerRaise } from './controls'
import { shielded } from './errors'
import { isInFrame } from './frame'

/**
 * The soft keyboard. It lies over the app; the mode of the page in front says who makes room for it: the page itself
 * ("adjustNothing"), or the kit, by moving the page up until the field shows ("adjustPan") or by making it shorter
 * ("adjustResize").
 */
export type KeyboardMode = 'adjustNothing' | 'adjustPan' | 'adjustResize'
type HeightListener = (height: number) => void

interface VirtualKeyboard extends EventTarget {
  overlaysContent: boolean
  readonly boundingRect: DOMRect
  hide(): void
}

/** Room between a field and the keyboard, in px. */
const SPACING = 24
/** Pages that make room for a field themselves have done so by then. */
const PATIENCE = 350

const { virtualKeyboard } = navigator as { virtualKeyboard?: VirtualKeyboard }
/** A browser tells of it to whole windows only. */
const virtual = isInFrame ? undefined : virtualKeyboard
const listeners = new Set<HeightListener>()
let current = 0
let mode: KeyboardMode = 'adjustPan'
let pan = 0
let patience: ReturnType<typeof setTimeout> | undefined

/** In px, 0 while it is down. */
export const height = (): number => current

/** Answers how to stop. */
export function onHeight(listener: HeightListener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const hide = controlled('keyboard.hide', (): void => {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  virtual?.hide()
})

/** For events of an element that scrolls: brings the field in use into its sight. */
export function showField({ currentTarget }: Event): void {
  const field = document.activeElement
  if (currentTarget instanceof Element && currentTarget.contains(field))
    field?.scrollIntoView({ block: 'nearest' })
}

/** Called by the page stack for the page in front. */
export function setKeyboardMode(next: KeyboardMode = 'adjustPan'): void {
  mode = next
  makeRoom()
}

function change(next: number): void {
  const rounded = Math.max(0, Math.round(next))
  if (rounded === current) return
  current = rounded
  makeRoom()
  for (const listener of [...listeners]) shielded(listener, current)
}

function makeRoom(): void {
  clearTimeout(patience)
  const { style } = document.body
  style.height = current && mode === 'adjustResize' ? `calc(100% - ${current}px)` : ''
  // For styles: how much of the page the keyboard covers.
  style.setProperty('--keyboard', `${mode === 'adjustResize' ? 0 : current}px`)
  if (current && mode === 'adjustPan') patience = setTimeout(() => panTo(hiddenPart()), PATIENCE)
  else panTo(0)
}

/** How far the field in use reaches below the keyboard's edge. */
function hiddenPart(): number {
  const field = document.activeElement
  if (!field || field === document.body) return 0
  const reach = field.getBoundingClientRect().bottom + pan + SPACING - (innerHeight - current)
  return Math.min(current, Math.max(0, reach))
}

function panTo(next: number): void {
  pan = next
  // A moved body also holds what is fixed in it, so everything follows.
  document.body.style.translate = pan ? `0 ${-pan}px` : current && mode === 'adjustResize' ? '0 0' : ''
}

if (virtual) {
  virtual.overlaysContent = true
  virtual.addEventListener('geometrychange', () => change(virtual.boundingRect.height))
} else {
  visualViewport?.addEventListener('resize', () => change(innerHeight - visualViewport!.height))
}
document.addEventListener('focusin', makeRoom)
offerRaise('keyboard', (px) => change(Number(px)))
