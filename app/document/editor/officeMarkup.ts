import { readSymbols } from './symbolFonts'

/** What office programs and their kin write in a way of their own. Word's lists stand in `paste.ts`. */

/** Comments on words and cells, with the signs that refer to them, and words that were deleted but for the eyes of reviewers. */
const NOT_FOR_READERS =
  '[style*="mso-element:comment" i], [style*="mso-special-character:comment" i], a[href^="#_msocom" i], .msocomoff, .msoDel, comment'

/** What a class says of its elements, but not the line under words that reviewers shall see as new. */
const CLASS_RULE = /\.(?!msoIns\b)([\w-]+)\s*\{([^}]*)\}/g
const MEANING = /(?<![\w-])(?:font-weight|font-style|font-family|text-decoration)\s*:[^;]+/g

/** Excel says only in its style sheet which cells are bold, or hold a tick. */
function styleByClass(page: Document) {
  const rules = Array.from(page.querySelectorAll('style'), ({ textContent }) => textContent).join('\n')
  for (const [, name, rule] of rules.matchAll(CLASS_RULE)) {
    const meaning = rule!.match(MEANING)?.join(';')
    if (!meaning) continue
    for (const element of page.body.getElementsByClassName(name!))
      element.setAttribute('style', `${meaning};${element.getAttribute('style') ?? ''}`)
  }
}

/** Google Docs draws the boxes of a list of things to do as pictures, and has lists beside the point to which they belong. */
function readBoxes(content: ParentNode) {
  for (const inner of content.querySelectorAll('ul > ul, ul > ol')) inner.previousElementSibling?.append(inner)
  for (const item of content.querySelectorAll('li[role="checkbox"]')) {
    const box = document.createElement('input')
    box.toggleAttribute('checked', item.getAttribute('aria-checked') === 'true')
    item.querySelector(':scope > img')?.remove()
    item.prepend(box)
    item.parentElement!.classList.add('todo-list')
  }
}

/**
 * Word in the browser has paragraphs for headings, a blank at each end, and a list of its own for each point: they take the form
 * in which the installed one has them.
 */
function readWebWord(content: ParentNode) {
  for (const end of content.querySelectorAll('p > .EOP')) end.remove()
  for (const heading of content.querySelectorAll('p[role="heading"]')) {
    const level = document.createElement(`h${Math.min(Number(heading.ariaLevel) || 1, 6)}`)
    level.append(...heading.childNodes)
    heading.replaceWith(level)
  }
  for (const list of content.querySelectorAll('.ListContainerWrapper')) {
    const points = Array.from(list.querySelectorAll('li'), (item) => {
      const { parentElement: box } = item
      const marker = document.createElement('span')
      marker.setAttribute('style', 'mso-list: Ignore')
      const place = [...box!.children].indexOf(item)
      marker.textContent = box instanceof HTMLOListElement ? `${box.start + place}.` : '·'
      const point = document.createElement('p')
      point.setAttribute('style', `mso-list: l0 level${item.dataset.ariaLevel ?? 1}`)
      point.append(marker, ...Array.from(item.children, ({ childNodes }) => [...childNodes]).flat())
      return point
    })
    list.replaceWith(...points)
  }
}

/** A single cell of a sheet is text, and no table: a number that is copied for a sentence. Word's cells are boxes with paragraphs. */
export function readSingleCell(content: HTMLElement) {
  const [cell, other] = content.querySelectorAll('td, th')
  const isAll = cell && !other && cell.textContent.trim() === content.textContent.trim()
  if (isAll && !cell.querySelector('p, div, ul, ol, img')) content.replaceChildren(...cell.childNodes)
}

export function readOfficeMarkup(page: Document) {
  for (const element of page.body.querySelectorAll(NOT_FOR_READERS)) element.remove()
  styleByClass(page)
  readSymbols(page.body)
  readBoxes(page.body)
  readWebWord(page.body)
}
