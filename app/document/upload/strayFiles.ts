/** Where nobody takes a dragged file, browsers would leave the app to show it: it is enough to miss the place by a hair. */
function refuse(event: DragEvent) {
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'none'
}

export const strayFiles = { start: () => window.addEventListener('dragover', refuse) }
