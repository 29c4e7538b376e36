import { inject, onScopeDispose, type Ref, ref, watch } from 'vue'
import { ignoreSecondTap } from './double-tap'
import { PAGE, type Page, topPage } from './pages/stack'

/** Something above a page or above all pages: sheets, dialogs, viewers, screens of the phone. */
interface Layer {
  /** The page that shows it. The phone's own layers have none and lie above all pages. */
  page?: Page
  zIndex?: number
  /**
   * Called by a tap on the mask and by the back key. Without it:
   * - a layer of a page must be answered, and the back key asks the page;
   * - one above all pages draws nothing: it only keeps others from opening by themselves.
   */
  close?: () => void
}

/** In the order they opened. */
const layers = new Set<Layer>()
const ofPage = (page?: Page) => [...layers].filter((layer) => layer.page === page)

/** Returns the function to call when the layer has closed. */
export function openLayer(layer: Layer): () => void {
  // A layer that draws nothing may open during a tap, which must still count.
  const isDrawn = layer.page !== undefined || layer.close !== undefined
  layers.add(layer)
  if (isDrawn) ignoreSecondTap()
  return () => {
    if (layers.delete(layer) && isDrawn) ignoreSecondTap()
  }
}

/**
 * Registers a component's layer while it is open. Returns its z-index, which is above all layers that opened before.
 */
export function useLayer(
  isOpen: () => boolean,
  { zIndex, close }: { zIndex: () => number; close: () => (() => void) | undefined },
): Ref<number> {
  const page = inject(PAGE, undefined)
  const layerZIndex = ref(zIndex())
  let unregister = () => {}
  watch(
    isOpen,
    (isNowOpen) => {
      unregister()
      if (!isNowOpen) return
      layerZIndex.value = Math.max(zIndex(), ...ofPage(page).map((below) => (below.zIndex ?? 0) + 2))
      unregister = openLayer({
        page,
        zIndex: layerZIndex.value,
        get close() {
          return close()
        },
      })
    },
    { immediate: true },
  )
  onScopeDispose(() => unregister())
  return layerZIndex
}

/** For the back key. Returns false if the top page should decide. */
export function closeTopLayer(): boolean {
  const abovePages = ofPage().findLast((layer) => layer.close)
  const close = (abovePages ?? ofPage(topPage()).at(-1))?.close
  close?.()
  return close !== undefined
}

/** Whether the user sees this page, and nothing lies above it. By default the page on top. */
export const isFree = (page = topPage()): boolean =>
  page !== undefined && page.isShown && ofPage(page).length + ofPage().length === 0

let isAllowedNow = () => true
/**
 * While `isAllowed` returns false no dialog, picture or video opens above the pages, and toasts block no taps. For
 * the app lock.
 */
export const allowLayers = (isAllowed: () => boolean): void => void (isAllowedNow = isAllowed)
export const areLayersAllowed = (): boolean => isAllowedNow()

let closings = 0
/** How often all layers above the pages have been closed. One that was still loading must not open then. */
export const countClosings = (): number => closings

/** Closes all dialogs and viewers above the pages. */
export function closeLayers(): void {
  closings++
  for (const { close } of ofPage().reverse()) close?.()
  // The next person would see the picture while it fades out.
  for (const part of document.querySelectorAll<HTMLElement>(
    '.van-image-preview, .van-image-preview__overlay',
  ))
    part.style.display = 'none'
}
