// @vitest-environment node
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { coveringTexts, xssCheatSheet } from './testdata/xssCheatSheet'
import type {} from './testdata/page'
import { settingsFor } from '@/shell/settings'
import { servePage } from '@/testing/servePage'

/**
 * Requests to this origin are the page's own. The listener in `beforeAll` counts http and ws
 * addresses of other origins as harm.
 */
const ORIGIN = 'http://localhost'
let site: Awaited<ReturnType<typeof servePage>>
let page: Page
/** What hostile texts got done: scripts that ran and outside files that were asked for. */
let harm: string[]

// All tests share one page. The exposed function, the init script and the request listener are
// registered once and outlive each navigation, so `beforeEach` only has to load the address again.
beforeAll(async () => {
  // The button lies above the box for the text, and the box is 300 pixels wide. The test of texts
  // that leave their box relies on both: it probes a point up there and expects that width.
  const body =
    '<button id="other" style="display:block;height:40px">Other</button><div id="app" style="width:300px"></div>'
  // Only a real browser parses hostile markup the way that hostile markup counts on.
  site = await servePage(new URL('testdata/page.ts', import.meta.url), { body })
  ;({ page } = await site.open())
  // The closure reads the variable on each call, so reports go to the array that `beforeEach` has
  // assigned last.
  await page.exposeFunction('harmDone', (what: string) => void harm.push(what))
  // Runs on each load before the page's own scripts. `window.open` only notes the address, so
  // clicks on links don't leave the page. The list is made by the first call: while `opened` is
  // undefined, nothing was opened.
  await page.addInitScript(`window.alert = () => harmDone('script ran')
    window.open = (url) => (window.opened ??= []).push(url)`)
  // The event comes when a request is issued, so an address counts even when a route answers it or
  // the loading fails. Data addresses don't match the pattern and are no harm.
  page.on('request', (request) => {
    if (/^(http|ws)/.test(request.url()) && new URL(request.url()).origin !== ORIGIN)
      harm.push(`asked for ${request.url()}`)
  })
})
afterAll(() => site?.stop())
beforeEach(async () => {
  await page.goto(`${ORIGIN}/`)
  // The element may still be empty, and without any height it would not count as visible. Its
  // presence is enough.
  await page.locator('.zv-user-text').waitFor({ state: 'attached' })
  harm = [] // the former page could report until now
})

/** Whatever a text asks for comes before a picture that is asked for last. */
const settled = () =>
  page.evaluate(
    () => new Promise((done) => Object.assign(new Image(), { onerror: done, src: `/last?${performance.now()}` })),
  )
const shownHtml = () => page.locator('.zv-user-text').innerHTML()

/** Does to every element what a curious user would do. */
const touchEverything = () =>
  page.evaluate(() => {
    // The list is fixed before the loop starts: elements that a click replaces still get their
    // turn, and those that it adds are not visited.
    for (const element of document.querySelectorAll<HTMLElement>('#app *')) {
      for (const type of ['mouseover', 'pointerover', 'dragstart', 'focus'])
        element.dispatchEvent(new Event(type, { bubbles: true }))
      // The dispatched event reaches the handlers of any element; this call moves the real focus
      // as well, where an element can take it.
      element.focus()
      element.click()
    }
  })

// The counter-check for the next test: an empty `harm` there means something only because the same
// texts are seen to do harm here.
test('the hostile texts do harm when nothing stops them', async () => {
  await page.evaluate(
    (texts) => {
      // Script elements inserted this way don't run. What is counted comes from handlers in
      // attributes and from files that the markup asks for.
      for (const text of texts) document.querySelector('#app')!.insertAdjacentHTML('beforeend', text)
    },
    xssCheatSheet.filter((text) => !/frameset|meta|base /i.test(text)),
  )
  await settled()
  expect(harm.length).toBeGreaterThan(10)
})

