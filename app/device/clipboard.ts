/** Puts a text into the clipboard; rejects when the browser refuses. The device's web view knows the same ways. */
async function copy(text: string) {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    // Pages without https have no clipboard of their own, and some browsers refuse it after a wait.
    if (!copySelection(text)) throw new Error('The copy command failed')
  }
}

/** The old way: what is selected on the page is copied. */
function copySelection(text: string) {
  const focused = document.activeElement
  const area = document.createElement('textarea')
  area.value = text
  area.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0'
  // An open dialog takes the focus back from anything outside it.
  const place = focused?.closest('[role=dialog]') ?? document.body
  place.append(area)
  try {
    area.focus()
    area.select()
    return document.execCommand('copy')
  } finally {
    area.remove()
    if (focused instanceof HTMLElement) focused.focus()
  }
}

export const clipboard = { copy }
