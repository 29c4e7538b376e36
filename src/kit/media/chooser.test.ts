import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toasts } from '@/testing/pages'
import { choose, openChooser } from './chooser'

const PHOTO = new File(['not a picture'], 'a.heic', { type: 'image/heic' })

beforeEach(() => {
  vi.spyOn(navigator, 'userActivation', 'get').mockReturnValue(undefined as never)
  vi.spyOn(HTMLInputElement.prototype, 'showPicker').mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function chooseFile(): void {
  // iOS may forget one that isn't in the page.
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!
  const transfer = new DataTransfer()
  transfer.items.add(PHOTO)
  input.files = transfer.files
  input.dispatchEvent(new Event('change'))
}

/** As in Chrome 112 and iOS 16.3. Returns the function that ends this. */
function hideCancelReports(): () => void {
  const popover = Object.getOwnPropertyDescriptor(HTMLElement.prototype, 'popover')!
  const fromAsync = Object.getOwnPropertyDescriptor(Array, 'fromAsync')!
  Reflect.deleteProperty(HTMLElement.prototype, 'popover')
  Reflect.deleteProperty(Array, 'fromAsync')
  return () => {
    Object.defineProperty(HTMLElement.prototype, 'popover', popover)
    Object.defineProperty(Array, 'fromAsync', fromAsync)
  }
}

test.each<[string, { isOld?: boolean; after: number; hasReturned?: boolean }, number]>([
  ['while a slow chooser opens ends nothing', { isOld: true, after: 3000 }, 1],
  ['after the return from a chooser ends it', { isOld: true, after: 3000, hasReturned: true }, 0],
  ['long after the opening ends it', { isOld: true, after: 6000 }, 0],
  ['ends nothing where a cancel is reported', { after: 6000, hasReturned: true }, 1],
])('a touch %s', async (_, { isOld = false, after, hasReturned = false }, count) => {
  vi.useFakeTimers()
  const restore = isOld ? hideCancelReports() : () => {}
  const chosen = openChooser('image/*', false)
  restore()
  vi.advanceTimersByTime(after)
  if (hasReturned) document.dispatchEvent(new Event('visibilitychange'))
  dispatchEvent(new PointerEvent('pointerdown'))
  chooseFile()
  expect(await chosen).toHaveLength(count)
})

test('a picture that the browser can’t read closes the crop screen, and the user is told', async () => {
  const chosen = choose('chooseMedia', { count: 1, crop: { width: 400, height: 400 } })
  chooseFile()
  await expect(chosen).rejects.toThrow('cancel')
  expect(toasts()).toEqual(['无法读取这张图片，请换一张'])
})
