// @vitest-environment node
import type { BrowserContextOptions, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { RichTextEditorSettings } from './RichTextEditorSettings'
import type {} from './testdata/page'
import { rendered, servePage } from '@/testing/servePage'

/**
 * One server lasts for all tests, while the page and its requests are replaced before each one.
 * The helpers read these variables when they are called, so they follow a test that opens another
 * page.
 */
let site: Awaited<ReturnType<typeof servePage>>
let page: Page
/**
 * Grows while the page loads. Tests search the joined entries to prove that the code of the editor
 * or the data of the emojis was not fetched before it was needed.
 */
let asked: string[]

beforeAll(async () => {
  site = await servePage(new URL('testdata/page.ts', import.meta.url))
})
// Without the question mark a server that failed to start would cause a second error here.
afterAll(() => site?.stop())
beforeEach(async () => {
  // Closing the context also ends its pages and their routes, so nothing that one test has set up
  // reaches the next. Before the first test there is no page yet.
  await page?.context().close()
  await openPage({ permissions: ['clipboard-read', 'clipboard-write'] })
})

/**
 * Options such as the user agent or the size of the screen are fixed when a context is made. A
 * test that needs others calls this once more, and page and asked then belong to the new one.
 */
async function openPage(options: BrowserContextOptions) {
  ;({ page, asked } = await site.open(options))
  // The script of the page puts the settings on window. Until then the helpers that write into
  // them would fail.
  await page.waitForFunction('"settings" in window')
}

/**
 * The settings are written before the editor is shown, so that it starts with them and doesn't
 * have to change at once.
 */
async function open(settings: RichTextEditorSettings = {}) {
  await page.evaluate(async (values) => {
    Object.assign(window.settings, values)
    window.state.isShown = true
  }, settings)
  await page.locator('.ProseMirror').waitFor()
  // The element alone is not enough: it may stand there before the editor reports that it is
  // ready, and keys pressed in between could be lost.
  await expect.poll(() => page.evaluate(() => window.told.includes('ready'))).toBe(true)
}
/**
 * Changes settings while the editor is shown, as a screen does that hands it another text. The
 * void keeps the settings from being returned, since they would have to be serialised on their way
 * to the test.
 */
const setText = (values: RichTextEditorSettings) =>
  page.evaluate((changed) => void Object.assign(window.settings, changed), values)

/** What a screen would save now. */
const stored = () =>
  page.evaluate(async () => {
    // The last keys may not have been told yet, so state.text alone could be an older text. Tests
    // that want to see what is told without this push read the state directly.
    await window.flush()
    return window.state.text
  })

/** A change that takes itself back, since an unchanged text is never told. */
async function touch() {
  await page.locator('.ProseMirror').focus()
  await page.keyboard.press('Control+End')
  await page.keyboard.type('x')
  await page.keyboard.press('Backspace')
}

/** Pastes as a browser does, with whatever the other program has put there. */
const paste = (data: Record<string, string>, files: string[] = []) =>
  page.evaluate(
    async ([texts, names]) => {
      // An empty canvas of 60 by 40 gives a real PNG that a browser can decode. It is made for
      // each paste, needed or not, and the same bytes serve for every file name.
      const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 40 })
      const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
      // A DataTransfer made by a script can be filled at will, so any mix of types can be offered,
      // also one that the system's clipboard would not give.
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text)
      // Files added as items show up in clipboardData.files as well, where a handler may look for
      // them.
      for (const name of names) clipboardData.items.add(new File([picture!], name, { type: 'image/png' }))
      // The browser inserts nothing for an event made by a script, so whatever lands in the text
      // is the work of the editor. It has to bubble and be cancelable like a real one, or handlers
      // further up would miss it and could not prevent it.
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      // The event goes to the element with the focus, so a test has to put the cursor into the
      // editor first.
      document.activeElement!.dispatchEvent(event)
    },
    [data, files] as const,
  )

/**
 * Each entry is written exactly as it is stored, because the round trip compares letter by letter:
 * the order of attributes and the blanks in a style count. The joined entries are also counted
 * element by element, and another test finds its video here by the address, so a new entry can
 * change the numbers expected below.
 */
const EVERYTHING = [
  '<h2>Heading</h2><h3 style="text-align: center;">Centred</h3><h4>Third</h4>',
  '<p><strong>a</strong><em>b</em><u>c</u><s>d</s><sub>e</sub><sup>f</sup><code>g</code> <strong><em>h</em></strong></p>',
  '<p class="notice">A note</p><p class="notice-warning">An important one</p>',
  '<p style="text-align: right; margin-left: 80px;">To the side</p>',
  '<p><span style="color: hsl(0, 75%, 60%);">red</span> <span style="background-color: var(--zvPrimaryColor);">own</span> <span style="font-family: Georgia, serif;">font</span></p>',
  '<p>two &nbsp;blanks &nbsp; three&nbsp;</p><p>&nbsp;</p><p>line<br>&nbsp;break &amp; &lt;b&gt;</p>',
  '<blockquote><p>quote</p></blockquote><hr><pre><code class="language-css">a {\n  b: c;\n}</code></pre>',
  '<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>',
  '<ul style="list-style-type: square;"><li>a</li></ul>',
  '<ol reversed="" start="3" style="list-style-type: lower-roman;"><li>a</li><li><p>b</p><p>c</p></li></ol>',
  '<ul class="todo-list"><li><label class="todo-list__label"><input type="checkbox" checked="checked" disabled=""><span class="todo-list__label__description">a</span></label><ul class="todo-list"><li><label class="todo-list__label"><input type="checkbox" disabled=""><span class="todo-list__label__description">b</span></label></li></ul></li></ul>',
  '<figure class="table" style="width: 80%;"><table style="border-style: hidden;"><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td colspan="2" style="background-color: hsl(60, 75%, 60%);">c</td></tr></tbody></table></figure>',
  '<p><a href="https://example.org/?a=b" target="_blank" rel="noopener noreferrer">out</a> <a href="#/home">in</a> <a class="mention" data-mention="@anna" href="mailto:anna@mention.invalid">Anna</a></p>',
  '<figure class="image image-style-align-left image_resized" style="width: 50%;">{###-galleryId-G1 channelId-C7-###}<figcaption>A <strong>caption</strong></figcaption></figure>',
  '<figure class="image"><a href="https://example.org/" target="_blank" rel="noopener noreferrer">{###-galleryId-G1 channelId-C7-###}</a></figure>',
  '<p>in a line {###-galleryId-G2 channelId-C7 class="image_resized" style="width: 25%;"-###} goes on</p>',
  '<figure class="media"><div data-oembed-url="https://youtu.be/abc"><iframe src="https://www.youtube.com/embed/abc" allowfullscreen=""></iframe></div></figure>',
]

/**
 * These go through the same round trip, but one at a time. They are not part of the joined text,
 * so they don't enter the counts of what readers see.
 */
const RARE = [
  '<p><a href="https://example.org/" target="_blank" rel="noopener noreferrer"><code>linked</code></a> <strong><code>bold</code></strong></p>',
  '<ol start="0"><li>a</li></ol>',
  '<ul><li style="text-align: center;">a</li><li>b<ol><li style="text-align: right;">c</li></ol></li></ul>',
  '<ul class="todo-list"><li style="text-align: right;"><label class="todo-list__label"><input type="checkbox" disabled=""><span class="todo-list__label__description">a</span></label></li></ul>',
  '<figure class="table"><table><colgroup><col style="width: 30%;"><col style="width: 70%;"></colgroup><tbody><tr><td>a</td><td>b</td></tr><tr><td colspan="2">c</td></tr></tbody></table><figcaption>The <strong>plan</strong></figcaption></figure>',
]

test('every kind of formatting survives editor, storage, display and editor again', async () => {
  // With doOverrideData a new text replaces one that has been edited. Without it the second round
  // of the loop would still hold the text of the first.
  await open({ embeddedType: 'embedded-type-channel', doOverrideData: true })
  // The joined text has to come last, as the checks behind the loop look at what the last round
  // has left.
  for (const content of [...RARE, ...EVERYTHING, EVERYTHING.join('')]) {
    await setText({ content })
    // Without a change the editor would tell nothing, and the comparison would meet an earlier
    // text or none.
    await touch()
    expect((await stored()).content).toBe(content)
  }
  // The joined text has three pictures: G1 in a figure, G1 again inside a link, and G2 in a line.
  // Repeated ones are listed again, in the order of the text.
  expect((await stored()).embeddedGalleryIds).toEqual(['G1', 'G1', 'G2'])
  // Readers see the same elements, and every picture in its place.
  const seen = await page.locator('#shown').evaluate((shown) => {
    // Counted in the page, since elements can't be handed over to the test, but numbers can.
    const count = (selector: string) => shown.querySelectorAll(selector).length
    return ['strong', 'u', 'sup', 'pre', 'li', 'td, th', '.notice', '.todo-list input', 'img', '[style]'].map(count)
  })
  // The numbers follow the order of the selectors. Eight points, for example, are three in the
  // nested list, one with a square, two numbered and two to-dos. A notice-warning is a class of
  // its own and no .notice. The pictures are mere placeholders in the stored text, so three of
  // them prove that the display has filled them in; the width of the one in a line is the twelfth
  // style.
  expect(seen).toEqual([3, 1, 1, 1, 8, 3, 1, 2, 3, 12])
})

test('columns keep their widths when rows and other columns go', async () => {
  const columns = ['20%', '30%', '50%'].map((width) => `<col style="width: ${width};">`).join('')
  const rows = ['a', 'b', 'c'].map((row) => `<tr><td>${row}1</td><td>${row}2</td><td>${row}3</td></tr>`).join('')
  await open({
    content: `<figure class="table"><table><colgroup>${columns}</colgroup><tbody>${rows}</tbody></table></figure>`,
  })
  // The click on the first cell decides which row or column is meant. After each deletion that is
  // another cell, but still the first one left.
  const press = async (menu: string, tool: string) => {
    await page.locator('.ProseMirror td').first().click()
    await page.getByRole('button', { name: menu, exact: true }).click()
    await page.getByText(tool, { exact: true }).click()
  }
  await press('Row', 'Delete row')
  await press('Column', 'Delete column')
  // Row a and the first column are gone, so b2 stands first. The widths of the other two stay 30%
  // and 50%; they are not stretched to fill the 20% that went.
  expect((await stored()).content).toContain(
    '<colgroup><col style="width: 30%;"><col style="width: 50%;"></colgroup><tbody><tr><td>b2</td>',
  )
  // The table on the screen must have lost its third col as well, not just the stored text.
  expect(await page.locator('.ProseMirror col').count()).toBe(2)
})

