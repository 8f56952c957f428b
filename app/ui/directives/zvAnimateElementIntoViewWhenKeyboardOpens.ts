import type { Directive } from 'vue'
import { Config } from '@/shell/config'
import type { KeyboardEventOfDevice } from '../keyboard/softKeyboard'
import { zvAnime } from './zvAnime'

interface Options {
  /** Selector of what moves. */
  target: string
  excludeOs?: 'ios' | 'android'
}

/** In pixels. */
const USUAL_KEYBOARD = 258
const MARGIN = 30

const listening = new WeakMap<HTMLElement, AbortController>()

/** Slides the target up when the device's keyboard would cover this field, and back when the keyboard is gone. */
export const vZvAnimateElementIntoViewWhenKeyboardOpens: Directive<HTMLElement, Options> = {
  mounted(element, { value: { target, excludeOs } }) {
    const { isIOS, isAndroid } = Config.OS
    if (Config.IsBuildTargetBrowser || (excludeOs === 'ios' && isIOS) || (excludeOs === 'android' && isAndroid)) return
    let offset = 0

    const show = (event: KeyboardEventOfDevice) => {
      if (offset) return
      const keyboard = event.keyboardHeight || event.detail?.keyboardHeight || USUAL_KEYBOARD
      const roomBelow = document.documentElement.clientHeight - element.getBoundingClientRect().bottom
      offset = Math.min(0, roomBelow - keyboard - MARGIN)
      if (offset) zvAnime({ targets: target, translateY: [0, offset] })
    }
    const hide = () => {
      if (offset) zvAnime({ targets: target, translateY: [offset, 0] })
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
