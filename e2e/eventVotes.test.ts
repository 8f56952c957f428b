// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { allEvents } from '../backend/event/events'
import { drag, PHONE, useApp } from './support'

/**
 * Takes an event poll through its life in the browsers of three users, from voting to the one
 * scheduled event, and checks a vote under a clock that differs from the server's. Each page is
 * opened through openPoll, and the helpers then work on whichever dialog is on top. Results are
 * read both on the pages and in the tenant's data. The order matters in the long test: the counts
 * that Mara sees include the votes that Tom and Jonas have saved before.
 */
const app = useApp()
beforeEach(() => {
  // The helpers look for English words, so the languages are set before a test opens its pages.
  for (const user of app.tenant().users.values()) user.language = 'en'
})

/**
 * Dialogs can lie on top of each other; the last one in the document is the one to be used.
 */
const dialog = (page: Page) => page.getByRole('dialog').last()
const press = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true }).click()
/**
 * An alertdialog has a role of its own, so while a popup is open, dialog(page) still means the
 * dialog beneath it.
 */
const popup = (page: Page, text: string) => page.getByRole('alertdialog').filter({ hasText: text })
const votes = (page: Page) => dialog(page).locator('.zv-own-vote')
const isBack = (page: Page) => dialog(page).getByRole('heading', { name: 'Team evening', level: 2 }).waitFor()

async function openPoll(as: string, opener: string, options = {}) {
  const page = await app.openLink('/group/events?groupId=g1', { as, ...options })
  await page.getByRole('button', { name: 'Team evening', exact: true }).click()
  await press(page, opener)
  await dialog(page).locator('.zv-votes').waitFor()
  return page
}

test('two people vote, by thumb and by keyboard, an owner closes the poll, and all see one scheduled event', async () => {
  // At a width of 360 the table doesn't fit and has to be scrolled sideways.
  const tom = await openPoll('tom', 'Vote', { ...PHONE, viewport: { width: 360, height: 640 } })
  const table = dialog(tom).locator('.zv-votes')
  const scrolled = () => table.evaluate((element) => element.scrollLeft)
  const { y, height } = (await table.boundingBox())!
  // The finger goes from x = 280 to 80, which scrolls the table to the right; the way back from 80
  // to 280 has to end at 0 again.
  await drag(tom, [280, y + height / 2], [-200, 0])
  await expect.poll(scrolled).toBeGreaterThan(50)
  await drag(tom, [80, y + height / 2], [200, 0])
  await expect.poll(scrolled).toBe(0)
  await votes(tom).nth(0).tap()
  await votes(tom).nth(1).dblclick() // a no
  await press(tom, 'Save votes')
  // The first save is stopped by this popup. One more tap on the second vote is enough for the
  // next save to go through.
  await popup(tom, 'Vote for event locations').getByRole('button').click()
  await votes(tom).nth(1).tap()
  await press(tom, 'Save votes')
  await isBack(tom)

  const jonas = await openPoll('jonas', 'View votes')
  // Focus is set once; from there the arrow keys have to move it, so that Space and Enter answer
  // different options.
  await votes(jonas).first().focus()
  for (const key of ['Space', 'ArrowRight', 'ArrowRight', 'Enter']) await jonas.keyboard.press(key)
  await press(jonas, 'Save votes')
  await isBack(jonas)

  const mara = await openPoll('mara', 'Close event poll')
  await expect.poll(() => dialog(mara).locator('.zv-votes__count').allInnerTexts()).toEqual(['3', '2', '4'])
  await dialog(mara).getByRole('radio').nth(2).check()
  await press(mara, 'Save selection')
  // A chosen date isn't enough: the popup asks for a location before the poll can be closed.
  await popup(mara, 'Select event location').getByRole('button').click()
  await dialog(mara).getByRole('radio', { name: 'Strandbar, Hamburg' }).check()
  await press(mara, 'Save selection')
  await popup(mara, 'Close event poll?').getByText('6:00 PM, Strandbar, Hamburg').waitFor()
  await popup(mara, 'Close event poll?').getByRole('button', { name: 'Close event poll' }).click()

  // Tom and Jonas have done nothing since their votes, so their open pages have to learn of the
  // place by themselves.
  for (const page of [mara, tom, jonas]) await dialog(page).getByText('Strandbar, Hamburg').waitFor()
  const events = () => allEvents(app.tenant()).filter(({ name }) => name === 'Team evening')
  // Arrays must have the same length to match, so a second event of this name would fail here.
  await expect.poll(events).toMatchObject([{ state: 'FINALIZED', selectedLocation: 'Strandbar, Hamburg' }])
  await press(mara, 'Edit')
  await press(mara, 'Event settings')
  const settings = mara.getByRole('dialog', { name: 'Event settings' })
  await settings.getByText('Creator votes “Yes” by default').waitFor() // which says nothing of who comes
  await press(mara, 'Cancel')
  // The next press goes to the last dialog, which has to be the one below the settings again.
  await settings.waitFor({ state: 'detached' })
  await press(mara, 'Close')
  await isBack(mara)
  for (const page of [mara, tom, jonas]) {
    await press(page, 'Close')
    await expect.poll(() => page.getByRole('button', { name: 'Team evening', exact: true }).count()).toBe(1)
  }
})

test('on a device whose clock is minutes fast, a vote is open until its end, and what has just come is seconds old', async () => {
  await app.cause('clock', { minutes: -10 })
  const { reminder } = allEvents(app.tenant()).find(({ id }) => id === 'e1')!
  // If the device says 12:10, the server says 12:00 and the vote ends at 12:05: over by the
  // device's clock, open for five more minutes by the server's.
  reminder.voteTimeLimit = new Date(Date.now() - 5 * 60_000).toISOString()
  await openPoll('tom', 'Vote')
  await app.cause('act', { action: 'message', userId: 'u1', groupId: 'g1', content: '<p>On my way</p>' })
  const chat = await app.openGroup('g1')
  // By the device's own clock the message would be ten minutes old.
  await chat.locator('.zv-message', { hasText: 'On my way' }).getByText('a few seconds ago').waitFor()
})