test('no hostile text runs, loads or leads anywhere bad, whichever way it is shown', async () => {
  for (const text of xssCheatSheet) {
    // Each text is shown as markup, as plain text, in its display form, and shortened. The last
    // way cuts the raw text after 20 characters or 5 lines, so the remains of broken markup must
    // stay harmless too.
    const ways = await page.evaluate(
      async (hostile) => [
        { html: hostile },
        { text: hostile },
        { html: window.doLinkifyHtmlAndReplaceImagePlaceholder(hostile) },
        { html: await window.truncate(hostile, 20, 5, window.showMoreControl(), true, window.showLessControl()) },
      ],
      text,
    )
    for (const way of ways) {
      await page.evaluate((properties) => window.show(properties), way)
      await touchEverything()
      // Joins the addresses that clicks have opened with those that still stand in links. The
      // `href` property gives the resolved address, in which a scheme in mixed case or with line
      // breaks inside is already written plainly, so the pattern below can't be fooled by
      // spelling.
      const links = await page.evaluate(() => [
        ...((window as any).opened ?? []),
        ...Array.from(document.querySelectorAll<HTMLAnchorElement>('#app a[href]'), (link) => link.href),
      ])
      expect(links.filter((link) => !/^(https?|mailto):/.test(link))).toEqual([])
    }
  }
  // Requests may still be on their way after the last text; without this wait `harm` could be
  // compared too early.
  await settled()
  expect(harm).toEqual([])
  // A string given to `toMatch` has only to be contained, so a link into the app may have changed
  // the hash, but not the origin.
  expect(page.url()).toMatch(`${ORIGIN}/`)
}, 60_000)

test('no text leaves its box', async () => {
  for (const html of coveringTexts) {
    await page.evaluate((value) => window.show({ html: value }), html)
    const found = await page.evaluate(() => {
      const { width } = document.querySelector('.zv-user-text')!.getBoundingClientRect()
      // A point is free when the text isn't what a click there would hit. The first point lies
      // above the box, the others lie to the right of it.
      const isFree = ([x, y]: number[]) => !document.elementFromPoint(x!, y!)?.closest('.zv-user-text')
      return {
        width,
        isFree: [
          [10, 20],
          [600, 20],
          [600, 60],
          [1000, 600],
        ].every(isFree),
      }
    })
    // The text is part of the compared object so that a failure shows which one left its box.
    expect({ html, ...found }).toEqual({ html, width: 300, isFree: true })
  }
})

test('what the editor writes stays', async () => {
  const kept = [
    '<p class="notice">a <strong>b</strong> <em>c</em> <u>d</u> <s>e</s> <sub>f</sub> <sup>g</sup> <code>h</code></p>',
    '<h2 style="text-align: center; margin-left: 40px">a</h2>',
    '<span style="color: hsl(0, 75%, 60%); background-color: var(--zvPrimaryColor)">a</span>',
    '<span style="font-family: Georgia, serif; font-size: 18px; color: #f00">a</span>',
    '<ol style="list-style-type: lower-roman" start="3" reversed=""><li>a</li></ol>',
    '<blockquote><p>a</p></blockquote><hr><pre><code class="language-css">a\nb</code></pre>',
    '<figure class="image image-style-side" style="width: 50%"><img src="/a.png" alt="b"><figcaption>c</figcaption></figure>',
    '<figure class="table" style="width: 80%"><table style="border: 1px solid rgb(0, 0, 0)"><tbody><tr><td colspan="2" style="padding: 4px; width: 120px">a</td></tr></tbody></table></figure>',
    '<ul class="todo-list"><li><label><input type="checkbox" checked="" disabled=""><span>a</span></label></li></ul>',
    '{###-galleryId-G1 channelId-C7 class="a"-###}',
  ]
  // The comparison is exact, so the samples are written as the browser serialises them, with empty
  // values for `checked` and `reversed` and with styles joined by a colon or semicolon and one
  // blank. The picture mark at the end stays as text because no `embeddedType` is given.
  for (const html of kept)
    expect(await page.evaluate((value) => window.doLinkifyHtmlAndReplaceImagePlaceholder(value), html)).toBe(html)
})

