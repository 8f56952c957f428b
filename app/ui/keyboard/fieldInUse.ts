/** Whoever reads on leaves what they have typed, ticked or started behind, and it keeps the focus. */
let isInSight = false
let place: Element | undefined
let sight: IntersectionObserver | undefined

function look() {
  const field = document.activeElement as HTMLElement
  // Of a long text only the paragraph counts that is being written.
  const now = (field.isContentEditable && getSelection()?.focusNode?.parentElement) || field
  if (now === place) return
  place = now
  sight?.disconnect()
  isInSight = true
  sight = new IntersectionObserver((changes) => (isInSight = changes.at(-1)!.isIntersecting))
  sight.observe(now)
}

export const fieldInUse = {
  start() {
    for (const event of ['focusin', 'selectionchange']) document.addEventListener(event, look)
  },
  /** Where people write or choose, or the film that they watch, as long as it is in sight: it stays there when a phone is turned. */
  get() {
    const field = document.activeElement as HTMLVideoElement
    return isInSight && !field.paused
      ? field.closest<HTMLElement>('input, textarea, select, video, [contenteditable=true]')
      : null
  },
}
