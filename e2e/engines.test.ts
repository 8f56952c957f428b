// @vitest-environment node
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { postsOfChannel } from '../backend/channel/posts'
import { messagesOf } from '../backend/chat/messages'
import { allEvents } from '../backend/event/events'
import { missingEngines } from '../scripts/setup.mjs'
import { startEngine } from './engines'
import { PASSWORD, useApp } from './support'

const app = useApp()
const missing = missingEngines().names
/**
 * An engine that isn't installed is left out, so its tests don't run at all instead of failing.
 */
const engines = (['Chromium', 'Firefox', 'WebKit'] as const).filter((name) => !missing.includes(name))

describe.each(engines)('%s', (name) => {
  let folder: string
  // One browser serves the tests of an engine, signed in once; they run in order and build on its
  // session. The last test puts another in its place.
  let browser: Awaited<ReturnType<typeof startEngine>>
  const open = (link: string) => browser.open(`${app.origin}/#${link}`)
  // The tests look for English labels. A reset of the app undoes this setting, so it is made
  // before each test, and again where a test goes on as this user after a reset.
  const speakEnglish = () => void (app.tenant().users.get('u1')!.language = 'en')
  beforeEach(speakEnglish)

  // Whoever can't sign in can't do anything else.
  beforeAll(async () => {
    // `beforeAll` runs before the first `beforeEach`, so signing in needs its own call.
    speakEnglish()
    // The browser's profile lies here. A second browser started with the same folder finds what
    // the first has stored.
    folder = await mkdtemp(join(tmpdir(), 'engine-'))
    browser = await startEngine(name, folder)
    await open('/switch')
    await browser.press('button', 'Use your own password')
    await browser.press('button', 'Sign in')
    await browser.press('input[name=username]')
    await browser.type('mara@demo.example')
    await browser.press('input[name=password]')
    await browser.type(`${PASSWORD}\n`)
    await browser.see('[data-ready=home] li', 'Project Harbour')
  })
  afterAll(async () => {
    await browser.close()
    await rm(folder, { recursive: true, maxRetries: 9 }) // the last of its processes may still be writing
  })

  test('a page that was left at once lets the next one start', async () => {
    for (let times = 0; times < 3; times++) {
      await open('/dashboard')
      await browser.see('[data-ready=home] li')
    }
  })

  test('two people talk', async () => {
    await open('/group/messages?groupId=g1')
    await browser.press('[contenteditable=true]', 'Send a message')
    await browser.type('Is anybody there?\n')
    // Looks into the backend: the line break at the end of the typed text has sent it. The answer
    // follows once it is stored, so the order of the two is certain.
    await expect.poll(() => messagesOf(app.tenant(), 'g1').at(-1)!.content).toContain('Is anybody there?')
    await app.cause('act', { action: 'message', userId: 'u4', groupId: 'g1', content: '<p>I am!</p>' })
    await browser.see('.zv-message', 'I am!')
  })

  /** Only WebKit tells the page of this command as it tells of keyboards. */
  test.runIf(name === 'WebKit')('all lines arrive of a text that a keyboard puts in at once', async () => {
    await open('/group/messages?groupId=g1')
    await browser.press('[contenteditable=true]', 'Send a message')
    await browser.type('Bring ')
    // Unlike a typed line break, which sends, those in the inserted text have to become `<br>`:
    // three lines in one message, the first joined to "Bring " and the last to " too".
    await browser.read("String(document.execCommand('insertText', false, 'cups\\nplates\\nforks'))")
    await browser.type(' too\n')
    await expect
      .poll(() => messagesOf(app.tenant(), 'g1').at(-1)!.content)
      .toBe('<p>Bring cups<br>plates<br>forks too</p>')
  })

  test('what is typed while a dialog is open stays out of the message behind it', async () => {
    await open('/group/messages?groupId=g1')
    await browser.press('[contenteditable=true]', 'Send a message')
    await browser.type('Tonight')
    await browser.press('.composer button', 'Attach files')
    // The next key may be pressed once the dialog has the focus. An "x" that went to the message
    // would make it "Tonightx at eight".
    await browser.see('[role=dialog] :focus')
    await browser.type('x')
    await browser.press('[role=dialog] button', 'Close')
    await browser.press('[contenteditable=true]')
    await browser.type(' at eight\n')
    await expect.poll(() => messagesOf(app.tenant(), 'g1').at(-1)!.content).toBe('<p>Tonight at eight</p>')
  })

  test('the first thing that Tab reaches leads past the menus', async () => {
    await open('/dashboard')
    await browser.see('[data-ready=home] li')
    // Tab reaches the link past the menus and Enter follows it. The focus is then on "Start", from
    // where one more Tab has to land in the main part.
    await browser.type('\t\n')
    await expect.poll(() => browser.read('document.activeElement.ariaLabel')).toBe('Start')
    await browser.type('\t')
    await browser.see('main :focus')
  })

  test('Tab leads from the search to the chats below it', async () => {
    await open('/dashboard')
    await browser.see('[data-ready=home] li')
    await browser.press('.recent input')
    await browser.type('\t')
    await browser.see('.zv-row__main:focus')
  })

  /** WebKit goes past entries that a page has made without a press. */
  test('"back" closes a post that a link has opened, and stays in the app', async () => {
    const [post] = postsOfChannel(app.tenant(), 'c1')
    await open(`/content/c1?articleId=${post!.id}`)
    await browser.press('[role=dialog] .zv-dialog__title')
    await browser.back()
    // Counts the main part and open dialogs together: 1 is the page without the post. 2 would mean
    // that the post is still open, 0 that the app was left.
    await expect.poll(() => browser.read("String(document.querySelectorAll('main, [role=dialog]').length)")).toBe('1')
  })

  test('a post that comes in above leaves the one that is being read where it is', async () => {
    await open('/content/c1')
    await expect.poll(() => browser.read("document.querySelector('main').textContent")).toContain('Storm warning')
    // The function goes to the page as source text, so it can use nothing of this module; its
    // argument is written into the call.
    await browser.read(`(${String(readOn)})('Storm warning')`)
    await expect.poll(() => browser.read('document.body.dataset.reads')).toBe('on')
    const read = () => browser.see('main h2', 'Storm warning')
    const before = await read()
    await app.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading: 'Fire drill', content: 'At ten.' })
    // Tells the app that its connection is back, so that it fetches the new post without a reload,
    // which could lose the place.
    await browser.read("String(dispatchEvent(new Event('online')))")
    await expect.poll(() => browser.read("document.querySelector('main').textContent")).toContain('Fire drill')
    expect(await read()).toEqual(before)
  })

  /** WebKit marks nothing in a link. */
  test("the words of a post's heading can be marked on its card", async () => {
    await open('/content/c1')
    const [x, y] = await browser.see('.zv-post-opener')
    await browser.drag([x, y], [x - 340, y]) // from behind the last word to the first
    expect(await browser.read('String(getSelection())')).toMatch(/\w{3}/)
  })

  test('what Tab reaches can be seen as a whole', async () => {
    await open('/dashboard')
    await browser.see('[data-ready=home] li')
    await browser.type('\t\n')
    for (let stop = 0; stop < 20; stop++) {
      await browser.type('\t')
      // Empty means that all of the focused element is in the window. Polling leaves time for
      // scrolling; when it fails, the message has the text of what is hidden.
      await expect.poll(() => browser.read(`(${String(hiddenFocus)})()`)).toBe('')
    }
  })

  test('a long Hebrew message shows its beginning on the start page', async () => {
    await open('/group/messages?groupId=g1')
    // One word marks the beginning, and twenty repetitions of two more make the line too long for
    // its row.
    const content = `<p>ראשון ${'עוד מילה '.repeat(20)}</p>`
    await app.cause('act', { action: 'message', userId: 'u4', groupId: 'g1', content })
    await browser.see('.zv-message', 'ראשון')
    await browser.press('.zv-menu-entry', 'Start')
    await browser.see('.zv-row__text', 'ראשון')
    const shown = `(${String(beginningShows)})('.zv-row__text', 'ראשון')`
    await expect.poll(() => browser.read(shown)).toBe('the beginning, and the end is cut')
  })

  test('a search answers while the keyboard of a phone composes a word with an umlaut', async () => {
    await open('/dashboard')
    await browser.see('[data-ready=home] li', 'Project Harbour')
    await browser.read(`(${String(compose)})('.recent input', 'Zoë')`)
    // No chat fits this name, so the empty list shows that the search has used the text although
    // the composition hasn't ended.
    await expect.poll(() => browser.read("String(document.querySelectorAll('.recent li').length)")).toBe('0')
  })

  test('a row that was dragged stays closed', async () => {
    await open('/app-admin/channels')
    const [x, y] = await browser.see('.zv-admin-row button', 'Press')
    const [, top] = await browser.see('.zv-admin-row button', 'News')
    // A click that still gets through after the drag would change the title, whatever it hits.
    await browser.read("void addEventListener('click', () => (document.title = 'Opened'))")
    await browser.drag([x, y], [x, top - 5])
    await expect.poll(() => browser.read("document.querySelector('.zv-admin-row button').textContent")).toBe('Press')
    expect(await browser.read('document.title')).not.toBe('Opened')
  })

  test('a typed time replaces the one that was there', async () => {
    await open('/group/events?groupId=g1')
    await browser.press('main button', 'New event')
    await browser.press('.q-menu button', 'New event')
    await browser.press('[aria-label="Event title"]')
    await browser.type('Early shift')
    await browser.press('[aria-label="Set start time"] input')
    // Typed over the time that the field already has. The end isn't entered: it has to follow, an
    // hour after the start, 09:30 to 10:30.
    await browser.type('0930a')
    await browser.press('[role=dialog] button', 'Save draft')
    const created = () => allEvents(app.tenant()).find((event) => event.name === 'Early shift')
    await expect.poll(created).toMatchObject({
      selectedDate: { hour: 9, minute: 30 },
      selectedEnd: { hour: 10, minute: 30 },
    })
  })

  test('a post with a bold word', async () => {
    await open('/content/c1')
    await browser.press('main button', 'Make new post')
    await browser.see('.ProseMirror:focus')
    await browser.type('High tide\nStay ')
    await browser.press('.zv-tool', 'Bold')
    await browser.type('away')
    await browser.press('[role=dialog] button', 'Publish')
    await browser.press('[role=alertdialog] button', 'Yes, publish')
    // Undefined until the post is stored; `?? ''` below gives `toContain` a text to look at until
    // then.
    const post = () => postsOfChannel(app.tenant(), 'c1').find(({ languages }) => languages.en?.heading === 'High tide')
    await expect.poll(() => post()?.languages.en?.contentText ?? '').toContain('<p>Stay <strong>away</strong></p>')
  })

  test('a dialog whose code was lost with the connection opens after the reload that the app offers', async () => {
    const chooseDay = async () => {
      await browser.press('main button', 'Send new form')
      await browser.press('main button', 'Select date')
    }
    await open('/instance/t1/list')
    // The page with the list is already open, so what fails is the code of the dialog, which is
    // asked for when the dialog is first needed.
    await app.cause('fail', { match: '/assets/EventAddDate', times: 99 })
    await chooseDay()
    await browser.see('[role=alertdialog]', 'Part of the app is missing')
    // Lifts the failure, but the app still has to be loaded anew before the same steps lead to the
    // dialog.
    await app.cause('reset')
    speakEnglish()
    await browser.press('[role=alertdialog] button', 'Reload app')
    await chooseDay()
    await browser.see('[role=dialog] h1', 'Select date')
  })

  test('the app and its texts come at the next try when they were lost with the connection', async () => {
    const newcomersFolder = await mkdtemp(join(tmpdir(), 'engine-'))
    const newcomer = await startEngine(name, newcomersFolder)
    // A new profile has nothing stored, so all code has to come over the line, and none does.
    await app.cause('fail', { match: '/assets/', times: 999 })
    await newcomer.open(app.origin)
    await newcomer.see('button', 'Try again')
    await app.cause('reset')
    // Now the app itself arrives, and just its English texts fail. The button then shows the key
    // of its text instead of "Sign in".
    await app.cause('fail', { match: '/assets/en', times: 99 })
    await newcomer.press('button', 'Try again')
    await newcomer.see('button', 'common.button.sign_in')
    await app.cause('reset')
    await newcomer.open(app.origin)
    await newcomer.see('button', 'Sign in')
    await newcomer.close()
    await rm(newcomersFolder, { recursive: true, maxRetries: 9 })
  })

  test('what was written is there when the browser has been closed', async () => {
    await open('/group/messages?groupId=g1')
    await browser.press('[contenteditable=true]', 'Send a message')
    await browser.type('To be continued')
    // Closing the browser before this could be too early for the text to be stored.
    await expect.poll(() => browser.read('JSON.stringify(localStorage)')).toContain('To be continued')
    await browser.close()
    // Same folder, so the same stored text. The new browser takes the place of the old one for
    // `afterAll` too, which closes whatever stands here.
    browser = await startEngine(name, folder)
    await open('/group/messages?groupId=g1')
    await browser.see('[contenteditable=true] p', 'To be continued')
  })
})

