/** Makes a button of an element in a text, for fingers, mouse and keyboard. */
export function onTap(element: HTMLElement, tapped: (event: Event) => void) {
  element.role = 'button'
  element.tabIndex = 0
  element.addEventListener('click', tapped)
  element.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    tapped(event)
  })
}
