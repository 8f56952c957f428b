// What the oldest browsers that the app runs in don't have yet.

URL.canParse ??= (url, base) => {
  try {
    return Boolean(new URL(url, base))
  } catch {
    return false
  }
}

Element.prototype.checkVisibility ??= function (options) {
  const isHidden = options?.visibilityProperty && getComputedStyle(this).visibility !== 'visible'
  return this.getClientRects().length > 0 && !isHidden
}
