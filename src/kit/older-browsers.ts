// iOS before 17.4 lacks it. There `visibility` alone hides covered pages.
Element.prototype.checkVisibility ??= function (this: Element) {
  return this.getClientRects().length > 0 && getComputedStyle(this).visibility === 'visible'
}

// iOS before 16 lacks it.
AbortSignal.timeout ??= (delay: number) => {
  const ending = new AbortController()
  setTimeout(() => ending.abort(), delay)
  return ending.signal
}

// iOS before 15.5 lacks it. There it keeps only taps away.
if (!('inert' in HTMLElement.prototype))
  Object.defineProperty(HTMLElement.prototype, 'inert', {
    get(this: HTMLElement) {
      return this.hasAttribute('inert')
    },
    set(this: HTMLElement, isInert: boolean) {
      this.toggleAttribute('inert', isInert)
      this.style.pointerEvents = isInert ? 'none' : ''
    },
  })

// iOS before 16 lacks it. The app rounds all corners alike.
CanvasRenderingContext2D.prototype.roundRect ??= function (left, top, width, height, corner) {
  const [right, bottom, radius] = [left + width, top + height, Number(corner)]
  this.moveTo(left + radius, top)
  this.arcTo(right, top, right, bottom, radius)
  this.arcTo(right, bottom, left, bottom, radius)
  this.arcTo(left, bottom, left, top, radius)
  this.arcTo(left, top, right, top, radius)
  this.closePath()
}