test('no letter is lost when somebody types and saves at once', async () => {
  await open({ doOverrideData: true, contextId: 'en', content: '<p>One</p>', setFocusOnStart: true })
  // Five milliseconds between the keys leave no pause in which the text could be told by itself
  // before it is asked for.
  await page.keyboard.type(' two', { delay: 5 })
  expect((await stored()).content).toBe('<p>One two</p>')

  // The last words before a change of the language still belong to the former one.
  await page.evaluate(() => void ((window as any).reports = []))
  await page.keyboard.type(' three', { delay: 5 })
  // Context and content change in one step. The words that are still waiting have to be told under
  // the old contextId before the new text takes their place, or they would be lost or end up in
  // the wrong language.
  await setText({ contextId: 'de', content: '<p>Eins</p>' })
  // Read without flush on purpose: the change of the language itself must have handed over the
  // last words.
  expect(await page.evaluate(() => window.state.text)).toMatchObject({
    contextId: 'en',
    content: '<p>One two three</p>',
  })
  await page.locator('.ProseMirror').press('End')
  await page.keyboard.type(' zwei')
  expect(await stored()).toMatchObject({ contextId: 'de', content: '<p>Eins zwei</p>' })

  // What a screen hands back doesn't move the cursor, an empty text empties the editor, undoing doesn't bring texts back.
  await page.keyboard.press('Home')
  // This is the text the editor has just told. If it were set anew, the cursor would leave the
  // beginning of the line and the next letter would land elsewhere.
  await setText({ content: '<p>Eins zwei</p>' })
  await page.keyboard.type('a')
  expect((await stored()).content).toBe('<p>aEins zwei</p>')
  // An empty text is taken although overriding is switched off in the same step. Control+Z must
  // not reach back behind it to the words that stood there before.
  await setText({ content: '', doOverrideData: false })
  await page.keyboard.press('Control+z')
  expect(await page.locator('.ProseMirror').textContent()).toBe('')
  await page.keyboard.type('b')
  await page.keyboard.press('Backspace')
  // An editor without words gives an empty string, not a paragraph with nothing in it, so a screen
  // can tell that there is no text.
  expect((await stored()).content).toBe('')
  // Without permission a text stays.
  await page.keyboard.type('mine')
  // Words, unlike the empty text above, are refused while overriding is off and the user has typed
  // something.
  await setText({ content: '<p>theirs</p>' })
  expect(await page.locator('.ProseMirror').textContent()).toBe('mine')
})

test('a title is told apart, and typed signs become headings, lists and faces', async () => {
  await open({
    showTitleInEditor: true,
    hideHeading1: true,
    content: '<h1>Title</h1><h1>Big</h1>',
    setFocusOnStart: true,
  })
  await touch()
  // The first h1 becomes the title and leaves the content. The second one belongs to the text and
  // comes out as an h2.
  expect(await stored()).toMatchObject({ optionalTitle: 'Title', content: '<h2>Big</h2>' })
  await page.keyboard.press('Control+a')
  // After everything is deleted the cursor stands in an empty title, so the next word becomes the
  // title, and Tab leads from there into the text.
  await page.keyboard.press('Delete')
  await page.keyboard.type('Old')
  await page.keyboard.press('Tab')
  await page.keyboard.type('x')
  expect(await stored()).toMatchObject({ optionalTitle: 'Old', content: '<p>x</p>' })
  await page.locator('.ProseMirror h1').click()
  // Tab goes to the beginning of the text, so the y stands before the x.
  for (const key of ['Tab', 'y']) await page.keyboard.press(key)
  expect(await stored()).toMatchObject({ optionalTitle: 'Old', content: '<p>yx</p>' })
  const picture = '<figure class="image"><img src="data:image/png,"></figure>'
  await setText({ content: `<h1>Old</h1><hr>${picture}<p>Text</p>`, doOverrideData: true })
  await page.locator('.ProseMirror h1').click()
  // Between title and paragraph lie a line and a picture, which take no letters. Tab has to pass
  // both, and the z goes to the front of the first words.
  for (const key of ['Tab', 'z']) await page.keyboard.press(key)
  expect(await stored()).toMatchObject({ optionalTitle: 'Old', content: `<hr>${picture}<p>zText</p>` })
  await setText({ doOverrideData: false })
  await page.keyboard.press('Control+a')
  // Typing over the selection replaces the title too, so New is the title again. One # makes an h3
  // here, the dash begins a list, and :-) and <3 become faces. The :D within Ask:Do stays, as it
  // stands in the middle of a word. The empty line ends the first list before the numbers begin.
  await page.keyboard.type('New\n# Head\n- one :-) <3 Ask:Do\n\n1. two')
  expect(await stored()).toMatchObject({
    optionalTitle: 'New',
    content: '<h3>Head</h3><ul><li>one 🙂 ❤️ Ask:Do</li></ul><ol><li>two</li></ol>',
  })
  await page.keyboard.type('\n\n')
  await paste({ 'text/html': '<table><tr><td>cell</td><td>other</td></tr></table>' })
  // Control+End has to find a place below the table, or the word would go into its last cell.
  await page.keyboard.press('Control+End')
  await page.keyboard.type('below')
  expect((await stored()).content).toMatch(/<td>cell<\/td>.*<\/figure><p>below<\/p>$/)

  // The tools need the same room wherever the cursor stands: in one more row they would move the text away under a click.
  const rooms = new Set<string>()
  for (const words of ['New', 'Head', 'one', 'two']) {
    await page.locator('.ProseMirror').getByText(words).click()
    // The tools follow the cursor, so they are measured after the page has been drawn again.
    await rendered(page)
    const groups = page.locator('.zv-toolbar__group')
    // The widths of all groups become one string for each place of the cursor. One entry left in
    // the set means that the four places gave the same widths.
    rooms.add(await groups.evaluateAll((all) => all.map(({ clientWidth }) => clientWidth).join()))
  }
  expect([...rooms]).toHaveLength(1)
})

test('Hebrew has its own direction while it is written, and brings none into the stored text', async () => {
  await open({ content: '<p>Word</p>', setFocusOnStart: true })
  await touch()
  // Each line break is typed as Enter, and the dash turns the last two lines into points of one
  // list.
  await page.keyboard.type('\nשלום\n- אחת\ntwo')
  const directions = () =>
    page.locator('.ProseMirror p').evaluateAll((all) => all.map((text) => getComputedStyle(text).direction))
  // Four paragraphs hold words and an empty one follows below the list. The word two is Latin, but
  // it runs from right to left like the point above it in the same list.
  expect(await directions()).toEqual(['ltr', 'rtl', 'rtl', 'rtl', 'ltr']) // nothing stands on the last line
  // The exact comparison would show a dir attribute or a style that the editor uses for the
  // direction on the screen.
  expect((await stored()).content).toBe('<p>Word</p><p>שלום</p><ul><li>אחת</li><li>two</li></ul>')
})

test('the signs of numbers, dates and words stay as they were written', async () => {
  await open({ setFocusOnStart: true })
  // Each piece resembles a sign without being one: <30 and <3,5 begin like a heart, Note:(see) and
  // :Peter hold the beginnings of faces, stars with blanks around them are sums, and the low lines
  // belong to names of files or to places to be filled in.
  const kept =
    '24. Mai: <30 m/s, <3,5 t, 2 * 3 * 4 m, Note:(see) Tel :Peter, Ida`s or Tom`s, 5 ** 2 ** 3 _old_plan.pdf __init__.py __.__.2027 __:__ SELECT *, count(*)'
  // The same line ends with signs that do count, so the test would also notice if nothing were
  // turned any more. The heart before a comma and a blank becomes one, while <3,5 t keeps its
  // letters.
  await page.keyboard.type(`${kept} <3, *a* _a_ **a** (\`b\`) `)
  // Pasted plain text follows the same rules as typed text: **c** becomes bold, the sums and the
  // names stay.
  await paste({ 'text/plain': '5 * 6 * 7 _old_plan __init__ 5 ** 2 ** 3 **c**' })
  expect((await stored()).content).toBe(
    `<p>${kept.replaceAll('<', '&lt;')} ❤️, <em>a</em> <em>a</em> <strong>a</strong> (<code>b</code>) 5 * 6 * 7 _old_plan __init__ 5 ** 2 ** 3 <strong>c</strong></p>`,
  )
})

test('words are pasted with the blanks around them, and undone without what was typed just before', async () => {
  await open({ setFocusOnStart: true })
  await page.keyboard.type('Dear')
  // The blanks stand in spans of their own and are of the kind that doesn't break. They have to
  // arrive as ordinary ones on both sides of the bold word.
  await paste({ 'text/html': '<span><span>&nbsp;</span><b>Ms</b><span>&nbsp;</span></span>', 'text/plain': ' Ms ' })
  await page.keyboard.type('Lindt')
  expect((await stored()).content).toBe('<p>Dear <strong>Ms</strong> Lindt</p>')
  // One step back takes the pasted word and the name typed behind it. Dear was typed just before
  // the paste and must not go with them.
  await page.keyboard.press('Control+z')
  expect((await stored()).content).toBe('<p>Dear</p>')

  // Code has them already.
  await setText({ doOverrideData: true, content: '<pre><code>a:</code></pre>' })
  await page.locator('.ProseMirror pre').click()
  await page.keyboard.press('End')
  // In code the plain text is used: its two blanks in front are kept, and the bold of the HTML is
  // dropped.
  await paste({ 'text/html': '<b>b</b>', 'text/plain': '  b' })
  expect((await stored()).content).toBe('<pre><code>a:  b</code></pre>')
})

test('one goes on writing behind lines that the clipboard of a phone’s keyboard has pasted', async () => {
  await open({ content: '<p>Bring:</p>', setFocusOnStart: true })
  await page.keyboard.press('Control+End')
  // This puts text in without pressing keys, as the keyboard of a phone does, so handlers that
  // wait for a key don't run.
  await page.keyboard.insertText(' ')
  // A single line break becomes a br, an empty line begins a new paragraph. The cursor has to end
  // up behind the last word, which the sign inserted next makes visible.
  await page.keyboard.insertText('cups\nplates\n\nThank you')
  await page.keyboard.insertText('!')
  expect((await stored()).content).toBe('<p>Bring: cups<br>plates</p><p>Thank you!</p>')
})

test('an address that is put in behind a word doesn’t join it: phones put the blank only before the next word', async () => {
  await open({ setFocusOnStart: true })
  await page.keyboard.insertText('See')
  await page.getByRole('button', { name: 'Link', exact: true }).click()
  await page.getByLabel('Link address').fill('example.org')
  await page.keyboard.press('Enter')
  // Two blanks have been added: one between the word and the link, and one behind the link for
  // whatever comes next.
  await expect.poll(() => page.locator('.ProseMirror').innerText()).toBe('See example.org ')
})