// The last column lists the words by their right edges, the rightmost first. In the first row the
// Hebrew word begins at the right, the Latin name still reads from left to right, so Miller ends
// further right than Peter, and the exclamation mark comes last, at the left.
test.each([
  ['a paragraph', '<p>שלום <b>Peter</b> Miller!</p>', ['שלום', 'Miller', 'Peter', '!']],
  ['a Latin one that names somebody', '<p>Hello <i>שלום</i> Miller!</p>', ['!', 'Miller', 'שלום', 'Hello']],
  [
    'a point of a Latin list',
    '<ul><li>Bread</li><li>שלום Peter!<ul><li>Milk</li></ul></li></ul>',
    ['שלום', 'Peter', '!'],
  ],
  ['a Latin point of a Hebrew list', '<ol><li>שלום</li><li>Hello Peter!</li></ol>', ['!', 'Peter', 'Hello']],
  ['an address', '<p>כאן: https://example.org/a/ שלום</p>', ['כאן', '/a/', 'https', 'שלום']],
])('%s reads in its own direction', async (_, html, fromRight) => {
  await page.evaluate((value) => window.show({ html: value }), html)
  const places = await page.evaluate(
    (words) =>
      words.map((word) => {
        // Formatting splits a paragraph into several text nodes, so each is searched. A word must
        // lie within one node; when several hold it, the last one counts.
        const walker = document.createTreeWalker(document.querySelector('.zv-user-text')!, NodeFilter.SHOW_TEXT)
        const range = document.createRange()
        while (walker.nextNode()) {
          const at = (walker.currentNode as Text).data.lastIndexOf(word)
          if (at < 0) continue
          range.setStart(walker.currentNode, at)
          range.setEnd(walker.currentNode, at + word.length)
        }
        return { word, right: range.getBoundingClientRect().right }
      }),
    fromRight,
  )
  // Only the order is compared, not the positions, so the result doesn't depend on the widths of a
  // font.
  expect(places.toSorted((a, b) => b.right - a.right).map(({ word }) => word)).toEqual(fromRight)
})

test('lists and quotes have their signs where their words begin', async () => {
  // Makes a list and a quote for each word, first the Hebrew pair, then the Latin one: hence two
  // blocks with their padding on the right and two without.
  const html = ['שלום', 'Hello']
    .map((word) => `<ul><li>${word}</li></ul><blockquote><p>${word}</p></blockquote>`)
    .join('')
  await page.evaluate((value) => window.show({ html: value }), html)
  const blocks = page.locator('.zv-user-text > *')
  const sides = await blocks.evaluateAll((all) =>
    all.map((block) => (parseFloat(getComputedStyle(block).paddingRight) ? 'right' : 'left')),
  )
  expect(sides).toEqual(['right', 'right', 'left', 'left'])
})

test('the numbers of a Hebrew list have room on the right', async () => {
  // Ten points give the last number two digits, which needs more room than the others. Content
  // that ran over the side would make `scrollWidth` larger than `clientWidth`.
  await page.evaluate(() => window.show({ html: `<ol>${'<li>שלום</li>'.repeat(10)}</ol>` }))
  const text = page.locator('.zv-user-text')
  expect(await text.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)
})

