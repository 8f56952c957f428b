// @vitest-environment node
import { afterAll, beforeAll, expect, test } from 'vitest'
import { rendered, servePage } from '@/testing/servePage'

interface Shown {
  count: number
  note: string
  order: string[]
}
/**
 * `PAGE` sets this on the browser's window, so only code that runs inside the page may use it.
 */
declare const shown: Shown

/** Texts beside others in one element, as the app's badges, buttons and rows have them. */
const PAGE = `
  import { createApp, Fragment, h, reactive } from 'vue'
  import { translatedTexts } from '/app/ui/html/translatedTexts'
  window.shown = reactive({ count: 3, note: ' new', order: ['a', 'b'] })
  translatedTexts.start()
  const row = (name) => h(Fragment, { key: name }, [' ' + name, h('i', '.')])
  createApp(() => h('p', [h('b', [String(shown.count)]), shown.note, h(Fragment, shown.order.map(row))])).mount('#app')`

/** What Chrome's translator does, here into capitals. */
function translate() {
  const texts = document.createTreeWalker(document.querySelector('p')!, NodeFilter.SHOW_TEXT)
  // Gathered before the first replacement: from a node that has left the page the walker would
  // find no next one.
  const found: Text[] = []
  while (texts.nextNode()) found.push(texts.currentNode as Text)
  // Blank texts and those inside a `font` are passed over, so a second run translates only what
  // the app has written since.
  const replaced = found.filter(({ data, parentElement }) => data.trim() && parentElement!.localName !== 'font')
  const translations = replaced.map((text) => {
    const outer = document.createElement('font')
    outer.appendChild(document.createElement('font')).textContent = text.data.toUpperCase()
    // `translatedTexts` has to take these off again, which the first test checks at its end.
    for (const font of [outer, outer.firstElementChild as HTMLElement]) font.dir = 'auto'
    text.replaceWith(outer)
    return outer
  })
  return { replaced, translations }
}

/** Safari's and Firefox's keep the elements. The one brings new texts, the other writes into those that it finds first. */
function rearrange(element: Element, reuses: boolean) {
  // A copy, since `childNodes` is live and shrinks while nodes are removed.
  const nodes = [...element.childNodes]
  const words = nodes.map((node) => (node instanceof Text ? node.data.toUpperCase() : node))
  const texts = nodes.filter((node) => node instanceof Text)
  // `remove()` leaves no trace in the patched `removeChild`, by which `translatedTexts` knows the
  // app's own removals.
  for (const node of nodes) node.remove()
  // Empty strings drop out, so empty texts, such as those with which Vue marks the ends of a
  // fragment, don't come back.
  for (const word of words.filter(Boolean)) {
    if (word instanceof Element) rearrange(word, reuses)
    // With `reuses`, words can land in a text that held others: of the texts '' and ' a', the
    // empty one comes first and gets ' A'.
    const node = typeof word === 'string' ? (reuses && texts.shift()) || new Text() : word
    if (typeof word === 'string') node.textContent = word
    element.append(node)
  }
}

let site: Awaited<ReturnType<typeof servePage>>
beforeAll(async () => void (site = await servePage(PAGE)))
// `site` is still undefined when the server didn't start.
afterAll(() => site?.stop())

test.each(['Chrome', 'Safari', 'Firefox'])('a page that %s translates goes on showing what is true', async (name) => {
  const { page } = await site.open()
  const text = () => page.locator('p').textContent()
  // `evaluate` sends a function without what surrounds it, so these two go to the page as source
  // and become globals there.
  await page.addScriptTag({ content: String(translate) + String(rearrange) })
  // Gives the text twice: as the app's change leaves it among older translations, and after the
  // translator has run again.
  const change = async (changes: Partial<Shown>) => {
    await page.evaluate((values) => void Object.assign(shown, values), changes)
    await rendered(page)
    const changed = await text()
    await page.evaluate(
      (browser) =>
        void (browser === 'Chrome' ? translate() : rearrange(document.querySelector('p')!, browser === 'Firefox')),
      name,
    )
    return [changed, await text()]
  }
  expect(await change({})).toEqual(['3 new a. b.', '3 NEW A. B.'])
  // Capitals don't alter a 4, so both texts are equal; the old 3 must be gone.
  expect(await change({ count: 4 })).toEqual(['4 NEW A. B.', '4 NEW A. B.'])
  expect(await change({ note: ' old' })).toEqual(['4 old A. B.', '4 OLD A. B.'])
  // An empty text gets no translation, so the one of ' old' has to vanish with it.
  expect(await change({ note: '' })).toEqual(['4 A. B.', '4 A. B.'])
  // Rows are keyed: 'b' and 'a' move along with their translations, and only 'c' is new and still
  // small.
  expect(await change({ order: ['b', 'c', 'a'] })).toEqual(['4 B. c. A.', '4 B. C. A.'])
  expect(await change({ order: ['a'] })).toEqual(['4 A.', '4 A.'])
  expect(await page.locator('p [dir]').count()).toBe(0) // pieces of a sentence keep their order, from the right, too
})

test('the original comes back when its reader wants it', async () => {
  const { page } = await site.open()
  await page.addScriptTag({ content: String(translate) })
  await page.evaluate(async () => {
    const { replaced, translations } = translate()
    // Mutation observers run before the next frame. By then the replaced texts are empty and stand
    // before their translations, so putting them back must also give them their words again.
    await new Promise(requestAnimationFrame)
    translations.forEach((translation, place) => translation.replaceWith(replaced[place]!))
  })
  await expect.poll(() => page.locator('p').textContent()).toBe('3 new a. b.')
})