test('below a title that is pasted with its text lies no empty line', async () => {
  await open({ showTitleInEditor: true, setFocusOnStart: true })
  // The first line fills the title, and the other two share a paragraph. An empty line left
  // between them would appear as a paragraph at the start of the content.
  await page.keyboard.insertText('Picnic\nBring cups\nand plates')
  expect(await stored()).toMatchObject({ optionalTitle: 'Picnic', content: '<p>Bring cups<br>and plates</p>' })
})

test('a text is copied as plain lines, without empty ones between them', async () => {
  await open({ content: '<p>Bring<br>please:</p><ul><li>cups</li><li>plates</li></ul><p>&nbsp;</p><p>Thank you</p>' })
  await page.locator('.ProseMirror').click()
  await page.keyboard.press('Control+a')
  // The listener sits on window, so it runs after the editor has filled the clipboard on the
  // event's way up. The handle keeps the object in the page, where the test can read it after the
  // key was pressed.
  const copied = await page.evaluateHandle(() => {
    const seen = { text: '' }
    window.addEventListener('copy', ({ clipboardData }) => void (seen.text = clipboardData!.getData('text/plain')))
    return seen
  })
  await page.keyboard.press('Control+c')
  // A br and the border between two blocks both give one line break. The one empty line comes from
  // the paragraph that holds just a blank.
  expect(await copied.evaluate(({ text }) => text)).toBe('Bring\nplease:\ncups\nplates\n\nThank you')
})

test('the marked lines of a pasted text become points of their own', async () => {
  await open({ showToolbar: true, setFocusOnStart: true })
  // Single line breaks make one paragraph with four lines, not four paragraphs. The list therefore
  // has to be cut out of the middle of it.
  await paste({ 'text/plain': 'Bring:\ncups\nplates\nThank you' })
  // From the end of the last line this goes up to plates, and the next two keys extend the
  // selection to the beginning of cups. Two of the four lines are marked then.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Shift+ArrowUp')
  await page.keyboard.press('Shift+Home')
  await page.getByRole('button', { name: 'Bulleted List' }).click()
  expect((await stored()).content).toBe('<p>Bring:</p><ul><li>cups</li><li>plates</li></ul><p>Thank you</p>')

  await page.keyboard.press('Control+a')
  await paste({ 'text/plain': 'cups\nplates' })
  const toggleAll = async () => {
    await page.keyboard.press('Control+a')
    await page.getByRole('button', { name: 'Bulleted List' }).click()
    return (await stored()).content
  }
  expect(await toggleAll()).toBe('<ul><li>cups</li><li>plates</li></ul>')
  // The second press ends the list but doesn't join the lines again: they remain two paragraphs.
  expect(await toggleAll()).toBe('<p>cups</p><p>plates</p>')
})

test('the next number on a new line of a point begins the next point', async () => {
  await open({ setFocusOnStart: true })
  // Shift+Enter stays within the point. Just the number that comes next begins another one: after
  // 1 that is 2, so 24. Mai and the dash remain lines of the first point. The third has no words
  // yet and keeps its number all the same.
  for (const line of ['1. a', '24. Mai', '- b', '2. c', '3. ']) {
    await page.keyboard.type(line)
    await page.keyboard.press('Shift+Enter')
  }
  await page.keyboard.type('4. d')
  expect((await stored()).content).toBe('<ol><li>a<br>24. Mai<br>- b</li><li>c</li><li><br></li><li>d</li></ol>')
})

test('an empty place in the middle of a list leaves the numbers below it right', async () => {
  await open({ content: '<ol><li>a</li><li>b</li></ol>', setFocusOnStart: true })
  await page.locator('.ProseMirror li').first().click()
  await page.keyboard.press('End')
  // Enter has already given the new point the number 2, so the typed one is dropped. A second
  // Enter on an empty point would otherwise end a list; in the middle of one it has to leave the
  // empty point and go on with the next.
  for (const key of ['Enter', '2', '.', 'Space', 'Enter', 'x']) await page.keyboard.press(key)
  expect((await stored()).content).toBe('<ol><li>a</li><li>&nbsp;</li><li>x</li><li>b</li></ol>')
})

// Enter gives a new line in a list its sign, so a sign typed after it must not appear twice. Still
// text are a number that isn't next, as in 24. Mai, a plus that begins no list, as in + 2 guests,
// and numbers with nothing behind them. A sign of another kind opens a list within the point: the
// dashes below 1. a do so, and 2. b returns to the outer list.
test.each([
  ['- a\n- b\n- c', '<ul><li>a</li><li>b</li><li>c</li></ul>'],
  ['1. a\n2. b\n24. Mai', '<ol><li>a</li><li>b</li><li>24. Mai</li></ol>'],
  ['1. a\n- x\n- y\n2. b\n3. c', '<ol><li>a<ul><li>x</li><li>y</li></ul></li><li>b</li><li>c</li></ol>'],
  ['+ 2 guests\n- a\n+ 1', '<p>+ 2 guests</p><ul><li>a</li><li>+ 1</li></ul>'],
  ['- a\n1. Mai\n  - b', '<ul><li>a</li><li>1. Mai</li><li>b</li></ul>'],
  ['1.\n2.\n3.', '<p>1.</p><p>2.</p><p>3.</p>'],
  ['1. \n2. \n3.', '<p>1.&nbsp;</p><p>2.&nbsp;</p><p>3.</p>'],
  ['1. a\n2. \n3.', '<ol><li>a</li></ol><p>2.&nbsp;</p><p>3.</p>'],
  ['1. a\n2.\n3.', '<ol><li>a</li></ol><p>2.</p><p>3.</p>'],
  ['1. a\n5.\n\nb', '<ol><li>a</li><li>5.</li></ol><p>b</p>'],
  ['1. a\n- \n- \n2. b', '<ol><li>a<ul><li>&nbsp;</li><li>&nbsp;</li></ul></li><li>b</li></ol>'],
  ['1. a\n1. Mai\n  - x\n3. b', '<ol><li>a</li><li>1. Mai<ul><li>x</li></ul></li><li>b</li></ol>'],
])('a sign that is typed where Enter has put it already stands once: %j', async (typed, content) => {
  await open({ setFocusOnStart: true })
  // The line breaks are pressed as Enter, so the list reacts to each of them as to a real key.
  await page.keyboard.type(typed)
  expect((await stored()).content).toBe(content)
})

/**
 * ProseMirror reads the user agent and treats keys on Android in its own way. With this name a
 * browser on a desktop takes the same path.
 */
const ANDROID = 'Mozilla/5.0 (Linux; Android 16) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Safari/537.36'

test.each([{}, { userAgent: ANDROID }])(
  'a list stays whole when one below it ends and points go: %j',
  async (options) => {
    // The page that was opened before the test has the usual user agent, which can't be changed
    // afterwards, so a new context is needed.
    await page.context().close()
    await openPage(options)
    await open({ setFocusOnStart: true })
    // The dashes open a list within point a. The empty line ends that inner list, and b, c and d
    // go on as points of the outer one.
    await page.keyboard.type('1. a\n- x\n- y\n- z\n\nb\nc\nd')
    const end = '<li>b</li><li>c</li><li>d</li></ol>'
    expect((await stored()).content).toBe(`<ol><li>a<ul><li>x</li><li>y</li><li>z</li></ul></li>${end}`)

    const press = async (...keys: string[]) => {
      for (const key of keys) await page.keyboard.press(key)
    }
    // The cursor goes from the end of d to the beginning of c. Two strokes of Backspace then take
    // away its number and join it to b.
    await press('ArrowUp', 'Home', 'Backspace', 'Backspace')
    // From bc two lines up stands y. One Backspace deletes the letter, the other the point that is
    // empty then, and x and z have to remain in one list.
    await press('ArrowUp', 'ArrowUp', 'End', 'Backspace', 'Backspace')
    expect((await stored()).content).toBe('<ol><li>a<ul><li>x</li><li>z</li></ul></li><li>bc</li><li>d</li></ol>')
  },
)

test('a list keeps the number with which it begins when the text above it goes', async () => {
  const [above, below] = ['<ol><li>a</li></ol>', '<ol start="7"><li>b</li></ol>']
  await open({ content: `${above}<p>x</p>${below}` })
  await page.locator('.ProseMirror').getByText('x', { exact: true }).click()
  // The first Backspace deletes the x, the second the empty paragraph. Now the two lists touch,
  // and if they were joined, the 7 would turn into a 2.
  for (const key of ['End', 'Backspace', 'Backspace']) await page.keyboard.press(key)
  expect((await stored()).content).toBe(above + below)
})

/**
 * A link that leads out of the app in the form in which it is stored. Without a text of its own it
 * shows its address.
 */
const linkTo = (href: string, text = href) => `<a href="${href}" target="_blank" rel="noopener noreferrer">${text}</a>`

