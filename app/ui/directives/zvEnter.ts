import type { Directive } from 'vue'
import { Config } from '@/shell/config'

const actions = new WeakMap<HTMLElement, () => unknown>()

/** Enter that ends the choice of a character, as in Japanese, is none. */
const isEnter = ({ key, isComposing }: KeyboardEvent) => key === 'Enter' && !isComposing

function blurFocused() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/**
 * Calls its function on Enter; Shift+Enter stays a line break. On phones and tablets Enter does nothing special, except
 * with the modifier "mobile", which closes the keyboard too.
 */
export const vZvEnter: Directive<HTMLElement, () => unknown, 'mobile'> = {
  mounted(element, { value, modifiers }) {
    actions.set(element, value)
    element.addEventListener('keydown', (event) => {
      if (!isEnter(event) || (Config.isMobileOrTablet && !modifiers.mobile)) return
      if (Config.isMobileOrTablet) blurFocused()
      if (event.shiftKey) return
      event.preventDefault()
      actions.get(element)!()
    })
  },
  updated: (element, { value }) => void actions.set(element, value),
}
