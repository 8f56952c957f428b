// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { raiseBadge } from '../backend/notification/badges'
import { PHONE, useApp } from './support'

/**
 * Walks through the event lists in a browser and checks how news is marked, how changes by others
 * arrive and where buttons lead. The tests share one app handle: it opens pages, changes data
 * behind them and gives the tenant that the tests prepare. Small helpers find cards, tabs and
 * buttons by the words that a user reads, so a change counts as arrived once its words are on the
 * screen. Data that a page is to show from the start must be set before it opens.
 */
const app = useApp()

/**
 * The text matches as a part, so "Workshop" finds the longer name as well. Hidden cards are left
 * out, because a wait on a locator fails as soon as two elements match.
 */
const card = (page: Page, name: string) => page.locator('.zv-event', { hasText: name }).filter({ visible: true })
const tab = (page: Page, name: string) => page.locator('.group__tab', { hasText: name })
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * The details are spread last, so a test can replace the user or the group as well.
 */
const act = (action: string, details: object) => app.cause('act', { userId: 'u1', groupId: 'g1', action, ...details })

test('what is new is marked for one look, and what others change follows at once', async () => {
  // The badge has to be there before the page opens: on this card the first look then says
  // "Reminder" instead of "New".
  raiseBadge(app.tenant(), ['u4'], { topType: 'group', topId: 'g1', key: 'eventVoteReminder', id: 'e1' })
  const page = await app.openGroup('g1')
  await tab(page, 'Events').click()
  await card(page, 'Workshop: safe on the water').getByText('New', { exact: true }).waitFor()
  await card(page, 'Team evening').getByText('Reminder', { exact: true }).waitFor()

  // The list stays open during this change. Finding the card by its new name shows that the new
  // data came without a reload.
  await act('saveEvent', { eventId: 'e3', changes: { name: 'Site visit at quay 5' } })
  await card(page, 'Site visit at quay 5').getByText('Updated').waitFor()
  await card(page, 'Workshop').getByText('New', { exact: true }).waitFor() // still the same look

  // Going to another tab ends the look; coming back starts the next one, in which no mark may be
  // left.
  await tab(page, 'Chat').click()
  await page.locator('.connected').waitFor({ state: 'attached' })
  await tab(page, 'Events').click()
  // Without this wait a list that is still empty would pass the count of zero marks below.
  await card(page, 'Site visit at quay 5').waitFor()
  await expect.poll(() => page.locator('.zv-new-mark').count()).toBe(0)

  await press(page, 'Show past events')
  await card(page, 'Kick-off with the suppliers').getByText('You were there').waitFor()
  await press(page, 'Show upcoming events')
  await card(page, 'Site visit at quay 5').waitFor()

  // The group is left while past events are shown. The next visit has to start with the upcoming
  // ones again, or the card below isn't visible.
  await press(page, 'Show past events')
  await press(page, 'To the start page')
  await page.getByRole('button', { name: /^Project Harbour/ }).click()
  await tab(page, 'Events').click()
  await card(page, 'Site visit at quay 5').waitFor()

  // While the past is shown, the changed upcoming event is off the screen, so the tab has to count
  // it as news.
  await press(page, 'Show past events')
  await act('saveEvent', { eventId: 'e3', changes: { name: 'Site visit at quay 6' } })
  await tab(page, 'Events').getByText('1').waitFor() // nobody has seen it yet
  await tab(page, 'Chat').click()
  await tab(page, 'Events').click()
  await card(page, 'Site visit at quay 6').getByText('Updated').waitFor()
})

