import { inject, type InjectionKey, type VNode } from 'vue'
import { noteOpened } from '../directives/clickGuard'
import { giveFocus } from '../keyboard/giveFocus'

/** What a dialog's layout needs of the frame around it. */
export interface DialogFrame {
  /** Names the dialog for screen readers. */
  titleId: string
  /** Leaves the dialog as Escape does: it may ask first. */
  cancel(): void
  /** Given by what is edited there: asked on every way of leaving, it closes the dialog or doesn't. */
  leaveBy(cancel: () => void): void
}
export const dialogFrame: InjectionKey<DialogFrame> = Symbol('dialog frame')

/** A dialog that is mounted without a frame, as in a test, has nothing to leave. */
export const useDialogFrame = () =>
  inject(dialogFrame, { titleId: '', cancel: () => undefined, leaveBy: () => undefined })

/**
 * Gives the keyboard to a dialog that has just been drawn: to what is marked with `data-autofocus`, else to its frame.
 * Quasar would wait for tooltips that are on their way, and can miss its turn; its own `autofocus` comes so late that it takes
 * the keyboard from whoever is typing in the next field already. Answers with what was marked.
 */
export function takeFocus({ el }: Pick<VNode, 'el'>) {
  const frame = (el as HTMLElement).closest<HTMLElement>('.q-dialog__inner')
  if (!frame) return undefined
  const dialog = frame.parentElement! // a press beside the frame would close it
  noteOpened(dialog)
  requestAnimationFrame(() => setTimeout(noteOpened, 0, dialog)) // has been painted
  frame.addEventListener('focusin', ({ target }) => keepInPlace(target as Element))
  // Whoever presses beside the dialog has the keyboard where it goes on, not nowhere.
  frame.previousElementSibling?.addEventListener('mousedown', (event) => event.preventDefault())
  if (frame.contains(document.activeElement)) {
    keepInPlace(document.activeElement!)
    return undefined
  }
  const marked = frame.querySelector<HTMLElement>('[autofocus], [data-autofocus]')
  const inner = marked?.matches('input, textarea, button, [tabindex]')
    ? marked
    : marked?.querySelector<HTMLElement>('input, textarea, button, [tabindex]')
  const focused = inner ?? frame
  frame.role = 'document' // else screen readers take all that it holds for its name, and read it out at once
  keepInPlace(focused)
  giveFocus(focused)
  leaveOthers(frame)
  return inner
}

/** In Safari the cursor stays in an editor behind the dialog: what is typed or pasted next would go there. */
function leaveOthers(frame: HTMLElement) {
  const selection = getSelection()
  const place = selection?.anchorNode
  if (place?.parentElement?.isContentEditable && !frame.contains(place)) selection!.removeAllRanges()
}

/**
 * On iPhones and iPads Quasar scrolls whatever has the keyboard to the top as soon as the dialog stands: what lies above
 * a field would be out of sight, and the first lines of an editor under its tools.
 */
function keepInPlace(focused: Element) {
  focused.scrollIntoView = (options) => void (options && Element.prototype.scrollIntoView.call(focused, options))
}

/** Animations last this long, and not at all for people who asked their system for less motion. */
export const transitionDuration = () => (matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : 200)