test('a link leads where it says after its address was corrected, and a pasted one where it led', async () => {
  await open({ setFocusOnStart: true })
  const { keyboard } = page
  // The keyboard of Playwright presses finished keys. A word that is still being composed has to
  // come through the protocol of the browser's developer tools.
  const keys = await page.context().newCDPSession(page)
  // Each call replaces the word composed so far, so a followed by ab leaves ab. The cursor stands
  // at its end.
  const compose = (text: string) =>
    keys.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  const old = { 'text/plain': 'https://x.org/2025' }
  // The text looks like an address but is shortened, so it differs from where the link leads.
  // Changing such a text must not change the address.
  const named = linkTo('https://x.org/a/very/long', 'x.org/a/ve…')
  const erase = () => keyboard.press('Backspace')
  // Gives back a step instead of typing at once, since all cases are listed before the first key
  // is pressed.
  const write = (text: string) => () => keyboard.type(text)
  // Each case holds its steps and what they leave in the one paragraph. In the first the 5 of 2025
  // is erased and 6.html is typed: text and address both end with 2026.html, and the comma stays
  // outside. Where the text was a name and not the address, the address stays as it was. A link
  // that the editor made of gut.es is gone once its letters are erased.
  const cases: [steps: (() => Promise<unknown>)[], expected: string][] = [
    [[() => paste(old), erase, write('6.html, ok')], `${linkTo('https://x.org/2026.html')}, ok`],
    [[write('„'), () => paste(old), write('“ ok')], `„${linkTo('https://x.org/2025')}“ ok`],
    [[() => paste({ 'text/plain': '“https://x.org/a”' })], `“${linkTo('https://x.org/a')}”`],
    [[() => paste(old), write('👍🏽 ok')], `${linkTo('https://x.org/2025')}👍🏽 ok`],
    [[write('a@x.dk '), erase, erase, write('e ok')], '<a href="mailto:a@x.de">a@x.de</a> ok'],
    [[write('gut.es '), erase, erase, erase, write(' es geht')], 'gut. es geht'],
    [[write('Done.It works')], 'Done.It works'],
    [
      [() => paste(old), () => keyboard.press('Shift+Home'), () => paste({ 'text/plain': 'https://x.org/new' })],
      linkTo('https://x.org/new'),
    ],
    [
      [() => paste({ 'text/html': named, 'text/plain': 'x.org/a/ve…' }), erase],
      linkTo('https://x.org/a/very/long', 'x.org/a/ve'),
    ],
    ...[
      ['#/content/c2', 'http://localhost/#/content/c2', '<a href="#/content/c3">http://localhost/#/content/c3</a>'],
      ['https://x.org/B%C3%BCro2', 'https://x.org/Büro2', linkTo('https://x.org/Büro3')],
      ['http://www.x.org/2', 'www.x.org/2', linkTo('http://www.x.org/3', 'www.x.org/3')],
    ].map(([href, text, expected]): (typeof cases)[number] => [
      [() => paste({ 'text/html': linkTo(href!, text), 'text/plain': text! }), erase, write('3')],
      expected!,
    ]),
    [
      [
        () => paste(old),
        () => keyboard.press('Shift+Home'),
        () => paste({ 'text/html': '<a href="https://x.org/2025">The plan</a>', ...old }),
      ],
      linkTo('https://x.org/2025', 'The plan'),
    ],
    [
      [
        write('here'),
        () => keyboard.press('Shift+Home'),
        () => paste({ 'text/html': '<a href="https://x.org/2025">The plan</a>', 'text/plain': 'https://x.org/2025 ' }),
      ],
      linkTo('https://x.org/2025', 'here'),
    ],
    // Sent while the keyboard still holds the word.
    [[() => paste(old), () => compose('a'), () => compose('ab')], linkTo('https://x.org/2025ab')],
  ]
  for (const [steps, expected] of cases) {
    // All cases share one editor, so the text is emptied each time and no link of the last case is
    // left to be continued.
    await keyboard.press('Control+a')
    await keyboard.press('Delete')
    // One after the other, because each step starts where the former has left the cursor.
    for (const step of steps) await step()
    expect((await stored()).content).toBe(`<p>${expected}</p>`)
  }
})

test('where the tools have no headings, a typed sign makes none; those of the text stay', async () => {
  await open({ reducedToolbar: true, content: '<h2>Old</h2><p>a</p>', setFocusOnStart: true })
  await page.keyboard.press('Control+End')
  // The sign stays as it was typed, with its number behind it. The h2 came with the text and isn't
  // turned into a paragraph just because its tool is missing.
  await page.keyboard.type('\n# 1')
  expect((await stored()).content).toBe('<h2>Old</h2><p>a</p><p># 1</p>')
})

test('without the code of the editor the screen is told, so that it can offer a plain field', async () => {
  // The code of the editor is a file of its own that is asked for when the editor is first shown.
  // The route has to stand before that.
  await page.route('**/EditorSurface*.js', (route) => route.abort())
  await page.evaluate(() => {
    window.appEvents.on('rich-text-editor-not-initialized', () => window.told.push('none'))
    // The helper open can't be used here, as it waits for the editor and for its ready, and
    // neither comes.
    window.state.isShown = true
  })
  // The joined list must hold this one word and nothing else, so a ready would fail the test too.
  await expect.poll(() => page.evaluate(() => window.told.join())).toBe('none')
})

/**
 * In this form lists are no lists: each point is a paragraph, its depth stands in the mso-list
 * style and its bullet is plain text in a span marked Ignore. Real lists have to be built from
 * that. Colours, fonts and the picture with a file address are not to arrive.
 */
const WORD = `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style>p.MsoNormal {margin:0cm}</style></head><body>
<!--StartFragment--><h1 style='color:#2F5496'>Report<o:p></o:p></h1>
<p class=MsoNormal style='margin-bottom:8pt'><b><span style='font-size:14.0pt;color:red'>Bold</span></b> and
<span style='font-family:"Courier New"'>plain</span><o:p></o:p></p>
<p class=MsoNormal><o:p>&nbsp;</o:p></p>
<p class=MsoListParagraphCxSpFirst style='text-indent:-18.0pt;mso-list:l0 level1 lfo1'><![if !supportLists]><span style='font-family:Symbol'><span style='mso-list:Ignore'>·<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp; </span></span></span><![endif]>first<o:p></o:p></p>
<p class=MsoListParagraphCxSpMiddle style='mso-list:l0 level2 lfo1'><span style='mso-list:Ignore'>o<span>&nbsp; </span></span>inner</p>
<p class=MsoListParagraphCxSpLast style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>·<span>&nbsp; </span></span>second</p>
<p class=MsoListParagraph style='mso-list:l1 level1 lfo2'><span style='mso-list:Ignore'>1.<span>&nbsp; </span></span>number</p>
<table style='border-collapse:collapse'><tr><td width=200 style='border:solid windowtext 1.0pt'><p class=MsoNormal>cell</p></td></tr></table>
<img src="file:///C:/Temp/image001.png"><!--EndFragment--></body></html>`
/**
 * One point in that form. The marker is given as text, since it alone tells whether a list is
 * numbered, and how.
 */
const point = (tag: string, level: number, marker: string, text: string) =>
  `<${tag} style='mso-list:l0 level${level} lfo1'><span style='mso-list:Ignore'>${marker}<span>&nbsp; </span></span>${text}</${tag}>`
/**
 * The markers decide: 1. gives numbers, a) small letters, and IV. large Roman ones that begin at
 * 4. After the paragraph in between the list goes on with 2. Booking and Steps carry numbers of
 * headings, which stay as part of the words.
 */
const WORD_NUMBERS = [
  point('h1', 1, '2', 'Booking'),
  point('p', 2, '2.1', 'Steps'),
  point('p', 1, '1.', 'ask'),
  point('p', 2, 'a)', 'by mail'),
  '<p>between</p>',
  point('p', 1, '2.', 'book'),
  point('p', 2, 'IV.', 'early'),
].join('')
/**
 * Here styles contradict tags: the b around it all has a normal weight, and the real bold is a
 * span with 700. Hidden words, the picture of one pixel, the drawing, the script and the handler
 * have to vanish. The link without a usable address leaves just its word.
 */
const WEB = `<meta charset="utf-8"><b style="font-weight:normal" id="docs-internal-guid-1"><p dir="ltr" style="line-height:1.38"><span style="font-weight:700;color:#111">Bold</span><span style="font-style:italic"> slanted</span><span class="Apple-converted-space">&nbsp;</span><span style="font-weight:400">normal</span></p></b>
<div style="display:none">tracker</div><img src="https://example.org/seen.gif" width="1" height="1"><svg><text>icon</text></svg><script>alert(1)</script><ul><li style="color:red"><a href="https://example.org/" onclick="x()" style="text-decoration:underline"><span style="text-decoration:underline">link</span></a></li></ul><a href="javascript:alert(1)">bad</a>`

/** A comment stands at the end, and its sign in the text. What has changed is marked for reviewers. */
const WORD_COMMENT = `<style>span.msoIns {text-decoration:underline;}</style><p class=MsoNormal>The <a style='mso-comment-reference:AB_1;mso-comment-date:20260101T1200'>plan</a><span class=MsoCommentReference><![if !supportAnnotations]><a class=msocomanchor href="#_msocom_1">[AB1]</a><![endif]><span style='mso-special-character:comment'>&nbsp;</span></span> holds<span class=msoDel><del>, sadly</del></span><span class=msoIns><ins> now</ins></span>.</p>
<div style='mso-element:comment-list'><hr class=msocomoff><div style='mso-element:comment'><div class=msocomtxt><p class=MsoCommentText><a href="#_msoanchor_1" class=msocomoff>[AB1]</a>the boss mustn't know</p></div></div></div>`
/**
 * The bold of a cell comes from a class in the style sheet, not from a tag. In .font5 an
 * mso-bidi-font-weight of 400 stands before the font-weight of 700 and must not be taken for it.
 */
const EXCEL = `<html><head><style><!--td {font-weight:400;} .font5 {mso-bidi-font-weight:400; font-weight:700;} .xl65 {font-weight:700; color:red;}--></style></head><body><table><col width=80><tr><td class=xl65>Name</td></tr><tr><td>Anna <font class="font5">B</font></td></tr></table></body></html>`
/** The comment on a cell as Excel and LibreOffice have it: the one by an address, the other hidden by its name in a style sheet. */
const CELL_COMMENTS = `<html><head><style>comment { display:none; }</style></head><body><table><tr><td>Name<span class=msocomspan1><a class=msocomanch1 href="#_msocom_1">[1]</a></span></td><td><a class="comment-indicator"></a>
<comment>the boss mustn't know</comment>Pay</td></tr></table></body></html>`
/** Signs that are letters in a font of their own. */
const SIGNS = `<html><head><style>.xl65 {font-family:Wingdings;} .font5 {font-family:Calibri;}</style></head><body>
<p class=MsoNormal>Thanks <span style='font-family:Wingdings;mso-char-type:symbol'><span style='mso-char-type:symbol'>J</span></span> <font face="Wingdings">à</font> x <span style='font-family:Symbol'>£</span> 5</p>
<table><tr><td class=xl65>ü<font class="font5"> für J</font></td></tr></table></body></html>`
/**
 * Every point is wrapped in a list of its own, and its depth stands in data-aria-level. The tag
 * may bring attributes, as in ol start="2", so the closing tag takes its first two letters.
 */
const webPoint = (tag: string, level: number, text: string) =>
  `<div class="ListContainerWrapper"><${tag} role="list"><li data-aria-level="${level}" role="listitem"><p class="Paragraph"><span class="TextRun">${text}</span><span class="EOP">&nbsp;</span></p></li></${tag.slice(0, 2)}></div>`
/**
 * Three lists with one point each have to become a single list with inner below first. The two
 * numbered ones start at 2 and 3 and become one list that starts at 2. The heading is a paragraph
 * that is one by its role.
 */
