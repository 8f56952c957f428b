import { Config } from '@/shell/config'
import { isComposing } from './isComposing'

const ONE_LINE =
  'input:is(:not([type]), [type=text], [type=search], [type=email], [type=tel], [type=url], [type=number])'
/** A title wraps, but takes no line break: its field has prevented that already. */
const TITLE = 'textarea[enterkeyhint=done]'
const HINT = 'enterkeyhint'
/** Where much is changed at once: the sign-in and other small forms are sent by their last field. */
const EDITORS = '.zv-editor, .scrollArea'

const isInEditor = ({ form }: HTMLInputElement) => !form || form.matches(EDITORS)

function pressed(event: KeyboardEvent) {
  const field = event.target as HTMLInputElement
  if (event.key !== 'Enter' || isComposing(event) || !Config.isMobileOrTablet) return
  const isLine = field.matches(TITLE) || (!event.defaultPrevented && field.matches(ONE_LINE))
  if (!isLine || !isInEditor(field)) return
  event.preventDefault()
  field.blur()
}

/** The key says so, unless the field has a word of its own for it. iPhones read that before the field has the focus. */
function nameKey({ target }: Event) {
  if (!(target instanceof Element) || !Config.isMobileOrTablet) return
  const field = (target.closest('label')?.control ?? target) as HTMLInputElement
  if (field.matches(ONE_LINE) && isInEditor(field) && !field.hasAttribute(HINT)) field.setAttribute(HINT, 'done')
}

/** On phones the return key ends the typing in a line: the keyboard goes, and a button saves what is seen then. */
export const returnCloses = {
  start() {
    document.addEventListener('keydown', pressed)
    for (const name of ['pointerdown', 'focusin']) document.addEventListener(name, nameKey)
  },
}
