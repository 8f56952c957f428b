import type { Directive } from 'vue'
import { Config } from '@/shell/config'
import type { KeyboardEventOfDevice } from '../keyboard/softKeyboard'
import { transitionDuration } from '../modal/dialogFrame'

/** In pixels. */
const USUAL_KEYBOARD = 258
const MARGIN = 30

/** Moves the elements up or down by pixels, quickly at first, and leaves them there. */
function zvAnime(targets: string, from: number, to: number) {
  const transform = [from, to].map((offset) => `translateY(${offset}px)`)
  const timing = { duration: transitionDuration(), easing: 'cubic-bezier(0.22, 1, 0.36, 1)' }
  for (const element of document.querySelectorAll<HTMLElement>(targets)) {
    element.animate({ transform }, timing)
    element.style.transform = to ? transform[1]! : ''
  }
}

const listening = new WeakMap<HTMLElement, AbortController>()

/** Slides the target, a selector, up when the device's keyboard would cover this field, and back when the keyboard is gone. */
export const vZvAnimateElementIntoViewWhenKeyboardOpens: Directive<HTMLElement, { target: string }> = {
  mounted(element, { value: { target } }) {
    if (Config.IsBuildTargetBrowser) return
    let offset = 0

    const show = (event: KeyboardEventOfDevice) => {
      if (offset) return
      const keyboard = event.keyboardHeight || event.detail?.keyboardHeight || USUAL_KEYBOARD
      const roomBelow = document.documentElement.clientHeight - element.getBoundingClientRect().bottom
      offset = Math.min(0, roomBelow - keyboard - MARGIN)
      if (offset) zvAnime(target, 0, offset)
    }
    const hide = () => {
      if (offset) zvAnime(target, offset, 0)
      offset = 0
    }
    const controller = new AbortController()
    const { signal } = controller
    listening.set(element, controller)
    window.addEventListener('keyboardWillShow', show, { signal })
    window.addEventListener('keyboardWillHide', hide, { signal })
    // Most devices make the page lower a moment later, and show the field themselves.
    window.addEventListener('resize', hide, { signal })
  },
  unmounted: (element) => listening.get(element)?.abort(),
}
