/** Whoever reads on leaves what they have typed or ticked behind, and it keeps the focus. */
let isInSight = false
let sight: IntersectionObserver | undefined

export const fieldInUse = {
  start: () =>
    document.addEventListener('focusin', ({ target }) => {
      sight?.disconnect()
      isInSight = true
      sight = new IntersectionObserver((changes) => (isInSight = changes.at(-1)!.isIntersecting))
      sight.observe(target as Element)
    }),
  /** The field in which people write or choose, as long as it is in sight: it stays there when a phone is turned. */
  get: () =>
    isInSight ? document.activeElement!.closest<HTMLElement>('input, textarea, select, [contenteditable=true]') : null,
}
