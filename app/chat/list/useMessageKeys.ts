import type { ShallowRef } from 'vue'

type Place = Readonly<ShallowRef<HTMLElement | null>>

const CONTROLS = 'a[href], button:not(:disabled), input, video, audio, [tabindex="0"]'
/** These need the arrow keys for themselves. */
const OWN_KEYS = 'input, textarea, select, video, audio'

/**
 * For the Tab key the list is one stop. The arrow keys walk its messages: Enter opens the menu of a message, and Tab goes on
 * to its controls. `end` is an element after the last message that can take the focus.
 */
export function useMessageKeys(box: Place, end: Place) {
  const messageOf = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.zv-message')

  /** The next message, or the lowest in sight. A long one is scrolled to its end first. */
  function walk(event: KeyboardEvent, current: HTMLElement | null) {
    const messages = [...box.value!.querySelectorAll<HTMLElement>('.zv-message')]
    const { top, bottom } = box.value!.getBoundingClientRect()
    const isDown = event.key === 'ArrowDown'
    const place = current?.getBoundingClientRect()
    if (place && (isDown ? place.bottom > bottom + 1 : place.top < top - 1)) return
    const next = current
      ? messages[messages.indexOf(current) + (isDown ? 1 : -1)]
      : messages.findLast((message) => message.getBoundingClientRect().top < bottom)
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  /** Moves the focus to where the Tab key is to begin: the browser goes on from there when this is done. */
  function tab(event: KeyboardEvent, message: HTMLElement | null) {
    const controls = [...(message?.querySelectorAll<HTMLElement>(CONTROLS) ?? [])].filter(
      (control) => control.tabIndex >= 0 && control.checkVisibility(),
    )
    const isInside = event.target !== message
    if (!event.shiftKey) {
      if (!controls.length || event.target === controls.at(-1)) end.value!.focus({ preventScroll: true })
    } else if (!message || !isInside) box.value!.focus({ preventScroll: true })
    else if (event.target === controls[0]) {
      event.preventDefault()
      message.focus()
    }
  }

  function pressed(event: KeyboardEvent) {
    const target = event.target as HTMLElement
    if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return
    if (!messageOf(target) && target !== box.value) return
    const message = messageOf(target)
    if (event.key === 'Tab') tab(event, message)
    else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      if (!target.matches(OWN_KEYS)) walk(event, message)
    } else if (event.key === 'Enter' && target === message) {
      event.preventDefault()
      message.querySelector<HTMLElement>('.zv-message__options')?.click()
    }
  }

  return {
    pressed,
    enteredFromBelow({ relatedTarget }: FocusEvent) {
      if (!box.value!.contains(relatedTarget as Node | null)) box.value!.focus({ preventScroll: true })
    },
  }
}
