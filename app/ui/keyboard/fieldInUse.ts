/** By then a turned phone has laid out the page anew, and a chat has put its place back; in milliseconds. */
export const TURNED = 300

/** Whoever reads on leaves what they have typed, ticked or started behind, and it keeps the focus or goes on playing. */
let isInSight = false
let place: Element | null = null
let sight: IntersectionObserver | undefined

const inUse = () =>
  document.activeElement?.closest<HTMLElement>('input, textarea, select, [contenteditable=true]') ??
  [...document.querySelectorAll('video')].find(({ paused }) => !paused) ??
  null

function look() {
  const field = inUse()
  // Of a long text only the paragraph counts that is being written.
  const now = (field?.isContentEditable && getSelection()?.focusNode?.parentElement) || field
  if (now === place) return
  place = now
  sight?.disconnect()
  isInSight = true
  sight = new IntersectionObserver((changes) => (isInSight = changes.at(-1)!.isIntersecting))
  if (now) sight.observe(now)
}

export const fieldInUse = {
  start() {
    for (const event of ['focusin', 'selectionchange', 'play']) document.addEventListener(event, look, true)
  },
  /** Where people write or choose, or the film that they watch, as long as it is in sight: it stays there when a phone is turned. */
  get: () => (isInSight ? inUse() : null),
}
