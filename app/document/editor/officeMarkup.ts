/** What office programs and their kin write in a way of their own. Word's lists stand in `paste.ts`. */

/** Comments in the margin, with the signs that refer to them, and words that were deleted but for the eyes of reviewers. */
const NOT_FOR_READERS =
  '[style*="mso-element:comment" i], [style*="mso-special-character:comment" i], .msocomanchor, .msocomoff, .msoDel'

const CLASS_RULE = /\.([\w-]+)\s*\{([^}]*)\}/g
const MEANING = /(?<![\w-])(?:font-weight|font-style|text-decoration)\s*:[^;]+/g

/** Excel says only in its style sheet which cells are bold. */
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

export function readOfficeMarkup(page: Document) {
  for (const element of page.body.querySelectorAll(NOT_FOR_READERS)) element.remove()
  styleByClass(page)
  readBoxes(page.body)
}