test('a video plays in place only when the build names its host', async () => {
  const html =
    '<figure class="media"><div data-oembed-url="https://video.example/1" style="position: relative; height: 0"><iframe src="https://video.example/embed/1" style="position:absolute"></iframe></div></figure>'
  const linked = (text: string) => page.evaluate((value) => window.doLinkifyHtmlAndReplaceImagePlaceholder(value), text)
  expect(await linked(html)).toContain('<a href="https://video.example/1"')
  // Without a usable page address, because it is missing or would run a script, the link leads to
  // the address of the player itself.
  for (const other of ['', 'data-oembed-url="javascript:alert(1)"'])
    expect(await linked(html.replace(/data-oembed-url="[^"]+"/, other))).toContain(
      '<a href="https://video.example/embed/1"',
    )
  // The added host stays in the configuration of this page only until the next test loads it anew.
  const allowed = await page.evaluate((value) => {
    window.BASE_CONFIG.page.videoHosts.push('https://video.example')
    return window.doLinkifyHtmlAndReplaceImagePlaceholder(value)
  }, html)
  // The pattern covers the whole result: the box around the player and the positions that both had
  // in their styles must be gone, while the address of the video's page has moved to the player.
  expect(allowed).toMatch(
    /^<figure class="media"><iframe src="[^"]+" sandbox="[^"]+" allowfullscreen="" data-oembed-url="[^"]+"><\/iframe><\/figure>$/,
  )
})