const WEB_WORD = [
  '<div class="OutlineElement"><p class="Paragraph" role="heading" aria-level="1"><span class="TextRun">Report</span><span class="EOP">&nbsp;</span></p></div>',
  webPoint('ul', 1, 'first'),
  webPoint('ul', 2, 'inner'),
  webPoint('ul', 1, 'second'),
  webPoint('ol start="2"', 1, 'ask'),
  webPoint('ol start="3"', 1, 'book'),
].join('')
/**
 * Whether a task is done stands in aria-checked. The alternative text of the picture says checked
 * in both cases, so it is of no use for that.
 */
const tick = (isDone: boolean, text: string) =>
  `<li role="checkbox" aria-checked="${isDone}" style="list-style-type:none"><img src="data:image/png;base64,AA==" alt="checked"><p style="display:inline-block" role="presentation"><span>${text}</span></p></li>`
/**
 * The inner list stands beside the point it belongs to, not inside it. It still has to arrive as a
 * task below ask.
 */
const DOCS = `<b style="font-weight:normal"><h1><span style="font-weight:400">To do</span></h1><ul>${tick(true, 'ask')}<ul>${tick(false, 'book')}</ul></ul></b>`
/**
 * A task in its stored form. Tasks below it go into the same li, behind the label.
 */
const task = (isDone: boolean, text: string, below = '') =>
  `<ul class="todo-list"><li><label class="todo-list__label"><input type="checkbox"${isDone ? ' checked="checked"' : ''} disabled=""><span class="todo-list__label__description">${text}</span></label>${below}</li></ul>`

test('what is pasted arrives clean', async () => {
  await open({ setFocusOnStart: true })
  // Each case is a clipboard and the content it should give. Where HTML and plain text are both
  // offered, the HTML decides. The last case has plain text alone, so &copy and &lt; are letters
  // there and no entities. In the lines of code a tab becomes four blanks: two tabs before end
  // give eight.
  const cases: [data: Record<string, string>, expected: string][] = [
    [
      { 'text/html': WORD, 'text/plain': 'Report' },
      '<h2>Report</h2><p><strong>Bold</strong> and plain</p><p>&nbsp;</p><ul><li>first<ul><li>inner</li></ul></li><li>second</li></ul><ol><li>number</li></ol><figure class="table"><table><tbody><tr><td>cell</td></tr></tbody></table></figure>',
    ],
    [
      { 'text/html': WORD_NUMBERS, 'text/plain': 'Booking' },
      '<h2>2 Booking</h2><p>2.1 Steps</p><ol><li>ask<ol style="list-style-type: lower-latin;"><li>by mail</li></ol></li></ol><p>between</p><ol start="2"><li>book<ol start="4" style="list-style-type: upper-roman;"><li>early</li></ol></li></ol>',
    ],
    [
      {
        'text/html':
          '<p><a href="#_Toc1">1 Chapter</a> <a class="zv-phone" href="tel:0171">0171</a></p><h1>Chapter</h1><h2>Section</h2><h3>Detail</h3>',
        'text/plain': 'Chapter',
      },
      '<p>1 Chapter 0171</p><h2>Chapter</h2><h3>Section</h3><h4>Detail</h4>',
    ],
    [
      { 'text/html': '<meta name="zv-copy"><p>Our</p><p style="text-align: right;">price</p>', 'text/plain': 'Our' },
      '<p>Our</p><p style="text-align: right;">price</p>',
    ],
    [{ 'text/html': WORD_COMMENT, 'text/plain': 'The plan' }, '<p>The plan holds now.</p>'],
    [
      { 'text/html': CELL_COMMENTS, 'text/plain': 'Name' },
      '<figure class="table"><table><tbody><tr><td>Name</td><td>Pay</td></tr></tbody></table></figure>',
    ],
    [
      { 'text/html': WEB_WORD, 'text/plain': 'Report' },
      '<h2>Report</h2><ul><li>first<ul><li>inner</li></ul></li><li>second</li></ul><ol start="2"><li>ask</li><li>book</li></ol>',
    ],
    [
      { 'text/html': EXCEL, 'text/plain': 'Name' },
      '<figure class="table"><table><tbody><tr><td><strong>Name</strong></td></tr><tr><td>Anna <strong>B</strong></td></tr></tbody></table></figure>',
    ],
    [
      { 'text/html': SIGNS, 'text/plain': 'Thanks J' },
      '<p>Thanks 🙂 → x ≤ 5</p><figure class="table"><table><tbody><tr><td>✓ für J</td></tr></tbody></table></figure>',
    ],
    [
      {
        'text/html':
          'Thanks <img src="data:image/gif;base64,R0lG" alt="👩‍🔬"> <img src="https://x.example/1" alt="❤️"> <img src="https://x.example/2" alt="Tel." width="20"> 040',
        'text/plain': 'Thanks 👩‍🔬 ❤️ 040',
      },
      '<p>Thanks 👩‍🔬 ❤️ Tel. 040</p>',
    ],
    [{ 'text/html': DOCS, 'text/plain': 'To do' }, `<h2>To do</h2>${task(true, 'ask', task(false, 'book'))}`],
    [
      { 'text/html': WEB, 'text/plain': 'Bold' },
      '<p><strong>Bold</strong><em> slanted</em> normal</p><ul><li><a href="https://example.org/" target="_blank" rel="noopener noreferrer">link</a></li></ul><p>bad</p>',
    ],
    [
      { 'text/html': '<p>a</p><br><p>b<br>c</p><br class="Apple-interchange-newline">', 'text/plain': 'a' },
      '<p>a</p><p>&nbsp;</p><p>b<br>c</p>',
    ],
    [
      { 'text/html': '<div><div>a</div><div><br></div><div>b</div><div>c</div></div>', 'text/plain': 'a' },
      '<p>a</p><p>&nbsp;</p><p>b</p><p>c</p>',
    ],
    [
      { 'text/html': '<div style="white-space: pre-wrap">12\n<b>34</b></div><p>a\nb</p>', 'text/plain': '12' },
      '<p>12<br><strong>34</strong></p><p>a b</p>',
    ],
    [
      {
        'text/html':
          '<div style="white-space: pre;"><div><span>if</span><span> x:</span></div><div><span>    </span><span>run()</span></div><br><div><span>\t\tend  x</span></div></div>',
        'text/plain': 'if x:',
      },
      '<p>if x:<br>&nbsp;&nbsp;&nbsp; run()<br><br>&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;end&nbsp; x</p>',
    ],
    [
      { 'text/html': '<ul style="white-space: pre-wrap">\n<li>a</li>\n<li>b</li>\n</ul>', 'text/plain': 'a' },
      '<ul><li>a</li><li>b</li></ul>',
    ],
    [
      { 'text/plain': 'a < b &copy &lt;\r\nnext\r\n\r\nother' },
      '<p>a &lt; b &amp;copy &amp;lt;<br>next</p><p>other</p>',
    ],
  ]
  for (const [data, expected] of cases) {
    // The same editor takes all cases, so each starts from an empty text.
    await page.keyboard.press('Control+a')
    await page.keyboard.press('Delete')
    await paste(data)
    expect((await stored()).content).toBe(expected)
  }
  // Lines of code stay lines where they join another text.
  await page.keyboard.press('Control+a')
  await page.keyboard.type('To: ')
  await paste({ 'text/html': '<pre>Quay 4\n  20457 Hamburg</pre>', 'text/plain': 'Quay 4' })
  // The two blanks before the number would shrink to one in a paragraph. The first is therefore
  // stored as one that doesn't break.
  expect((await stored()).content).toBe('<p>To: Quay 4<br>&nbsp; 20457 Hamburg</p>')
})

/**
 * The clipboard gets the table bare, as other programs offer it. In the stored text it stands in a
 * figure.
 */
const TABLE = '<table><tbody><tr><td>a</td><td>3</td></tr></tbody></table>'

test.each([
  ['in an empty text', '', [], '{table}<p>enough?</p>'],
  ['behind the last word', '<p>Stock:</p>', [], '<p>Stock:</p>{table}<p>enough?</p>'],
  ['above another table', '<p>&nbsp;</p>{table}', ['ArrowUp', 'ArrowUp'], '{table}<p>enough?</p>{table}'],
])('what is typed next stands below a table that was pasted %s', async (_where, content, keys, expected) => {
  // The given and the expected text are filled by the same function, so they can differ just in
  // the order of their parts.
  const withTables = (html: string) => html.replaceAll('{table}', `<figure class="table">${TABLE}</figure>`)
  await open({ content: withTables(content), setFocusOnStart: true })
  // The cursor starts at the end of the text. In the last case it goes up twice, out of the table
  // and into the empty line above it, which the pasted table then replaces.
  for (const key of keys) await page.keyboard.press(key)
  await rendered(page) // by then the browser has told of the cursor
  await paste({ 'text/html': TABLE, 'text/plain': 'a\t3' })
  // Nothing is clicked or pressed in between: the paste itself has to leave the cursor below the
  // new table.
  await page.keyboard.type('enough?')
  expect((await stored()).content).toBe(withTables(expected))
})

test('what programs that help people write put among the words is no part of the text, but what they write is', async () => {
  await open()
  await page.locator('.ProseMirror').click()
  await page.keyboard.type('Dear wrld')
  // The page is changed directly, without keys or a paste, as an extension of the browser does it.
  // A button and a note are added and the misspelt word is corrected.
  await page.evaluate(() => {
    const line = document.querySelector('.ProseMirror p')!
    line.insertAdjacentHTML('beforeend', '<ai-button>Improve</ai-button><span contenteditable="false">3 faults</span>')
    line.firstChild!.textContent = 'Dear world'
  })
  // The editor learns of such changes from the browser a little later, hence the waiting. The
  // corrected word is taken over, while the button and the note that can't be edited are left out.
  await expect.poll(async () => (await stored())?.content).toBe('<p>Dear world</p>')
  // An element of an unknown name isn't enough to drop something: here the words inside it were
  // pasted on purpose.
  await paste({ 'text/html': '<news-text>Good news</news-text>' })
  expect((await stored()).content).toContain('Good news')
})

test('a program that darkens pages marks each chosen colour once, and not without end', async () => {
  await open({ content: '<p><span style="color: rgb(204, 0, 0);">red</span></p>' })
  const marked = await page.evaluateHandle(() => {
    const count = { times: 0 }
    const mark = () => {
      for (const part of document.querySelectorAll('.ProseMirror [style*=color]:not([data-darkened])')) {
        // If the editor took the mark away each time, the two would answer each other forever.
        // After 50 rounds this side gives up, and the test fails by its number instead of hanging.
        if (count.times++ < 50) part.setAttribute('data-darkened', '')
      }
    }
    // New elements and changed styles start the marking again. The mark itself is not among the
    // watched attributes, so setting it doesn't call the observer.
    new MutationObserver(mark).observe(document, { childList: true, subtree: true, attributeFilter: ['style'] })
    mark()
    return count
  })
  await touch()
  expect((await stored()).content).toBe('<p><span style="color: rgb(204, 0, 0);">red</span></p>')
  // A few rounds are fine, since each redrawing of the text may need a new mark.
  expect(await marked.evaluate(({ times }) => times)).toBeLessThan(10)
})

