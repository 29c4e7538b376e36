// iOS before 17.4 lacks it. There `visibility` alone hides covered pages.
Element.prototype.checkVisibility ??= function (this: Element) {
  return this.getClientRects().length > 0 && getComputedStyle(this).visibility === 'visible'
}
