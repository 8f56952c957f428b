// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { useApp } from './support'

/**
 * Checks what assistive technology is told: the names of buttons and messages, status messages,
 * page titles, headings and required fields. Mostly it asks by role and accessible name, and in
 * one test it reads the browser's own accessibility tree. The tests are independent of each other,
 * and some run in German because of the person who signs in.
 */
const app = useApp()

test('a screen reader tells what the numbers of a chat count, what is a quote, and that an answer has gone out', async () => {
  // Tom's page is open before Lea writes, so the new message and its counts have to arrive while
  // he looks on.
  const tom = await app.openHome()
  const lea = await app.openGroup('r3', { as: 'lea' })
  await lea.getByRole('textbox').last().fill('Soup today')
  await lea.keyboard.press('Enter')

  await tom.getByRole('button', { name: /^Notifications \d+ new$/ }).waitFor()

  // One name carries it all in order: the group, the last message, the members and what is new.
  // Each number must come with a word that says what it counts.
  await tom.getByRole('button', { name: /^M Lindt & L Brandt .* Soup today Members 3 \d+ new$/ }).click()
  await tom.locator('.connected').waitFor({ state: 'attached' })
  await tom
    .getByRole('button', { name: /^Menu: Brandt, Lea/ })
    .last()
    .click()
  await tom.getByRole('button', { name: 'Quote' }).click()
  // Awaited from before the answer is sent, because a status may be gone again soon after. It need
  // only be attached, as it can be meant for screen readers alone.
  const sent = tom.getByRole('status').getByText('Sent').waitFor({ state: 'attached' })
  await tom.getByRole('textbox').last().fill('With bread')
  await tom.keyboard.press('Enter')
  await sent
  await tom.getByRole('article', { name: /Quote: Brandt, Lea Soup today With bread/ }).waitFor()
})

test('the page is called by what it shows, also on the way back', async () => {
  const page = await app.openGroup('g1')
  // Takes off a leading count, so "(3) Project Harbour" is compared as "Project Harbour" and new
  // messages cannot upset the test.
  const title = () => page.title().then((text) => text.replace(/^\(\d+\) /, ''))
  await expect.poll(title).toBe('Project Harbour – Tellimora Demo')
  // Changing the hash stays within the loaded page and adds to its history, which goBack then
  // uses.
  await page.evaluate(() => void (location.hash = '#/my-events'))
  await expect.poll(title).toBe('My events – Tellimora Demo')
  await page.goBack()
  await expect.poll(title).toBe('Project Harbour – Tellimora Demo')
  await app.signOut(page)
  await expect.poll(title).toBe('Start – Tellimora Demo')
})

test('a screen reader finds who may read and write a channel also below the edge of its dialog', async () => {
  const page = await app.openLink('/app-admin/channels', { as: 'mara' })
  await page.getByRole('button', { name: 'Neuigkeiten', exact: true }).click()
  await page
    .getByRole('dialog')
    .getByText(/^Alle in der Organisation/)
    .first()
    .waitFor()

  // getByRole works the roles out from the document. What the browser really hands to screen
  // readers stands only in this tree, which Chromium gives through its developer protocol.
  const cdp = await page.context().newCDPSession(page)
  const buttons = async () => {
    const { nodes } = await cdp.send('Accessibility.getFullAXTree')
    return nodes.filter(({ role }) => role?.value === 'button').map(({ name }) => String(name?.value))
  }
  await expect.poll(buttons).toContain('Alle Nutzer Alle in der Organisation')
  // Read once, as the line above has already waited for the list. Other buttons may be there, too.
  expect(await buttons()).toEqual(
    expect.arrayContaining(['Alle entfernen: Lesen', 'Alle entfernen: Lesen und schreiben (Autoren)']),
  )
})

test('visitors’ pages and forms have one main heading, and no heading skips a level', async () => {
  // The second character of the tag is the level: "H2" gives 2. The levels come in the order of
  // the document.
  const levels = (page: Page) =>
    page
      .locator(':is(h1, h2, h3, h4):visible')
      .evaluateAll((headings) => headings.map(({ tagName }) => Number(tagName[1])))
  const screens = ['start', 'all-articles', 'quiz', 'form/t3', 'form/t3/confirmation', 'form/gone'].map(
    (name) => `public/${name}`,
  )
  for (const screen of [...screens, 'legal/privacy']) {
    const page = await app.open(`#/${screen}`)
    // Reading the levels does not wait, so a heading has to be there first.
    await page.locator('h1:visible').waitFor()
    const found = await levels(page)
    // A soft check notes the failure under the name of the screen and goes on, so one run reports
    // them all.
    expect
      .soft(
        found.filter((level) => level === 1),
        screen,
      )
      .toHaveLength(1)
    // A heading may be at most one level deeper than the one before: 1, 2, 4 reports the 4, while
    // going back up is fine. The first is compared with 0, so it must be an h1.
    expect
      .soft(
        found.filter((level, index) => level > (found[index - 1] ?? 0) + 1),
        screen,
      )
      .toEqual([])
    await page.context().close()
  }
})

test('a field that must be filled says so once, in its label and to screen readers', async () => {
  const page = await app.openLink('/app-admin/links', { as: 'mara' })
  await page.getByRole('button', { name: 'URL-Link hinzufügen' }).click()
  // The exact name shows that the mark is not read out as part of it; that the field is required
  // is told by the attribute alone.
  const title = page.getByRole('dialog').getByRole('textbox', { name: 'Titel', exact: true })
  await title.waitFor()
  expect(await title.getAttribute('aria-required')).toBe('true')
  const label = page.locator('.q-field__label', { hasText: 'Titel' })
  // The mark comes from a style sheet and is not in the text of the label, so it can only be found
  // in the computed style.
  expect(await label.evaluate((element) => getComputedStyle(element, '::after').content)).toContain('(Pflichtfeld)')
})