test('cells that are pasted into a table stay when one writes on, and a single one is text', async () => {
  await open({ content: `<figure class="table">${TABLE}</figure>`, setFocusOnStart: true })
  // Pastes at the first cell and writes one sign without another click, which shows where the
  // cursor was left and whether the cells are still there.
  const pasteAndWrite = async (cells: string) => {
    await page.locator('td').first().click()
    await rendered(page) // by then the browser has told of the cursor
    await paste({ 'text/html': `<table><col width=80><tr>${cells}</tr></table>`, 'text/plain': 'b' })
    await page.keyboard.type('!')
    return (await stored()).content
  }
  // Two cells replace the contents of a and 3, and the cursor stands in the last of them.
  expect(await pasteAndWrite('<td>b</td><td>4</td>')).toContain('<td>b</td><td>4!</td>')
  // A single cell is put in where the cursor stands: b is followed by the number, whose blank in
  // front is gone. The 4! beside it stays untouched.
  expect(await pasteAndWrite('<td> 0171 555</td>')).toContain('<td>b0171 555!</td><td>4!</td>')
})

test('files go to the screen when it wants them, but no text becomes a picture', async () => {
  await open({ delegateFileDropAndClipboardInput: true, setFocusOnStart: true })
  // Just one address answers with a picture. It belongs to another origin, so the page may read it
  // only with the header that allows that.
  await page.route('https://pictures.example/**', (route) =>
    route.request().url().endsWith('there.PNG')
      ? route.fulfill({ body: 'x', contentType: 'image/png', headers: { 'access-control-allow-origin': '*' } })
      : route.abort(),
  )
  await paste({}, ['a.png'])
  // Programs for tables offer a picture of the cells besides their text. The text is what counts
  // then, and this file must not appear among those that are passed on.
  await paste({ 'text/plain': 'cells', 'text/html': '<td>cells</td>' }, ['cells.png'])
  // The blanks around the address and the capital letters of its ending must not keep it from
  // being taken for a picture.
  await paste({ 'text/plain': ' https://pictures.example/there.PNG ' })
  await expect
    .poll(() => page.evaluate(() => window.told.filter((name: string) => name.startsWith('files'))))
    .toEqual(['files a.png', 'files there.PNG'])
  // The address looks like a picture, but nothing comes from it, so it stays in the text as it was
  // pasted.
  await paste({ 'text/plain': 'https://pictures.example/gone.png' })
  await expect.poll(async () => (await stored()).content).toContain('gone.png')
  expect((await stored()).content).toContain('cells')
})

test('pictures show at once, are stored, and no token enters a text', async () => {
  await page.evaluate(() => {
    // A value that is easy to find: at the end the stored text is searched for it.
    window.UserService.getToken = () => 'SECRET'
    // Takes the place of the upload. Each one stays open until the test calls the function that
    // bears the name of its file, so the test decides when it ends. The one for bad.png fails.
    window.pictureStore.addChannelDocumentOnBrowser = (channelId: string, file: File) => ({
      done: new Promise((resolve, reject) => {
        const finish = file.name === 'bad.png' ? () => reject(new Error('refused')) : resolve
        ;(window as any)[file.name] = () => finish({ galleryId: `${channelId}G` })
      }),
    })
  })
  // The cursor stands in the empty title, before which there is no place.
  const settings = { showTitleInEditor: true, setFocusOnStart: true }
  await open({ embeddedType: 'embedded-type-channel', channelId: 'C7', ...settings })
  await paste({}, ['good.png'])
  await paste({}, ['bad.png'])
  await paste({}, ['left.png'])
  await expect.poll(() => page.locator('.ProseMirror img').count()).toBe(3)
  // The uploads may begin after the pictures show. Before that there would be no function to call.
  await page.waitForFunction((names) => names.every((name) => name in window), ['good.png', 'bad.png', 'left.png'])
  // All three are on the screen, but none has a gallery id yet, so none may be in the stored text.
  expect((await stored()).content).not.toContain('img')
  await page.evaluate(() => (window as any)['good.png']())
  await page.evaluate(() => (window as any)['bad.png']())
  // The refused picture goes away, the stored one stays, and left.png is still waiting: two are
  // left.
  await expect.poll(() => page.locator('.ProseMirror img').count()).toBe(2)
  // What follows within half a second is undone together with the pictures.
  await page.evaluate(() => {
    // The clock is moved on by a second instead of waiting. The deletion that follows then is a
    // step of its own for undoing.
    const { now } = Date
    Date.now = () => now() + 1000
  })
  await page.locator('.ProseMirror img').last().click()
  await page.keyboard.press('Delete')
  const announced = () => page.evaluate(() => window.told.filter((name: string) => /^(start|end)$/.test(name)).join())
  // The three uploads announce themselves once together. Deleting the last open one ends the
  // waiting, though its upload has never finished.
  await expect.poll(announced).toBe('start,end')
  // Who thinks better of that has to wait for it again.
  await page.keyboard.press('Control+z')
  // The picture is back and still has no id, so the screen has to wait once more.
  await expect.poll(announced).toBe('start,end,start')
  await page.keyboard.press('Control+y')
  // The upload ends after its picture has been removed again. That must not bring it back into the
  // text.
  await page.evaluate(() => (window as any)['left.png']())
  expect(await stored()).toMatchObject({
    content: '<figure class="image">{###-galleryId-C7G channelId-C7-###}</figure>',
    embeddedGalleryIds: ['C7G'],
  })
  expect(await announced()).toBe('start,end,start,end')

  // Other ways of a token into a text: pictures of another owner, addresses that somebody pastes.
  const address = 'http://localhost/service/document/v1/template/T/gallery/G?X-AUTH-TOKEN=SECRET&X-OS=WEB'
  await paste({ 'text/html': `<p>a<img src="${address}"><a href="${address}">b</a></p>` })
  await paste({ 'text/plain': ` ${address} https://other.example/?X-AUTH-TOKEN=SECRET` })
  const { content } = await stored()
  // The quote directly behind the G shows that the whole query has gone, not just the token.
  expect(content).toContain('template/T/gallery/G"')
  expect(content).not.toContain('SECRET')
})

test('a picture of another host waits for a click; whoever pastes one sees what readers will', async () => {
  const seen: string[] = []
  await page.route('https://else.example/**', (route) => {
    // Each request leaves its path, so the order and the absence of requests can be checked.
    seen.push(new URL(route.request().url()).pathname)
    return route.fulfill({ path: 'backend/document/demo/files/quay.jpg' })
  })
  const content =
    '<figure class="image"><img src="https://else.example/1"></figure>' +
    '<figure class="table"><table><tbody><tr><td>a</td></tr></tbody></table><figcaption><img src="https://else.example/2"></figcaption></figure>'
  await open({ embeddedType: 'embedded-type-channel', content, setFocusOnStart: true })
  await paste({ 'text/html': '<p>b<img src="https://else.example/3"></p>' })
  // There are two buttons for three pictures. Beginning with the later one keeps the index of the
  // first valid, whatever the click does to the button.
  for (const place of [1, 0]) await page.getByTitle('common.button.show_picture').nth(place).click()
  // Nothing was fetched before the clicks. The picture in the caption of the table has not been
  // asked for at all.
  await expect.poll(() => seen).toEqual(['/3', '/1'])
  // Waiting for a click is a matter of the screen. The stored text has the plain address of each
  // picture, clicked or not.
  for (const path of ['1', '2', '3'])
    expect((await stored())!.content).toContain(`<img src="https://else.example/${path}">`)

  // This time no embeddedType is set. The pasted picture becomes a link then, which takes its
  // words from the alternative text.
  await openPage({})
  await open({ setFocusOnStart: true })
  await paste({ 'text/html': '<p>b <img src="https://else.example/4" alt="Quay"></p>' })
  expect((await stored())!.content).toBe(
    '<p>b <a href="https://else.example/4" target="_blank" rel="noopener noreferrer">Quay</a></p>',
  )
})

test('a picture in a line stands there alone, without the place of a missing one beside it', async () => {
  // The picture lies in the address itself, so no request can delay it or fail.
  const dot = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
  await open({ content: `<p><img src="${dot}"></p>`, setFocusOnStart: true })
  await expect.poll(() => page.locator('.ProseMirror img[src]').count()).toBe(1)
  // The line stays lower than 50 pixels as long as nothing but the tiny picture stands in it.
  expect((await page.locator('.ProseMirror p').first().boundingBox())!.height).toBeLessThan(50)
})

test('a chosen picture that readers could not see stays out of the text, and is no document instead', async () => {
  await page.evaluate(() => {
    // Functions can't be passed from the test into the page, so this setting is made there, before
    // the editor starts.
    window.settings.takeOtherFiles = ([file]: File[]) => window.told.push(`taken ${file!.name}`)
    window.pictureStore.addChannelDocumentOnBrowser = (_channelId: string, { name }: File) => ({
      done: Promise.resolve({ galleryId: name }),
    })
  })
  await open({ embeddedType: 'embedded-type-channel', channelId: 'C7', setFocusOnStart: true })
  const file = (type: string) => ({
    name: type.replace('+xml', ''),
    mimeType: `image/${type}`,
    buffer: Buffer.from('x'),
  })
  // Of the five files webp is stored as a picture and pdf is handed on as another file. The other
  // three appear in neither place.
  await page.locator('input[type=file]').setInputFiles(['heic', 'tiff', 'svg+xml', 'webp', 'pdf'].map(file))
  await expect.poll(stored).toMatchObject({ embeddedGalleryIds: ['webp'] })
  expect(await page.evaluate(() => window.told.filter((word: string) => word.startsWith('taken')))).toEqual([
    'taken pdf',
  ])
})

