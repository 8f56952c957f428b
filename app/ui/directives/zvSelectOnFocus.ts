import type { Directive } from 'vue'

type Field = HTMLInputElement | HTMLTextAreaElement
const isField = (target: EventTarget | null): target is Field =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

/** The pointer was drawn over some of the letters. */
const isPartSelected = ({ selectionStart, selectionEnd, value }: Field) =>
  selectionStart !== selectionEnd && selectionEnd! - selectionStart! < value.length

/** Selects the whole text of a field whenever it gets the focus, with `always` also when it is pressed later. */
export const vZvSelectOnFocus: Directive<HTMLElement, void, 'always'> = {
  mounted(element, { modifiers: { always } }) {
    let pressed: EventTarget | null = null
    element.addEventListener('focusin', ({ target }) => isField(target) && target.select())
    element.addEventListener('mousedown', ({ target }) => {
      pressed = always || target !== document.activeElement ? target : null
    })
    element.addEventListener('mouseup', (event) => {
      const { target } = event
      if (target !== pressed || !isField(target) || (!always && isPartSelected(target))) return
      event.preventDefault() // Browsers drop what was selected before the press, Safari at the very first one.
      target.select()
    })
  },
}
