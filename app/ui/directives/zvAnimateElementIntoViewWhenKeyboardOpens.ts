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

const leave = new WeakMap<HTMLElement, () => void>()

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
    window.addEventListener('keyboardWillShow', show)
    window.addEventListener('keyboardWillHide', hide)
    // Most devices make the page lower a moment later, and show the field themselves.
    window.addEventListener('resize', hide)
    leave.set(element, () => {
      window.removeEventListener('keyboardWillShow', show)
      window.removeEventListener('keyboardWillHide', hide)
      window.removeEventListener('resize', hide)
    })
  },
  unmounted: (element) => leave.get(element)?.(),
}