test('a picture of a pasted text is stored, be it as small as a QR code or an address that the browser has given it, as Safari does', async () => {
  const source = await page.evaluate(() => {
    // The size becomes the id, so the ids in the text tell which of the pictures have been stored.
    window.pictureStore.addChannelDocumentOnBrowser = (_channelId: string, { size }: File) => ({
      done: Promise.resolve({ galleryId: `Size${size}` }),
    })
    // Such an address is valid in this page alone. In a stored text it would lead nowhere, so its
    // three bytes have to be uploaded.
    return URL.createObjectURL(new Blob(['abc'], { type: 'image/webp' }))
  })
  await open({ embeddedType: 'embedded-type-channel', channelId: 'C7', setFocusOnStart: true })
  // Four signs of base64 stand for three bytes, so these 400 make 300, and the expected id is
  // Size300.
  const code = `data:image/png;base64,${'A'.repeat(400)}`
  const drawing = `${code.replace('png', 'svg+xml')}AAAA` // readers would see an empty place
  await paste({ 'text/html': `<p>a</p><img src="${source}"><img src="${drawing}"><img src="${code}">` })
  // The drawing would have had 303 bytes. Its id is missing from the list, so it was never put
  // into the text as a stored picture.
  await expect.poll(stored).toMatchObject({ embeddedGalleryIds: ['Size3', 'Size300'] })
})

test('a picture copied from another channel is stored anew for this one', async () => {
  // The picture of the other channel has to be fetched before it can be uploaded again. This
  // answers for it.
  await page.route('**/article/gallery/*', (route) =>
    route.fulfill({ path: 'backend/document/demo/files/quay.jpg', headers: { 'access-control-allow-origin': '*' } }),
  )
  await page.evaluate(() => {
    window.pictureStore.addChannelDocumentOnBrowser = (channelId: string) => ({
      done: Promise.resolve({ galleryId: `${channelId}Copy` }),
    })
  })
  const figure = (galleryId: string, channelId: string) =>
    `<figure class="image">{###-galleryId-${galleryId} channelId-${channelId}-###}</figure>`
  // Own belongs to C7, the channel of this editor, and Other to C1.
  const content = `<p>a</p>${figure('Own', 'C7')}${figure('Other', 'C1')}<p>b</p>`
  await open({ embeddedType: 'embedded-type-channel', channelId: 'C7', content, setFocusOnStart: true })
  // These keys use the real clipboard, so the pictures take the same way as in a copy made by
  // hand.
  for (const key of ['Control+a', 'Control+x', 'Control+v']) await page.keyboard.press(key)
  // Own keeps its id, as it is in the right channel already. Other has got a new id and the
  // channel C7, and both stand where they stood.
  await expect.poll(stored).toMatchObject({
    content: `<p>a</p>${figure('Own', 'C7')}${figure('C7Copy', 'C7')}<p>b</p>`,
    embeddedGalleryIds: ['Own', 'C7Copy'],
  })
})

test('Enter sends, with the last words first', async () => {
  await open({ disableEnter: true, showToolbar: false, withoutBorders: true, setFocusOnStart: true })
  // Reads the text without flush, so the key that sends has to hand over the last words itself.
  // The count shows that it was told once for each sending.
  const text = () =>
    page.evaluate(() => [window.state.text?.content, window.told.filter((name: string) => name === 'enter').length])
  await page.keyboard.type('a')
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('b')
  await page.keyboard.press('Enter')
  await expect.poll(text).toEqual(['<p>a<br>b</p>', 1])
  // With the tools shown Enter makes a new paragraph again, and Control+Enter sends. That is why c
  // stands in a paragraph of its own and the count rises to 2.
  await setText({ showToolbar: true })
  await page.keyboard.press('Enter')
  await page.keyboard.type('c')
  await page.keyboard.press('Control+Enter')
  await expect.poll(text).toEqual(['<p>a<br>b</p><p>c</p>', 2])
})

test('where Enter sends, an empty line ends a list', async () => {
  await open({ disableEnter: true, showToolbar: false, setFocusOnStart: true })
  // Where Enter sends, Shift+Enter is left for new lines. A dash begins the next point and a line
  // without a sign stays in its point. The first empty line ends the list; the later one, outside
  // of a list, is just a line break.
  for (const line of ['- a', 'more', '- b', '', 'c', '', 'd']) {
    await page.keyboard.type(line)
    await page.keyboard.press('Shift+Enter')
  }
  expect((await stored()).content).toBe('<ul><li>a<br>more</li><li>b</li></ul><p>c<br><br>d<br></p>')
})

test('a text that goes on below a list ends with its last words', async () => {
  await open({ showTitleInEditor: true, setFocusOnStart: true })
  // Title goes into the field of its own. The empty line below One is kept with a blank, while the
  // one below b is used up in ending the list.
  await page.keyboard.type('Title\nOne\n\ntwo\n- a\n- b\n\nlast')
  const content = '<p>One</p><p>&nbsp;</p><p>two</p><ul><li>a</li><li>b</li></ul><p>last</p>'
  expect((await stored()).content).toBe(content)
  // Taking the last step back and doing it again must give the same text, with the words below the
  // list still there.
  for (const key of ['Control+z', 'Control+y']) await page.keyboard.press(key)
  expect((await stored()).content).toBe(content)
})

test('undoing brings the empty last line back as well', async () => {
  const content = '<p>Where</p><p>&nbsp;</p>'
  await open({ content })
  await page.getByText('Where').click()
  await rendered(page) // by then the browser has told of the cursor
  await page.keyboard.press('Control+Alt+3')
  // The heading is stored without the empty line that followed the paragraph.
  expect((await stored()).content).toBe('<h3>Where</h3>')
  // One step has to restore both, the paragraph and the line that went with the change.
  await page.keyboard.press('Control+z')
  expect((await stored()).content).toBe(content)
})

test('the editor keeps the focus from buttons, not from other fields or from the Tab key', async () => {
  await open({ setFocusOnStart: true, content: 'a', emojiButtonElementId: 'emoji' })
  const hasFocus = () => page.locator('.ProseMirror').evaluate((element) => element === document.activeElement)
  // A field for other words keeps the focus that it was given.
  await page.locator('#other').click()
  expect(await hasFocus()).toBe(false)
  await page.locator('.ProseMirror').click()
  // A focus that isn't visible is what a click with the mouse gives a button. From that one the
  // editor takes the focus back; after the Tab key below it does not.
  await page
    .locator('#app > button')
    .evaluate((button: HTMLElement) => button.focus({ focusVisible: false } as FocusOptions))
  await expect.poll(hasFocus).toBe(true)
  await page.keyboard.press('Tab')
  expect(await hasFocus()).toBe(false)

  // Emojis go where the cursor was. Their code and data came with the first click, from our own origin.
  expect(asked.join()).not.toMatch(/emoji|data-.*json/)
  await page.locator('#emoji').click()
  await page.locator('emoji-picker button[id^="emo-"]').first().click()
  // The editor hasn't got the focus at this moment, but the emoji still goes behind the a.
  await expect.poll(async () => (await stored())?.content, { timeout: 5000 }).toMatch(/^<p>a\p{Emoji}+<\/p>$/u)
  expect(asked.join()).toMatch(/data.*json/)
  // A click into the text closes the emojis.
  await page.locator('.ProseMirror').click()
  await expect.poll(() => page.locator('emoji-picker').count()).toBe(0)
})

test('an emoji follows a draft that nobody has touched since the app started', async () => {
  await open({ content: 'a', emojiButtonElementId: 'emoji' })
  await page.locator('#emoji').click()
  await page.locator('emoji-picker button[id^="emo-"]').first().click()
  // Neither a click nor setFocusOnStart has placed a cursor. The emoji has to go behind the a and
  // not before it.
  await expect.poll(async () => (await stored())?.content, { timeout: 5000 }).toMatch(/^<p>a\p{Emoji}+<\/p>$/u)
})

test('news waits for the emojis to close, by themselves or with their dialog', async () => {
  await open()
  const news = () => page.evaluate(() => window.shownToasts.value.length)
  await page.evaluate(() => window.showToast('info', 'New message'))
  expect(await news()).toBe(1)
  await page.locator('#emoji').click()
  await page.locator('emoji-picker').waitFor()
  // The message isn't lost, it is held back while the emojis are open.
  expect(await news()).toBe(0)
  await page.locator('#emoji').click()
  expect(await news()).toBe(1)

  // The class is the one that Quasar gives to the inside of a dialog, so the root of the page can
  // play that part.
  await page.locator('#app').evaluate((dialog) => dialog.classList.add('q-dialog__inner'))
  await page.locator('#emoji').click()
  await page.locator('emoji-picker').waitFor()
  expect(await news()).toBe(0)
  // The dialog goes away without anybody closing the emojis. The message has to come back all the
  // same, or it would wait forever.
  await page.locator('#app').evaluate((dialog) => dialog.remove())
  await expect.poll(news).toBe(1)
})

test.each(['- ', '[ ] '])('Shift+Tab takes back an indent after "%s", then leaves the list as it is', async (sign) => {
  await open({ setFocusOnStart: true })
  await page.keyboard.type(`${sign}a\nb`)
  // The state before the indent, to which both strokes of Shift+Tab together have to lead back.
  const flat = (await stored()).content
  await page.keyboard.press('Tab')
  expect((await stored()).content).not.toBe(flat)
  await page.keyboard.press('Shift+Tab')
  // The first stroke takes back the indent. This one finds none, so it leaves the list alone and
  // moves the focus out of the text.
  await page.keyboard.press('Shift+Tab')
  expect((await stored()).content).toBe(flat)
  expect(await page.locator('.ProseMirror:focus').count()).toBe(0)
})

