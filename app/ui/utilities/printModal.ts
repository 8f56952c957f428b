import { nextTick } from 'vue'
import { seeAll } from '@/ui/image/whenSeen'
import { isPrinting } from './printing'
import './printModal.css'

/** So many milliseconds pictures may take: a paper with a gap is better than none. */
const LONGEST_WAIT = 5000

/** Whether a place is still waiting for its picture. */
export const lacksPictures = (section: Element) =>
  section.querySelector('.zv-image.is-coming, .zv-user-text img:not([src])') !== null

async function allCame(section: Element) {
  const end = Date.now() + LONGEST_WAIT
  while (section.querySelector('.zv-image.is-coming') && Date.now() < end)
    await new Promise((resolve) => setTimeout(resolve, 50))
}

/** Pictures load when somebody scrolls to them. */
export async function picturesLoaded(section: Element) {
  seeAll(section)
  await nextTick()
  seeAll(section) // those of comments that were drawn just now
  await allCame(section)
  const pictures = [...section.querySelectorAll<HTMLImageElement>('.zv-image img, .zv-user-text img')]
  const onTheirWay = pictures.filter((picture) => !picture.hasAttribute('src') || !picture.complete)
  const loads = onTheirWay.map(
    (picture) =>
      new Promise<void>((resolve) => {
        for (const event of ['load', 'error']) picture.addEventListener(event, () => resolve(), { once: true })
      }),
  )
  return Promise.race([Promise.all(loads), new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT))])
}

/**
 * Prints the dialog around the pressed button and nothing else of the page. Who asks later, as from a sheet, has to name the
 * button: the event has forgotten it.
 */
export async function printModal(event: Event, button = event.currentTarget as Element) {
  event.preventDefault()
  event.stopPropagation()
  const dialog = button.closest('.zv-modal__box')
  if (!dialog) return
  isPrinting.value = true // what shows only on paper has pictures, too
  await picturesLoaded(dialog)
  if (!dialog.isConnected) return void (isPrinting.value = false)
  mark(dialog)
  await nextTick()
  print()
}

/** Until it is printed the section is all there is of the page. */
export function mark(section: Element) {
  const id = section.id
  section.id = 'print-section'
  isPrinting.value = true
  document.body.classList.add('printing-via-js')
  // Without this every later print of the page would only show a dialog that has long been closed.
  addEventListener(
    'afterprint',
    () => {
      document.body.classList.remove('printing-via-js')
      if (id) section.id = id
      else section.removeAttribute('id')
      isPrinting.value = false
    },
    { once: true },
  )
}
