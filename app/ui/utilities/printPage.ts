import { nextTick } from 'vue'
import { Config } from '@/shell/config'
import { seeAll } from '@/ui/image/whenSeen'
import { unlessLeft } from '../modal/unlessLeft'
import { withSpinner } from '../modal/withSpinner'
import { lacksPictures, mark, picturesLoaded } from './printModal'
import './printPage.css'

type Load = () => Promise<unknown>
const loads = new WeakMap<Element, Load>()

/** What a screen has to load before the element stands on paper as a whole. */
export const loadForPaper = (element: Element, load: Load) => void loads.set(element, load)

const openDialog = () => [...document.querySelectorAll('.zv-modal__box')].at(-1)
const shownPhoto = () => document.querySelector('.pswp [aria-hidden=false] .pswp__img:not(.pswp__img--placeholder)')
const printedPart = () => shownPhoto() ?? openDialog() ?? document.querySelector('main')

/** Where people go on reading: a box that doesn't scroll on paper forgets it. */
function keepPlaces(page: Element) {
  const places = Array.from(page.querySelectorAll('*'), (box) => [box, box.scrollTop] as const).filter(([, top]) => top)
  const goBack = async () => {
    await nextTick()
    for (const [box, top] of places) box.scrollTop ||= top
  }
  addEventListener('afterprint', () => void goBack(), { once: true })
}

/** What scrolls in a box of its own is as long on paper as it is. */
function letFlow(page: Element) {
  const scrolling = [...page.querySelectorAll('*')].filter(
    (element) => element.scrollHeight > element.clientHeight && /auto|scroll/.test(getComputedStyle(element).overflowY),
  )
  const flowing = new Set<Element>()
  for (const box of scrolling)
    for (let element = box; element !== page; element = element.parentElement!) flowing.add(element)
  for (const element of flowing) element.classList.add('zv-flows')
  const end = () => flowing.forEach((element) => element.classList.remove('zv-flows'))
  addEventListener('afterprint', end, { once: true })
}

/**
 * Who prints by the browser's own command gets the open dialog as well, or the screen without what is around it, and not the seen
 * piece of it. Most browsers wait for what follows at once, as Vue's drawing does.
 */
async function prepare() {
  if (document.getElementById('print-section')) return
  const section = printedPart()
  if (!section) return
  keepPlaces(section)
  seeAll(section)
  mark(section)
  await nextTick()
  seeAll(section)
  if (section.localName === 'main') letFlow(section)
}

async function printWhole(section: Element, waiting: Load[]) {
  const loading = withSpinner(async () => {
    await Promise.all(waiting.map((load) => load()))
    await prepare()
    await picturesLoaded(section)
  })
  if ((await unlessLeft(loading)) && section.isConnected) print()
  else dispatchEvent(new Event('afterprint')) // the page is as before
}

/** Browsers don't wait for what must be loaded, and Firefox not even for what Vue draws. */
function pressed(event: KeyboardEvent) {
  const { ctrlKey, metaKey, altKey, shiftKey, key } = event
  if (!(ctrlKey || metaKey) || altKey || shiftKey || key.toLowerCase() !== 'p') return
  const section = printedPart()
  if (!section) return
  const waiting = Array.from(section.querySelectorAll('*'), (element) => loads.get(element)).filter(Boolean)
  if (!waiting.length && !lacksPictures(section) && Config.UA.browser?.name !== 'Firefox') return
  event.preventDefault()
  if (!section.matches('#print-section')) void printWhole(section, waiting as Load[])
}

function start() {
  addEventListener('beforeprint', () => void prepare())
  addEventListener('keydown', pressed)
}

export const pagePrinting = { start }