test('all tools are at hand by key, and what is typed next goes into the text', async () => {
  await open()
  expect(await page.getByRole('button', { name: 'Insert media' }).count()).toBe(0) // readers would only get a link
  await page.route('https://www.youtube.com/**', (route) => route.fulfill({ body: '' }))
  // The host is added while no editor is shown, so the next one starts with it and offers the tool
  // for media.
  await page.evaluate(() => {
    window.state.isShown = false
    window.BASE_CONFIG.page.videoHosts.push('https://www.youtube.com')
  })
  // The old editor has to be gone, or open would find it and go on too early.
  await page.locator('.ProseMirror').waitFor({ state: 'detached' })
  await open({ setFocusOnStart: true })
  /** The text gets the focus back with the next frame. */
  const backInText = () => page.locator('.ProseMirror:focus').waitFor()
  // Opens a tool by Enter instead of a click. The other keys wait until something in its menu has
  // the focus, as they would go astray before.
  const press = async (tool: string, ...keys: string[]) => {
    await page.getByRole('button', { name: tool, exact: true }).focus()
    await page.keyboard.press('Enter')
    await page.locator('.zv-tool-menu :focus').waitFor()
    for (const key of keys) await page.keyboard.press(key)
  }
  await page.keyboard.type('Plan')
  // Two steps down in the list of styles turn the line into what is stored as an h2.
  await press('Style of the paragraph: Paragraph', 'ArrowDown', 'ArrowDown', 'Enter')
  await backInText()
  await page.keyboard.type(' B, see here')
  // Selects the last word, so the link that follows gets here as its text.
  await page.keyboard.press('Control+Shift+ArrowLeft')
  await rendered(page) // by then the browser has told of the selection
  await press('Link')
  await page.keyboard.type('example.org')
  await page.keyboard.press('Enter')
  await backInText()
  await page.keyboard.type('.')
  await page.keyboard.press('Enter')
  await press('Insert media')
  await page.keyboard.type('https://youtu.be/abc')
  await page.keyboard.press('Enter')
  await backInText()
  await page.keyboard.type('Well?')
  await page.keyboard.press('Enter')
  await press('Insert table', 'ArrowRight', 'ArrowRight', 'ArrowDown', 'Enter')
  await backInText()
  await page.keyboard.type('a')
  await page.keyboard.press('Tab')
  await page.keyboard.type('b')
  // The tools of the table lie on the way from its first cell to the others.
  for (const key of ['Shift+Tab', 'Shift+Tab', 'ArrowRight', 'Enter']) await page.keyboard.press(key)
  await page.locator('.zv-tool-menu :focus').waitFor()
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  await backInText()
  for (const key of ['Shift+Tab', 'Shift+Tab']) await page.keyboard.press(key)
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('Style of the paragraph: Paragraph')
  // The cursor has left the table, and its tools have to go with it.
  await expect.poll(() => page.locator('.zv-object-tools').count()).toBe(0)
  const link = '<a href="https://example.org" target="_blank" rel="noopener noreferrer">here</a>'
  const video = EVERYTHING.find((html) => html.includes('youtu.be'))
  const table = `<tr><td>a</td><td>b</td></tr>${'<tr><td>&nbsp;</td><td>&nbsp;</td></tr>'.repeat(2)}`
  expect((await stored()).content).toBe(
    `<h2>Plan B, see ${link}.</h2>${video}<p>Well?</p><figure class="table"><table><tbody>${table}</tbody></table></figure>`,
  )
  // Escape gives the focus back to the button from which the menu was opened, not to the text.
  await press('Text colour', 'Escape')
  expect(await page.locator(':focus').getAttribute('title')).toBe('Text colour')
})

test('on a dark page chosen colours show as in the finished text, and are stored as they were chosen', async () => {
  const chosen = '<p><span style="background-color: hsl(60, 75%, 60%); color: hsl(0, 0%, 0%);">a</span></p>'
  await open({ content: chosen })
  await page.evaluate(() => document.body.classList.add('body--dark'))
  const shown = await page.locator('.ProseMirror span').evaluate((span) => {
    const { color, backgroundColor } = getComputedStyle(span)
    // The computed colours come as oklch, whose first number is the lightness from 0 to 1. Chosen
    // was black on yellow; the page has to show light words on a dark ground instead, so the first
    // number must be high and the second low.
    return [color, backgroundColor].map((text) => Number(/oklch\(([\d.]+)/.exec(text)![1]))
  })
  expect(shown[0]).toBeGreaterThanOrEqual(0.8)
  expect(shown[1]).toBeLessThan(0.4)
  await touch()
  // The change was made for the eye alone: the stored text still has the two colours as they were
  // chosen.
  expect((await stored()).content).toBe(chosen)
})

test('on a phone every tool is a target for a finger, and pictures get their place, size and caption', async () => {
  await page.context().close()
  await openPage({ viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true })
  const picture = 'http://localhost/service/document/v1/channel/C7/article/gallery/G1'
  await open({
    embeddedType: 'embedded-type-channel',
    content: `<p>a</p><figure class="image"><img src="${picture}" alt="There is none"></figure><p>b</p>`,
  })
  const sizes = await page
    .locator('.zv-tool:visible')
    .evaluateAll((tools) => tools.map((tool) => Math.min(tool.clientWidth, tool.clientHeight)))
  // The shorter side of each tool counts, and the smallest of them must still have 44 pixels.
  expect(Math.min(...sizes)).toBeGreaterThanOrEqual(44)
  // As wide as the screen and no wider, so the page can't be moved sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)
  expect(await page.getByTitle('Insert table').count()).toBe(0)

  await page.locator('.ProseMirror img').tap()
  // Size and place are chosen while the picture itself is selected. The caption comes last, since
  // it takes the cursor with it and the next letters go there.
  for (const tool of ['Half the width', 'Text around it, picture right', 'Caption']) await page.getByTitle(tool).tap()
  await page.keyboard.type('Us')
  const figure = 'class="image image-style-align-right image_resized" style="width: 50%;"'
  expect((await stored()).content).toBe(
    `<p>a</p><figure ${figure}>{###-galleryId-G1 channelId-C7-###}<figcaption>Us</figcaption></figure><p>b</p>`,
  )
  await page.getByTitle('In the line').tap()
  // A line has no place for a caption, so its words follow the picture as text. The width is kept,
  // the side on which the picture stood is not.
  expect((await stored()).content).toBe(
    '<p>a</p><p>{###-galleryId-G1 channelId-C7 class="image_resized" style="width: 50%;"-###}Us</p><p>b</p>',
  )
})

test('the tools of a long table stay in sight while one scrolls through it', async () => {
  const rows = Array.from({ length: 60 }, (_, row) => `<tr><td>Row ${row}</td></tr>`).join('')
  await open({ fullScreenEditor: true, content: `<figure class="table"><table>${rows}</table></figure>` })
  await page.addStyleTag({ content: '#app { height: 400px; overflow: auto }' }) // as in a dialog
  await page.getByText('Row 40').click()
  const tool = page.getByTitle('Table properties')
  // Asks what lies on top at the middle of the button. A button that is scrolled away or covered
  // gives something else, though it still exists.
  const isInSight = () =>
    tool.evaluate((button) => {
      const { x, y, width, height } = button.getBoundingClientRect()
      return button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
  await expect.poll(isInSight).toBe(true)
  // The same button has to be seen at the end of the table too, after the text has moved beneath
  // it.
  await page.getByText('Row 59').scrollIntoViewIfNeeded()
  await expect.poll(isInSight).toBe(true)
})

test('a cursor that goes up in a long text stays below the tools', async () => {
  const lines = Array.from({ length: 40 }, (_, line) => `<p>Line ${line}</p>`).join('')
  await open({ fullScreenEditor: true, showToolbar: true, content: lines })
  await page.addStyleTag({ content: '#app { height: 400px; overflow: auto }' }) // as in a dialog
  const isInSight = () =>
    page.evaluate(() => {
      // The rectangle of the cursor itself. If the tools lay over it, the element found at that
      // point would be one of theirs and have no editor around it.
      const { x, y, height } = getSelection()!.getRangeAt(0).getBoundingClientRect()
      return Boolean(document.elementFromPoint(x, y + height / 2)?.closest('.ProseMirror'))
    })
  await page.evaluate(() => {
    const keepBusy = () => {
      // Holds the page up for 60 milliseconds with an empty loop, as a timer would leave it free
      // to do other work.
      for (const end = Date.now() + 60; Date.now() < end;);
    }
    document.addEventListener('selectionchange', keepBusy, { capture: true }) // a slow device
  })
  await page.locator('.ProseMirror').focus()
  await page.keyboard.press('Control+End')
  // Twenty lines up from the last of forty is far more than the 400 pixels show at once, so the
  // page has to scroll along.
  for (let line = 0; line < 20; line++) await page.keyboard.press('ArrowUp')
  await expect.poll(isInSight).toBe(true)
  await page.keyboard.type('x')
  await page.keyboard.press('Control+End')
  // The x was typed far above. Undoing it brings the cursor back there, and the page has to
  // follow.
  await page.keyboard.press('Control+z')
  await expect.poll(isInSight).toBe(true)
})

test('a text that comes while one reads leaves the page where it is, whatever key was the last', async () => {
  const lines = (word: string) => Array.from({ length: 40 }, (_, line) => `<p>${word} ${line}</p>`).join('')
  await open({ fullScreenEditor: true, showToolbar: true, doOverrideData: true, content: lines('Line') })
  await page.addStyleTag({ content: '#app { height: 400px; overflow: auto }' }) // as in a dialog
  // Selects a word without scrolling. The copying after it is a key that doesn't move the cursor,
  // so it is no reason to bring the cursor into sight.
  await page.getByText('Line 3', { exact: true }).dblclick()
  await page.keyboard.press('Control+c')
  await setText({ content: lines('Zeile') })
  await page.getByText('Zeile 3', { exact: true }).waitFor()
  await rendered(page)
  // A new text could leave the cursor at its end, far below. The page must not run after it.
  expect(await page.locator('#app').evaluate(({ scrollTop }) => scrollTop)).toBe(0)
})

test('the words in an empty text follow the language, for screen readers too', async () => {
  await open({ placeholderTextTranslationKey: 'messages.placeholder.write_a_message' })
  // The language changes while the editor is shown, so its words have to follow without a new
  // start.
  await page.evaluate(() => window.ZvLanguageService.setLanguage('de'))
  const text = page.getByRole('textbox', { name: 'Nachricht schreiben' })
  // The name of the field was found by its role above. This waits for the same words in the text,
  // where they can be seen.
  await text.locator('[data-placeholder="Nachricht schreiben"]').waitFor()
})

test('the editor loads when the first one shows, and fifty pages stay fluent', async () => {
  // The page has loaded by now, but no editor has been shown on it.
  expect(asked.join()).not.toMatch(/EditorSurface/)
  const paragraph = `<p>${'Some <strong>words</strong> of a long document. '.repeat(12)}</p>`
  // Fifty headings, each with six paragraphs of twelve sentences.
  const content = Array.from({ length: 50 }, (_, page) => `<h2>Page ${page}</h2>${paragraph.repeat(6)}`).join('')
  await open({ content, fullScreenEditor: true, setFocusOnStart: true })
  expect(asked.join()).toMatch(/EditorSurface/)
  await page.locator('.ProseMirror:focus').waitFor()
  expect(await page.evaluate(() => scrollY)).toBe(0) // read from its beginning, written on at its end
  // The first keys may bear costs that come once, so they are typed before the measuring begins.
  await page.keyboard.type('warm')
  // The processor's own time: the machine may be busy with other tests.
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const work = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    // The browser gives seconds, and the limit below is in milliseconds.
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const before = await work()
  const words = 'typing goes on and on without a pause'
  await page.keyboard.type(words, { delay: 40 })
  // The average for one key: with the 37 signs of this line the page may work 1850 milliseconds at
  // most.
  expect(((await work()) - before) / words.length).toBeLessThan(50)
  // The speed would mean little if letters were missing, so the end of the line has to be in the
  // stored text.
  expect((await stored()).content).toMatch(/without a pause<\/p>$/)
})