test('a change by others is mentioned over the list that it is in, not over a dialog', async () => {
  const page = await app.openGroup() // the line on which changes come is there
  await tab(page, 'Events').click()
  const mention = page.getByRole('status').getByText('Events refreshed')
  await card(page, 'Site visit at quay 4').waitFor()
  await act('saveEvent', { eventId: 'e3', changes: { name: 'Site visit at quay 5' } })
  await mention.waitFor()
  // The first mention must be gone before the second change, or the count of zero at the end would
  // find this old one.
  await mention.waitFor({ state: 'detached' })

  await press(page, 'Team evening')
  await page.getByRole('dialog').getByText('Team evening').first().waitFor()
  await act('saveEvent', { eventId: 'e3', changes: { name: 'Site visit at quay 6' } })
  // The new name behind the dialog proves that the change has arrived. Only then does a count of
  // zero mean that the mention was held back, not that it is still to come.
  await card(page, 'Site visit at quay 6').waitFor()
  expect(await mention.count()).toBe(0)
})

test('a link to one event, which a reload opens again, leaves the news of the others to whoever closes it', async () => {
  const page = await app.openLink('/external/calendar?eventId=e4')
  const tour = page.getByRole('dialog').getByText('Harbour tour by boat')
  await tour.waitFor()
  await page.reload()
  await tour.waitFor()
  // Listening starts before the key is pressed, since the request may go out at once and would be
  // missed afterwards.
  const othersAreSeen = page.waitForRequest(/g1\/type\/EVENT_NEW/)
  await page.keyboard.press('Escape')
  await othersAreSeen
  // The request has gone out by now, yet the mark has to stay for the look that has just begun.
  await card(page, 'Workshop: safe on the water').getByText('New', { exact: true }).waitFor()
})

test('only those who may create events have a button for it; all others are led to the owners', async () => {
  const [owner, member] = await Promise.all(
    ['mara', 'tom'].map((as) => app.openLink('/group/events?groupId=g1', { as, ...PHONE })),
  )
  const button = '.zv-create-event > button'
  const top = (part: string) => owner!.locator(part).evaluate((element) => element.getBoundingClientRect().top)
  await owner!.locator(button).click()
  expect(await top('.zv-toasts--bottom')).toBeLessThan(await top(button)) // news ends above it
  // Mara's page is in German here, as this test doesn't change her language; Tom's is in English.
  await owner!.getByRole('button', { name: 'Neue Terminumfrage' }).waitFor()
  const hint = member!.getByText('New events are created by the group admins.') // as the group's settings say
  // The hint has to be there before the buttons are counted, otherwise a page that is still
  // loading would pass as one without a button.
  await hint.getByRole('button').click()
  expect(await member!.locator(button).count()).toBe(0)
  await member!.waitForURL(/group\/members/)
})

test('my events has those of all groups and opens from the menu', async () => {
  const page = await app.openHome()
  await press(page, 'Calendars')
  await press(page, 'My events')
  await card(page, 'Site visit at quay 4').getByText('In group Project Harbour').waitFor()
  await card(page, 'Putting up the info stand').getByText('In group Volunteers').waitFor()
  await card(page, 'Crane training').getByText('Canceled').waitFor()
  const days = await page
    .locator('.my-events time')
    .evaluateAll((all) => all.map((day) => day.getAttribute('datetime')))
  // toSorted makes a copy; sort would reorder the list itself and compare it with itself. Sorting
  // as text gives the order in time as long as the year comes first: 2030-02-09 stands before
  // 2030-02-10.
  expect(days).toEqual(days.toSorted())
})

test('Safari leaves out nothing of a list on paper, however far down it is', async () => {
  const page = await app.openGroup('g1')
  await tab(page, 'Events').click()
  await card(page, 'Opening of quay 4').waitFor()
  await page.emulateMedia({ media: 'print' })
  // Emulating the medium changes the styles but fires no print event, so the test sends it by
  // hand.
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  // This runs inside the page and can't use anything from the test around it.
  const lazy = () =>
    [...document.querySelectorAll('main *')].filter((part) => getComputedStyle(part).contentVisibility !== 'visible')
      .length
  expect(await page.evaluate(lazy)).toBe(0)
  await page.emulateMedia({ media: 'screen' })
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  // The opposite check: after printing, parts are skipped again, so the zero above didn't come
  // from a list that has no such parts.
  expect(await page.evaluate(lazy)).toBeGreaterThan(0)
})