test('what other hosts have is a link; in posts it shows when somebody wants it, with all else that its host has', async () => {
  // A local picture answers for all these hosts, so the test needs no network. The requests are
  // still reported, and `harm` serves here as the list of what was asked for.
  await page.route(/\.example\//, (route) => route.fulfill({ path: 'backend/document/demo/files/quay.jpg' }))
  const html = `<p><img src="https://one.example/1.png" alt="Quay"> <a href="https://else.example/"><img src="//one.example/2.png"></a></p>
    <img src="https://two.example/3.png"><figure class="media"><div data-oembed-url="https://video.example/1">
    <iframe src="https://video.example/embed/1"></iframe></div></figure>`
  await page.evaluate(() => window.BASE_CONFIG.page.videoHosts.push('https://video.example'))
  const show = async (more = {}) => {
    // Another text comes first so that the same markup is drawn anew instead of being left as it
    // stands.
    await page.evaluate((values) => window.show(values), { html: '<b>other</b>' })
    await page.evaluate((values) => window.show(values), { html, ...more })
  }
  const links = () =>
    page.locator('#app a').evaluateAll((all) => all.map((each) => [each.textContent, each.getAttribute('href')]))
  // Pairs of words and address. A picture gives its `alt`, or else a general label, which appears
  // here as its key. The second picture stands in a link already, so its name keeps that link's
  // address. A player is named by its video's page.
  const plain = [
    ['Quay', 'https://one.example/1.png'],
    ['common.label.image', 'https://else.example/'],
    ['common.label.image', 'https://two.example/3.png'],
    ['https://video.example/1', 'https://video.example/1'],
  ]
  await show()
  expect(await links()).toEqual(plain)
  await show({ offersOutsideMedia: true })
  // The locator searches again on each use, so the same constant later counts the buttons that are
  // left.
  const waiting = page.locator('#app').getByRole('button')
  expect(await waiting.count()).toBe(4)
  await settled()
  expect(harm).toEqual([])

  await waiting.nth(1).click() // in a link, which stays closed
  // Both pictures of this host appear after one click, each when it has loaded, hence the polling.
  // The third has another host and keeps its button.
  await expect.poll(() => page.locator('#app img[src]').count()).toBe(2)
  // The second address has no scheme and takes that of the page, http. The two still belong
  // together, because hosts are compared without their schemes.
  expect(harm.toSorted()).toEqual(['asked for http://one.example/2.png', 'asked for https://one.example/1.png'])
  expect(await page.evaluate(() => (window as any).opened)).toBeUndefined()
  // Two buttons are left, the third picture's and the player's. The keyboard works on the last
  // one.
  await waiting.last().press('Enter')
  await page.locator('#app iframe').waitFor()
  expect(await waiting.count()).toBe(1)

  // It stays shown where the text is drawn anew, but only in posts.
  await show({ offersOutsideMedia: true })
  expect(await waiting.count()).toBe(1)
  // Without the offer even a host that was wanted before gets links again.
  await show()
  expect(await links()).toEqual(plain)
})

test('a picture that its host doesn’t give keeps its place, and can be asked for again', async () => {
  await page.route(/\.example\//, (route) => route.abort())
  const html = '<p>a <img src="https://one.example/1.png" alt="Quay"></p>'
  // Matches the button as well as the picture that may replace it, so the steps below needn't know
  // which of them is there.
  const place = page.locator('#app [role=button], #app img')
  await page.evaluate((value) => window.show({ html: value, offersOutsideMedia: true }), html)
  for (let times = 0; times < 2; times++) {
    // The waiting has to begin before the click, or a quick failure could pass unnoticed. The
    // second round shows that the button still works after the first failure.
    await Promise.all([page.waitForEvent('requestfailed'), place.click()])
    await place.getByText('common.button.show_picture').waitFor()
  }
  // Where the text is drawn anew, it is asked for at once.
  await page.evaluate((value) => window.show({ html: `${value}b`, offersOutsideMedia: true }), html)
  // The host is already wanted, so no button comes back. The picture that failed remains without
  // its address and still has to take up room.
  await page.locator('#app img:not([src])').waitFor({ state: 'attached' })
  expect((await place.boundingBox())!.height).toBeGreaterThan(50)
})

test('long and deeply nested texts show quickly', async () => {
  const length = 100_000
  // Each text strains something else. In `spreading` 300 open elements, all different by their
  // `lang`, would be opened again by the parser in each of 20,000 paragraphs: 6,000,000 elements
  // from about 80,000 characters of paragraphs.
  const texts = {
    words: 'some words and www.example.org '.repeat(length / 31),
    lines: '\n'.repeat(length),
    oneWord: 'a.'.repeat(length / 2),
    addresses: 'http://'.repeat(length / 7),
    atSigns: 'a@'.repeat(length / 2),
    nested: '<div>'.repeat(length / 5),
    spreading: `<div>${Array.from({ length: 300 }, (_, index) => `<b lang="${index}">`).join('')}</div>${'<p>x'.repeat(length / 5)}`,
    elements: '<b>a</b>'.repeat(length / 8),
    brokenTags: '<a href="'.repeat(length / 9),
    styles: `<p style="${'color:rgb(1,'.repeat(length / 12)}">a</p>`,
  }
  const times: Record<string, number> = {}
  for (const [name, html] of Object.entries(texts)) {
    // The clock runs inside the page and only around the call, so handing over the long text isn't
    // counted.
    times[name] = await page.evaluate((value) => {
      const start = performance.now()
      window.doLinkifyHtmlAndReplaceImagePlaceholder(value)
      return performance.now() - start
    }, html)
  }
  // Most take under 50 ms on a quiet machine. What grows with the square of the length takes many seconds.
  expect(Object.entries(times).filter(([, time]) => time > 1500)).toEqual([])
})

test.each([
  ['text', '\u0301'],
  ['html', '&#x301;'],
])('accents without end on one letter, which take browsers half a minute, do not show: %s', async (kind, accent) => {
  await page.evaluate((shown) => window.show(shown), { [kind]: `Ame\u0301lie e${accent.repeat(3000)} end` })
  await page.getByText('end').waitFor()
  // Of 3,000 accents 20 stay, and the words behind them still show. The single accent in the name
  // is untouched. As the second row writes accents as character references, the limit has to hold
  // for what they stand for.
  expect(await page.locator('.zv-user-text').textContent()).toBe(`Ame\u0301lie e${'\u0301'.repeat(20)} end`)
})

test('links open as their address asks, whatever their writer chose', async () => {
  const host = settingsFor('tellimora', 'browser').settings.webappHostname
  // Holds what must not become a link, such as the missing blank in "done.It", and links whose
  // `target` contradicts their address. One foreign address carries the app's own host behind its
  // hash, which must not make it count as the app's.
  const html = `It is done.It works. See www.example.org/a%20b or Jo.Brandt_extern@example.org
    <a href="https://evil.example/#https://${host}" target="_self" class="x">a</a>
    <a href="https://${host}/#/legal/terms" target="_blank">b</a><a href="tel:+49123">c</a>
    <a href="#_ftn1">[1]</a>`
  await page.evaluate((value) => window.show({ html: value }), html)
  const links = page.locator('#app a')
  // The attributes are read as written; the `href` property would turn the short `#/legal/terms`
  // into a whole address.
  const attributes = await links.evaluateAll((all) =>
    all.map((link) => [link.getAttribute('href'), link.getAttribute('target')]),
  )
  expect(attributes).toEqual([
    ['https://www.example.org/a%20b', '_blank'],
    ['mailto:Jo.Brandt_extern@example.org', '_blank'],
    [`https://evil.example/#https://${host}`, '_blank'],
    ['#/legal/terms', '_self'],
    ['tel:+49123', null],
    [null, null],
  ])
  // The first three go through the recorded `window.open`; the fourth stays in the page and
  // changes its hash, which the last line checks.
  for (const index of [0, 1, 2, 3]) await links.nth(index).click()
  expect(await page.evaluate(() => (window as any).opened)).toEqual([
    'https://www.example.org/a%20b',
    'mailto:Jo.Brandt_extern@example.org',
    `https://evil.example/#https://${host}`,
  ])
  expect(page.url()).toBe(`${ORIGIN}/#/legal/terms`)
})

test('pictures and the controls of shortened texts react, by mouse and by keyboard, and nobody can fake them', async () => {
  await page.evaluate(async () => {
    // Stands in for the service that knows the marks: each `{G1}` takes four characters. The class
    // `fullscreen` and the fixed position must be missing from the picture that is shown.
    window.embeddedImages.findMarks = (text: string) =>
      Array.from(text.matchAll(/\{G1\}/g), ({ index }) => ({
        start: index,
        end: index + 4,
        url: '/G1',
        galleryId: 'G1',
        entityId: 'C7',
        className: 'image fullscreen',
        style: 'width:50%;position:fixed',
      }))
    const html = window.doLinkifyHtmlAndReplaceImagePlaceholder(`<p>a{G1}b</p><p>${'long '.repeat(99)}</p>`, {
      embeddedType: 'channel',
    })
    // Of 250 characters the picture costs 200 and the letters around it 2, so 48 remain for a
    // paragraph of 495. It is cut there, which brings the first control; the second is the suffix.
    window.show({ html: await window.truncate(html, 250, 5, window.showMoreControl(), true, window.showLessControl()) })
  })
  // It can't be loaded here: only its place shows.
  const place = /^<p>a<img class="cur-p image" style="width: 50%" aria-label="[^"]+" role="button" tabindex="0">b/
  await expect.poll(shownHtml).toMatch(place)
  await page.locator('#app img').click()
  await page.locator('#app .articleEnd').first().press('Enter')
  await page.locator('#app .articleEnd').last().click()
  expect(await page.evaluate(() => window.told)).toEqual([['image', 'G1', 'C7'], ['more'], ['less']])

  // A copy of what the page shows is worth nothing in somebody's own text.
  const copy = await shownHtml()
  await page.evaluate((html) => window.show({ html }), copy)
  expect(await page.locator('#app [role=button]').count()).toBe(0)
})

test('texts are cut without breaking their markup', async () => {
  const row = '<tr><td><p>a</p></td><td><p>b</p></td></tr>'
  // The indicator is an ellipsis and the suffix a bar, so each expected text ends with the bar. In
  // the second case the limit is 4: "a " takes 2 and leaves 2 for "long", of which "lo" stays. A
  // picture costs 200, so after "ab" the 198 that are left don't suffice and it goes as a whole.
  const cases: [html: string, maxLength: number, maxLines: number, expected: string][] = [
    ['<p>short</p>', 5, 1, '<p>short</p>|'],
    ['<p>a <b>long</b> text</p><p>b</p>', 4, 9, '<p>a <b>lo…</b></p>|'],
    ['<p>one</p>\n<ul><li>two</li><li>three</li></ul>', 99, 2, '<p>one</p>\n<ul><li>two…</li></ul>|'],
    ['one<br><br>three', 99, 2, 'one…|'],
    ['<p><br><br>three</p><p>four</p>', 99, 3, '<p><br><br>three…</p>|'],
    ['<a href="#/x">a link</a> text', 3, 9, '<a href="#/x">a l</a>…|'],
    ['<table><tr><td>12345</td></tr></table>', 3, 9, '<table><tbody><tr><td>123…</td></tr></tbody></table>…|'],
    [
      `<table><tbody>${row}${row}</tbody></table>`,
      99,
      1,
      `<table><tbody>${row.replace('b</p>', 'b…</p>')}</tbody></table>…|`,
    ],
    // Prices that are all there don't seem to go on.
    [`<table><tbody>${row}</tbody></table>\n<p>c</p>`, 99, 1, `<table><tbody>${row}</tbody></table>…|`],
    // What was pasted from a mail often stands in a few large cells.
    [
      '<table><tbody><tr><td><p>a</p></td><td><p>b</p><p>c</p><p>d</p></td></tr></tbody></table>',
      99,
      2,
      '<table><tbody><tr><td><p>a</p></td><td><p>b</p><p>c…</p></td></tr></tbody></table>…|',
    ],
    ['<p>ab<img src="/a.png">c</p>', 200, 9, '<p>ab…</p>|'],
    ['a😀b', 2, 9, 'a…|'],
    ['<p>text</p>', 0, 9, '…|'],
  ]
  for (const [html, maxLength, maxLines, expected] of cases) {
    const cut = await page.evaluate((values) => window.truncate(...values, '…', true, '|'), [html, maxLength, maxLines])
    expect(cut).toBe(expected)
  }
})

test('what a shortened text leaves out is not loaded', async () => {
  await page.evaluate(async () => {
    // The paragraph has 126 characters and the limit is 50, so the cut falls before the picture.
    const text = `<p>${'More to read. '.repeat(9)}</p><p><img src="https://elsewhere.example/picture.png"></p>`
    const html = window.doLinkifyHtmlAndReplaceImagePlaceholder(text)
    window.show({ html: await window.truncate(html, 50, 5, window.showMoreControl()) })
  })
  await page.locator('.articleEnd').waitFor()
  await settled()
  expect(harm).toEqual([])
})

test.each([
  ['text', '\n'],
  ['text', 'http://a.example '],
  ['text', 'word '],
  ['html', '<li>'],
  ['html', '<p>a</p>'],
  ['html', '<'],
])('of a text of 100,000 characters the beginning shows, and more when asked for: %s %j', async (kind, sign) => {
  const text = sign.repeat(100_000 / sign.length)
  await page.evaluate((shown) => window.show({ ...shown, isOneOfMany: true }), { [kind]: text })
  const size = async () => (await shownHtml()).length
  const more = page.locator('.articleEnd')
  await more.waitFor()
  const atFirst = await size()
  // Counts elements, not letters: 100,000 characters can be 25,000 list items, and it is those
  // that take the browser's time.
  expect(await page.locator('.zv-user-text *').count()).toBeLessThan(1200)
  await more.click()
  await expect.poll(size).toBeGreaterThan(atFirst * 1.5)
  // A text of 4,200 characters fits as a whole, so the control has to go away with the long text.
  await page.evaluate((shown) => window.show(shown), { text: 'A usual text. '.repeat(300) })
  await more.waitFor({ state: 'detached' })
})

test('on paper a handbook has its end', async () => {
  await page.evaluate((html) => window.show({ html }), `${'<p>Wash your hands.</p>'.repeat(5000)}<p>The end</p>`)
  await page.locator('.articleEnd').waitFor()
  // Changes the state of the page while the text is on it: the shortened text has to react without
  // being shown again.
  await page.evaluate(() => (window.isPrinting.value = true))
  await page.getByText('The end').waitFor()
  expect(await page.locator('.articleEnd').count()).toBe(0)
})

test.each([
  ['a plan for a month', `<table>${`<tr>${'<td><p>06:00</p></td>'.repeat(4)}</tr>`.repeat(31)}</table>`],
  ['an agenda', '<p>10:30 The next point</p>'.repeat(100)],
  ['one as a list', `<ul>${'<li>10:30 The next point</li>'.repeat(100)}</ul>`],
])('of many texts on a screen, those that people write show whole: %s', async (_, html) => {
  // The last paragraph proves that nothing was cut. The plan alone has 124 cells, so the limit for
  // one of many texts must leave room for that.
  await page.evaluate((text) => window.show({ html: text, isOneOfMany: true }), `${html}<p>The end</p>`)
  await page.getByText('The end').waitFor()
  expect(await page.locator('.articleEnd').count()).toBe(0)
})

test('holding a link down offers what can be done with it and does not open it', async () => {
  await page.evaluate(() => window.show({ text: 'www.example.org' }))
  // The button of the mouse stays down for 700 milliseconds, long enough to count as holding.
  // Letting go still makes a click, which must not open the link.
  await page.locator('#app a').click({ delay: 700 })
  expect(await page.evaluate(() => window.sheets.length)).toBe(1)
  expect(await page.evaluate(() => (window as any).opened)).toBeUndefined()
})

test('on a dark page every chosen colour can be read, and follows a change to a light one', async () => {
  const steps = ['00', '80', 'ff']
  const colors = steps.flatMap((r) => steps.flatMap((g) => steps.map((b) => `#${r}${g}${b}`)))
  // Each of the 27 colours is tried as text, as background and as text on each of the 27: 27 × 29
  // = 783 samples.
  const pairs = colors.flatMap((color) => [
    `color: ${color}`,
    `background-color: ${color}`,
    ...colors.map((fill) => `color: ${color}; background-color: ${fill}`),
  ])
  const html = pairs.map((style) => `<span style="${style}">a</span>`).join(' ') + '<p class="notice">a</p>'
  await page.evaluate((value) => window.show({ html: value }), html)
  /** Of each text to what lies behind it. */
  const worst = () =>
    page.evaluate(() => {
      const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
      // Paints the layers over each other on one pixel and reads the mixed colour, so a
      // transparent background yields that of the page. The result runs from 0 for black to 1 for
      // white.
      const luminance = (...layers: string[]) => {
        for (const layer of layers) {
          canvas.fillStyle = layer
          canvas.fillRect(0, 0, 1, 1)
        }
        const [r, g, b] = Array.from(canvas.getImageData(0, 0, 1, 1).data, (channel) => {
          const c = channel / 255
          return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
        })
        return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!
      }
      const page = getComputedStyle(document.body).backgroundColor
      const contrasts = Array.from(document.querySelectorAll('.zv-user-text :is(span, .notice)'), (element) => {
        const { color, backgroundColor } = getComputedStyle(element)
        const [dark, light] = [luminance(color), luminance(page, backgroundColor)].toSorted((a, b) => a - b)
        // The usual contrast ratio, lighter to darker: 1 for equal colours, 21 for white and
        // black.
        return (light! + 0.05) / (dark! + 0.05)
      })
      return { contrast: Math.min(...contrasts), count: contrasts.length }
    })
  expect((await worst()).contrast).toBeLessThan(1.1) // white on white is what somebody has chosen
  // Only the class changes, the text isn't drawn again, so the style sheet alone has to adapt the
  // colours.
  await page.evaluate(() => document.body.classList.add('body--dark'))
  const { contrast, count } = await worst()
  // The smallest of no values would be Infinity and pass the next check, so the number of measured
  // elements is checked first: the samples and the notice.
  expect(count).toBe(pairs.length + 1)
  expect(contrast).toBeGreaterThan(4.5)
  await page.evaluate(() => document.body.classList.remove('body--dark'))
  expect((await worst()).contrast).toBeLessThan(1.1)
})