/**
 * Leaves out `compositionend`: the word is still being composed when the list has to answer. The
 * value is set before the `input` event, as browsers do it.
 */
function compose(selector: string, word: string) {
  const input = document.querySelector<HTMLInputElement>(selector)!
  input.focus()
  input.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  input.dispatchEvent(new CompositionEvent('compositionupdate', { bubbles: true, data: word }))
  input.value = word
  input.dispatchEvent(new InputEvent('input', { bubbles: true, data: word, isComposing: true }))
  return input.value
}

/** Browsers cut a line at the end of the direction that its box has. */
function beginningShows(selector: string, word: string) {
  const box = [...document.querySelectorAll(selector)].find(({ textContent }) => textContent.includes(word))!
  // A range counts characters in a text node, so the node that has the word is looked for first.
  // For a word of five letters at 0, the range spans 0 to 5.
  const text = [...box.childNodes].find(({ textContent }) => textContent!.includes(word))!
  const range = document.createRange()
  const start = text.textContent!.indexOf(word)
  range.setStart(text, start)
  range.setEnd(text, start + word.length)
  const [first, line] = [range.getBoundingClientRect(), box.getBoundingClientRect()]
  // One pixel of tolerance on the right, where fractions of a pixel might decide otherwise.
  const isInside = first.left >= line.left && first.right <= line.right + 1
  // A box that runs from right to left cuts at its left, where Hebrew ends. In one that runs from
  // left to right, the same text would lose its first words.
  const cut = getComputedStyle(box).direction === 'rtl' ? 'end' : 'beginning'
  return `${isInside ? 'the beginning' : 'something else'}, and the ${cut} is cut`
}

/** Scrolls a post to the middle of the window, and says so once its reader has come to rest there. */
function readOn(heading: string) {
  const post = [...document.querySelectorAll('main h2')].find(({ textContent }) => textContent.includes(heading))
  post!.scrollIntoView({ block: 'center' })
  setTimeout(() => (document.body.dataset.reads = 'on'), 300)
  return heading
}

/** What has the keyboard, when a part of it lies beyond the window. */
function hiddenFocus() {
  const element = document.activeElement!
  const { top, bottom, left, right } = element.getBoundingClientRect()
  // Edges that touch those of the window count as inside. In a window 800 high, an element from
  // 790 to 810 gives its text.
  return top >= 0 && bottom <= innerHeight && left >= 0 && right <= innerWidth ? '' : element.textContent
}
