import { Config } from '@/shell/config'
import { isComposing } from './isComposing'

const ONE_LINE =
  'input:is(:not([type]), [type=text], [type=search], [type=email], [type=tel], [type=url], [type=number])'
/** A title wraps, but takes no line break: its field has prevented that already. */
const TITLE = 'textarea[enterkeyhint=done]'
/** Where much is changed at once: the sign-in and other small forms are sent by their last field. */
const EDITORS = '.zv-editor, .scrollArea'

function pressed(event: KeyboardEvent) {
  const field = event.target as HTMLInputElement
  if (event.key !== 'Enter' || isComposing(event) || !Config.isMobileOrTablet) return
  const isLine = field.matches(TITLE) || (!event.defaultPrevented && field.matches(ONE_LINE))
  if (!isLine || (field.form && !field.form.matches(EDITORS))) return
  event.preventDefault()
  field.blur()
}

/** On phones the return key ends the typing in a line: the keyboard goes, and a button saves what is seen then. */
export const returnCloses = { start: () => document.addEventListener('keydown', pressed) }
