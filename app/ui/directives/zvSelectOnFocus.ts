import type { Directive } from 'vue'

/** The click that gives the focus sets the cursor a little later, in milliseconds. */
const AFTER_CLICK = 10

/** Selects the whole text of the field whenever it gets the focus. */
export const vZvSelectOnFocus: Directive<HTMLElement, void> = {
  mounted(element) {
    element.addEventListener('focusin', ({ target }) => {
      if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return
      target.select()
      const { value } = target
      // What has been typed meanwhile stays unselected: the next letter would replace it.
      setTimeout(() => target.value === value && target.select(), AFTER_CLICK)
    })
  },
}
