import { shallowReactive } from 'vue'

/** What the device tells of its keyboard, right before the page gets lower by its height (see capacitor.config.ts). */
export interface KeyboardEventOfDevice extends Event {
  keyboardHeight?: number
  detail?: { keyboardHeight?: number } | null
}

/**
 * Whether the device's keyboard is open, and its height in pixels; never in a browser. Elements pinned to the bottom
 * leave with `v-show="!softKeyboard.isOpen"`.
 */
export const softKeyboard = shallowReactive({ isOpen: false, height: 0 })

/** Takes the focus from the field: the keyboard then goes by itself, and doesn't come back. */
export function closeSoftKeyboard() {
  if (softKeyboard.isOpen) (document.activeElement as HTMLElement | null)?.blur()
}

export function startSoftKeyboard() {
  window.addEventListener('keyboardWillShow', (event: KeyboardEventOfDevice) => {
    softKeyboard.height = event.keyboardHeight || event.detail?.keyboardHeight || 0
    softKeyboard.isOpen = true
  })
  window.addEventListener('keyboardWillHide', () => {
    softKeyboard.height = 0
    softKeyboard.isOpen = false
  })
}
