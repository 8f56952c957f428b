/**
 * Keyboards of phones compose every word, and not each press of a button ends it. Vue's `v-model` keeps the word back until
 * then. So do Quasar's fields in Firefox once it has an umlaut, or was deleted: a search would go on showing what it has
 * found before. And Chromium scrolls back to a word that a press elsewhere ends, before it looks what the finger is on: that
 * would be something else.
 */
/** Signs that are chosen when the word is complete. */
const CHOSEN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** Where a word is being composed. */
let field: Element | undefined
/** Puts everything around it back to where it was when somebody pressed something. */
let keepInPlace = () => {}

function pressed() {
  if (!field) return
  const places: [Element, number][] = []
  for (let box = field.parentElement; box; box = box.parentElement) places.push([box, box.scrollTop])
  keepInPlace = () => places.forEach(([box, top]) => (box.scrollTop = top))
  setTimeout(() => (keepInPlace = () => {})) // a press that leaves the focus there ends no word
}

function updated({ target, data }: CompositionEvent) {
  field = target as Element
  if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return
  Object.assign(target, { composing: false }, !CHOSEN.test(data) && { qComposing: false })
}

function ended() {
  field = undefined
  keepInPlace()
}

export function start() {
  document.addEventListener('compositionupdate', updated)
  document.addEventListener('compositionend', ended, { capture: true })
  for (const name of ['touchend', 'mousedown']) document.addEventListener(name, pressed, { capture: true })
}
