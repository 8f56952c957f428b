import { nextTick } from 'vue'
import './printModal.css'

/**
 * Prints the dialog around the pressed button and nothing else of the page. Who asks later, as from a sheet, has to name the
 * button: the event has forgotten it.
 */
export async function printModal(event: Event, button = event.currentTarget as Element) {
  event.preventDefault()
  event.stopPropagation()
  const dialog = button.closest('.zv-modal__box')
  if (!dialog) return
  const id = dialog.id
  dialog.id = 'print-section'
  document.body.classList.add('printing-via-js')
  // Without this every later print of the page would only show a dialog that has long been closed.
  addEventListener(
    'afterprint',
    () => {
      document.body.classList.remove('printing-via-js')
      if (id) dialog.id = id
      else dialog.removeAttribute('id')
    },
    { once: true },
  )
  await nextTick()
  print()
}
