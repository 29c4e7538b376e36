import { inject, onScopeDispose, type Ref, ref, watch } from 'vue'
import { PAGE, type Page, topPage } from './pages/stack'

/** What lies over a page, or over all of them: sheets, dialogs, viewers, screens of the phone. */
interface Layer {
  /** The page that draws it. The phone's own layers have none and lie over all pages. */
  page?: Page
  zIndex?: number
  /** What a tap on its mask does, and the back key too. Where it is missing, the back key asks the page. */
  close?: () => void
}

/** The second tap of a double tap comes within this time, in ms. */
const DOUBLE_TAP = 300

/** The latest last. */
const layers = new Set<Layer>()
const ofPage = (page?: Page) => [...layers].filter((layer) => layer.page === page)

/** Answers how to end it. */
export function openLayer(layer: Layer): () => void {
  layers.add(layer)
  ignoreTaps()
  return () => {
    if (layers.delete(layer)) ignoreTaps()
  }
}

/** For a layer that a component draws over its page; answers its z-index, which is above all that opened before. */
export function useLayer(
  isOpen: () => boolean,
  { zIndex, close }: { zIndex: () => number; close: () => (() => void) | undefined },
): Ref<number> {
  const page = inject(PAGE, undefined)
  const place = ref(zIndex())
  let end = () => {}
  watch(
    isOpen,
    (isNowOpen) => {
      end()
      if (!isNowOpen) return
      place.value = Math.max(zIndex(), ...ofPage(page).map((below) => (below.zIndex ?? 0) + 2))
      end = openLayer({
        page,
        zIndex: place.value,
        get close() {
          return close()
        },
      })
    },
    { immediate: true },
  )
  onScopeDispose(() => end())
  return place
}

/** For the back key; false when the page in front is to decide. */
export function closeTopLayer(): boolean {
  const close = (ofPage().at(-1) ?? ofPage(topPage()).at(-1))?.close
  close?.()
  return close !== undefined
}

export const hasLayer = (page: Page): boolean => ofPage(page).length > 0

let mayOpen = () => true
/**
 * While `isAllowed` answers false no dialog, picture or video opens over the pages, and a short message there takes no
 * taps. For the app lock.
 */
export const allowLayers = (isAllowed: () => boolean): void => void (mayOpen = isAllowed)
export const areLayersAllowed = (): boolean => mayOpen()

/** Leaves nothing over the pages: questions stay unanswered, pictures close. */
export const closeLayers = (): void =>
  ofPage()
    .reverse()
    .forEach(({ close }) => close?.())

const shield = document.createElement('div')
shield.style.cssText = 'position: fixed; inset: 0; z-index: 2147483647'
// A tap that meets nothing leaves the focus, and with it the keyboard, where it is.
shield.addEventListener('mousedown', (event) => event.preventDefault())
let removal: ReturnType<typeof setTimeout> | undefined

/** The second tap of a double tap hits neither what opens nor what lies below the layer or page that closes. */
export function ignoreTaps(): void {
  // The browser draws an open dialog element above everything that is not inside it.
  const host = [...document.querySelectorAll('dialog[open]')].at(-1) ?? document.body
  host.append(shield)
  clearTimeout(removal)
  removal = setTimeout(() => shield.remove(), DOUBLE_TAP)
}
