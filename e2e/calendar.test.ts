// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { calendarsOf } from '../backend/calendar/calendarService'
import { settingsOf } from '../backend/user/settings'
import { PHONE, rendered, useApp } from './support'

/**
 * Most tests prepare entries through calendarsOf(app.tenant()) before a page opens, or change them
 * afterwards to see whether the page notices. As pages don't look at the clock or the backend at
 * every moment, a visibilitychange event sent by hand stands for somebody coming back to the tab.
 */
const app = useApp()
// The buttons are found by their English names, and one test below switches this user to German.
beforeEach(() => void (app.tenant().users.get('u3')!.language = 'en'))

/**
 * Dialogs open on top of each other, and the last one is in front. After closing one, wait until
 * it is gone, or the next press can still land in it.
 */
const dialog = (page: Page) => page.getByRole('dialog').last()
const press = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true }).click()
const day = (page: Page, date: string) => page.locator(`.zv-month-view [data-day="${date}"]`)
/**
 * Reads the backend anew at each call, so that a poll sees an edit arrive.
 */
const festivals = () =>
  calendarsOf(app.tenant())
    .get('k1')!
    .entries.filter(({ names }) => names.en === 'Harbour festival')
const festival = () => festivals()[0]

/** What a calendar program reads. */
const fetchFeed = async (url: string) => {
  // This request comes from the test's own process and has none of the browser's cookies: the
  // address alone must do.
  const response = await fetch(url)
  return { status: response.status, text: await response.text() }
}

test('a festival of three days stands on all three, in the list and in the feed, also after an edit', async () => {
  const page = await app.openLink('/calendar/k1', { as: 'lea', timezoneId: 'Europe/Berlin' })
  // Next year's July is ahead on any day: even in December, two months on is only February of that
  // year, so that turning forwards gets there.
  const year = new Date().getFullYear() + 1
  const next = page.locator('main').getByRole('button', { name: 'Next' })
  await next.dblclick() // as fast as people turn the months
  // In Berlin it can be next month already.
  const monthName = await page.evaluate(() => {
    const now = new Date()
    // The first of the month avoids days that the target month lacks, and a month past December
    // rolls over: November is 10, and 12 becomes January of the next year.
    const inTwoMonths = new Date(now.getFullYear(), now.getMonth() + 2)
    return inTwoMonths.toLocaleDateString('en', { month: 'long', year: 'numeric' })
  })
  await page.getByRole('heading', { name: monthName }).waitFor()
  // The 15th shows in its own month only. The first days of July can already stand in the last
  // week of June, and the loop would end too early.
  while (!(await day(page, `${year}-07-15`).isVisible())) await next.click()
  await day(page, `${year}-07-03`).click()
  await page.getByRole('button', { name: 'Add event' }).click()
  await dialog(page).getByRole('textbox', { name: 'Event title' }).fill('Harbour festival')
  await dialog(page).getByRole('checkbox', { name: 'All day event' }).click()
  await dialog(page).getByRole('group', { name: 'end date' }).getByRole('button').click()
  // The month behind has a button for the same date, so the search stays within the dialog for
  // choosing.
  await page
    .getByRole('dialog', { name: /^Select/ })
    .locator(`[data-day="${year}-07-05"]`)
    .click()
  await press(page, 'Done')
  // Nobody notices that one answer was lost, and the entry is there once.
  await page.route('**/k1/entry', async (route) => void (await route.fetch(), await route.abort()), { times: 1 })
  await press(page, 'Save')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // Two here would mean that the repeated request was stored as another entry.
  expect(festivals()).toHaveLength(1)

  const stands = async () => {
    const label = (date: number) => day(page, `${year}-07-0${date}`).getAttribute('aria-label')
    // The days before and after are asked, too, since an end that is off by one would show there.
    const labels = await Promise.all([2, 3, 4, 5, 6].map(label))
    return labels.map((text) => text!.includes('Harbour festival'))
  }
  await expect.poll(stands).toEqual([false, true, true, true, false])
  await page.locator('.zv-month-view__bars').getByText('Harbour festival').first().waitFor()
  const { start, end } = festival()!
  // The end is the midnight after the last day. Berlin is two hours ahead of UTC in July, so the
  // 3rd begins at 22:00 on the 2nd, and the 5th ends at 22:00 on the 5th.
  expect([start, end]).toEqual([`${year}-07-02T22:00:00.000Z`, `${year}-07-05T22:00:00.000Z`])

  await page
    .locator('.zv-pull-up')
    .getByRole('button', { name: /Harbour festival/ })
    .click()
  await page.getByRole('button', { name: 'Menu: Harbour festival' }).click()
  await page.getByRole('button', { name: 'Edit event' }).click()
  await dialog(page).getByText('Occasion').click()
  await press(page, 'Save')
  await expect.poll(() => festival()!.typeId).toBe('k1t2')
  // Only the occasion was changed. A form that took the stored end for the last day itself would
  // make the festival longer with each save.
  expect(festival()).toMatchObject({ start, end })
  await expect.poll(stands).toEqual([false, true, true, true, false])

  await page.getByText('List view').click()
  await page.getByText(`Jul 3, ${year} – Jul 5, ${year} all day`).waitFor()
  const path = 'service/content/v1/calendar/public/ical/appkey/tellimora/tenantkey/tellimora/all.ics?language=en'
  const { text } = await fetchFeed(`${app.origin}/${path}`)
  // The feed has plain dates of the calendar's place, not those of UTC, where the festival starts
  // on the 2nd. DTEND is the first day after it, hence the 6th for a last day on the 5th.
  expect(text).toContain(`DTSTART;VALUE=DATE:${year}0703\r\nDTEND;VALUE=DATE:${year}0706\r\nSUMMARY:Harbour festival`)
})

test('whoever enters something of another month sees it stand there', async () => {
  const page = await app.openLink('/calendar/k1', { as: 'lea' })
  await page.getByRole('button', { name: 'Add event' }).click()
  await dialog(page).getByRole('textbox', { name: 'Event title' }).fill('Harbour festival')
  await dialog(page).getByRole('group', { name: 'date' }).getByRole('button').first().click()
  const choice = page.getByRole('dialog', { name: /^Select/ })
  // Two months on, the date is out of the weeks shown behind the dialog, so that the calendar has
  // to move there by itself after saving.
  for (let month = 0; month < 2; month++) await choice.getByRole('button', { name: 'Next month' }).click()
  // Every month has a 15th, and it is never among the days of a neighbouring month at the edges,
  // so exactly one button matches.
  await choice.locator('[data-day$="-15"]').click()
  await press(page, 'Done')
  await press(page, 'Save')
  await page
    .locator('.zv-pull-up')
    .getByRole('button', { name: /Harbour festival/ })
    .waitFor()
})

test('the entries of a day begin with its first one, however far those of the day before were scrolled', async () => {
  const calendar = calendarsOf(app.tenant()).get('k1')!
  const now = new Date()
  const noon = (date: number) => new Date(now.getFullYear(), now.getMonth(), date, 12).toISOString()
  const lasting = { typeId: 'k1t1', names: { en: 'Works' }, isAllDay: false, start: noon(10), end: noon(20) }
  // All eight last from the 10th to the 20th, so both days picked below have equally long lists. A
  // shorter second list could lose the scroll position by itself.
  calendar.entries = Array.from({ length: 8 }, (_, index) => ({ ...lasting, entryId: `works${index}` }))
  const page = await app.openLink('/calendar/k1', PHONE)
  const pick = (date: number) => page.locator(`.zv-month-view [data-day$="-${date}"]`).tap()
  const content = page.locator('.zv-pull-up__content')
  const scrolled = () => content.evaluate(({ scrollTop }) => scrollTop)
  await pick(15)
  await content.getByRole('button').nth(7).scrollIntoViewIfNeeded()
  // Makes sure that the list was scrolled at all, without which the zero at the end would say
  // nothing.
  expect(await scrolled()).toBeGreaterThan(0)
  await pick(16)
  await expect.poll(scrolled).toBe(0)
})

test('a day tells of the entries that it has no room for, also in a month with more weeks than the one before', async () => {
  const match = { typeId: 'k1t1', names: { en: 'Match' }, isAllDay: false }
  const times = { start: '2027-05-08T10:00:00.000Z', end: '2027-05-08T12:00:00.000Z' }
  // Three entries at the same time, of which the day shows one and counts the others as "+2".
  const entries = [1, 2, 3].map((entryId) => ({ ...match, ...times, entryId: `match${entryId}` }))
  calendarsOf(app.tenant()).get('k1')!.entries = entries
  const page = await app.openLink('/calendar/k1', { as: 'lea', viewport: { width: 1440, height: 900 } })
  // April 2027 begins on a Thursday and takes five weeks, May on a Saturday and takes six. The
  // days get lower by turning the page, and the room for entries has to be measured again.
  await page.clock.setFixedTime('2027-04-10T10:00:00.000Z')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.getByRole('heading', { name: 'April 2027' }).waitFor()
  await page.locator('main').getByRole('button', { name: 'Next month' }).click()
  await day(page, '2027-05-08').locator('[data-text="+2"]').waitFor()
})

test('on paper a month has everything of its days, with the time at which it begins', async () => {
  const now = new Date()
  const at = (date: number, hour: number) => new Date(now.getFullYear(), now.getMonth(), date, hour).toISOString()
  // Shift 0 to 5 take an hour each from 8:00 on. Shift 6 begins at 14:00 and ends ten days later,
  // so it surely crosses into another week and has more than one bar. Shift 7 is for all day.
  calendarsOf(app.tenant()).get('k1')!.entries = Array.from({ length: 8 }, (_, index) => ({
    entryId: `shift${index}`,
    typeId: 'k1t1',
    names: { en: `Shift ${index}` },
    isAllDay: index === 7,
    start: at(10, 8 + index),
    end: at(index === 6 ? 20 : 10, 9 + index),
  }))
  const page = await app.openLink('/calendar/k1', { as: 'lea' })
  const bars = page.locator('.zv-month-view__bars > span')
  await bars.first().waitFor()
  expect((await bars.allInnerTexts()).join()).not.toContain(':00')
  // A browser prints once the listeners of this event are done. The texts are therefore read right
  // after it, without a poll.
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  // Times can have special spaces before AM and PM, which are made plain for comparing.
  const texts = new Set((await bars.allInnerTexts()).map((text) => text.replace(/\s/g, ' ')))
  // Of an entry in several weeks only the first bar tells the time: "starts at 2:00 PM Shift 6",
  // then just "Shift 6".
  expect([...texts].toSorted()).toEqual(
    expect.arrayContaining(['8:00 AM – 9:00 AM Shift 0', 'Shift 7', 'starts at 2:00 PM Shift 6', 'Shift 6']),
  )
  for (const n of [1, 2, 3, 4, 5]) expect([...texts].join()).toContain(`Shift ${n}`)
})

test('on a phone that lies on its side months can be turned quickly, and today comes back into view', async () => {
  app.tenant().users.get('u3')!.language = 'de' // its words are longer
  const page = await app.openLink('/calendar/k1', { as: 'lea', ...PHONE, viewport: { width: 640, height: 360 } })
  const next = page.locator('main').getByRole('button', { name: 'Nächster Monat' })
  await next.tap()
  // Follows without waiting for the first turn to end. Both must count, as the heading is expected
  // two months on.
  await next.tap()
  const now = new Date()
  const later = new Date(now.getFullYear(), now.getMonth() + 2)
  const name = later.toLocaleDateString('de', { month: 'long', year: 'numeric' })
  await expect.poll(() => page.locator('main h2').textContent()).toBe(name)
  await page.getByRole('button', { name: 'heute' }).tap()
  const today = page.locator('.zv-month-view [aria-current=date]')
  const isInView = (element: Element) => {
    const { left, top, bottom } = element.getBoundingClientRect()
    // Asks what lies just inside the upper and the lower edge of the day. Beyond the window that
    // is nothing, and under a bar or panel it is another element, so both points must give the day
    // itself.
    return [top + 1, bottom - 1].every((y) => document.elementFromPoint(left + 5, y) === element)
  }
  await expect.poll(() => today.evaluate(isInView)).toBe(true)
})

test('on a small laptop a double click on a day means that one, though its month moves on for the panel', async () => {
  const page = await app.openLink('/calendar/k1', { viewport: { width: 1093, height: 500 } })
  const day = page.locator('.zv-month-view__week').nth(1).locator('button').first()
  // Measured before the first click, since the panel moves the month up afterwards. Both clicks go
  // to this same point of the screen.
  const { x, y } = (await day.boundingBox())!
  await page.mouse.click(x + 20, y + 30)
  // Only when the week has moved away is something else under the mouse, which is the case to be
  // tested.
  await expect.poll(async () => (await day.boundingBox())!.y).toBeLessThan(y - 50)
  // A click count of two makes this the second half of a double click, though the test has waited
  // in between.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await day.getAttribute('aria-pressed')).toBe('true')
})

test('a calendar that stays open goes along with the time, and its list begins with the latest entries', async () => {
  const page = await app.openLink('/calendar/k1', { as: 'lea' })
  const heading = page.locator('main h2').first()
  await heading.waitFor()
  async function openLaptopIn(month: number) {
    // Every month has a 28th. Months count from zero, so 1 is February and 2 is March, two years
    // ahead of the real clock.
    const later = new Date(new Date().getFullYear() + 2, month, 28)
    await page.clock.setFixedTime(later)
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    const name = later.toLocaleDateString('en', { month: 'long', year: 'numeric' })
    await expect.poll(() => heading.textContent()).toBe(name)
  }
  await openLaptopIn(1)
  await page.locator('[aria-current=date]').click()
  await openLaptopIn(2)
  // Today was picked in February. Nobody has clicked since, so the choice must have moved along
  // with the date.
  expect(await page.locator('[aria-current=date]').getAttribute('aria-pressed')).toBe('true')
  await page.getByText('List view').click()
  const latest = page.locator('main article').last()
  await expect.poll(() => latest.evaluate((card) => card.getBoundingClientRect().top < innerHeight)).toBe(true)
})

test('visitors who come back to the tab of a calendar read what was changed meanwhile', async () => {
  const page = await app.open('#/public/calendar/k1')
  const { entries } = calendarsOf(app.tenant()).get('k1')!
  await page.getByText('List view').click()
  // The old name has to be on the page first. Otherwise the first load could bring the new one,
  // and coming back would prove nothing.
  await page.getByRole('heading', { name: entries[0]!.names.en }).first().waitFor()
  entries[0]!.names = { en: 'Moved to eight' }
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.getByRole('heading', { name: 'Moved to eight' }).waitFor()
})

test('whoever looks without a line for who has what, and when, reads that it may have changed', async () => {
  const page = await app.openLink('/calendar/k1', { as: 'lea' })
  await page.locator('.zv-month-view').waitFor()
  // Set up after the month has loaded, so that it hits the refresh. It fails once, and "Try again"
  // gets an answer.
  await app.cause('fail', { match: 'GET /service/content/v1/calendar', status: 500, times: 1 })
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  const notice = page.getByRole('alert').filter({ hasText: 'Events could not be refreshed' })
  await notice.waitFor()
  // What was read before stays in view beside the notice.
  expect(await page.locator('.zv-month-view').isVisible()).toBe(true)
  await notice.getByText('Try again').click()
  await notice.waitFor({ state: 'detached' })
})

test('the list begins with the exhibition that still runs and what comes next, not with what was over meanwhile', async () => {
  const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
  const entry = (name: string, start: number, end = start) => ({
    entryId: name,
    typeId: 'k1t1',
    names: { en: name },
    isAllDay: true,
    start: inDays(start),
    end: inDays(end),
  })
  calendarsOf(app.tenant()).get('k1')!.entries = [
    entry('Exhibition', -40, 40),
    ...Array.from({ length: 30 }, (_, index) => entry(`Tour ${index}`, index * 3 - 29)),
  ]
  const page = await app.openLink('/calendar/k1', { as: 'lea', ...PHONE })
  await page.getByText('List view').click()
  const seen = () =>
    page
      .locator('main article h2')
      .evaluateAll((titles) =>
        titles.filter((title) => title.getBoundingClientRect().top > 56).map(({ textContent }) => textContent),
      )
  await expect.poll(async () => (await seen()).slice(0, 2)).toEqual(['Exhibition', 'Tour 10'])
})

test('whoever flies west with a calendar open finds the same month and day there', async () => {
  const page = await app.openLink('/calendar/k1', { as: 'lea' })
  const device = await page.context().newCDPSession(page)
  const landIn = async (timezoneId: string) => {
    // The empty id lifts the time zone in force before the new one is set.
    for (const id of ['', timezoneId]) await device.send('Emulation.setTimezoneOverride', { timezoneId: id })
  }
  await landIn('Asia/Tokyo')
  await page.reload()
  await page.locator('[aria-current=date]').click()
  const shown = () =>
    page.locator('main h2, [aria-pressed=true] .zv-month-view__day, .zv-month-view__names').allTextContents()
  const before = await shown()
  // Midnight in Tokyo is still the afternoon of the day before in Berlin. A day or month kept as a
  // moment would slip back by one here.
  await landIn('Europe/Berlin')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  // Nothing may change, so a poll would be content before the page had drawn anything. This waits
  // for the drawing first.
  await rendered(page)
  expect(await shown()).toEqual(before)
  await device.detach()
})

test('a member subscribes on a phone, and a new address ends the old one', async () => {
  const page = await app.openLink('/calendar/k1', PHONE)
  await page.getByRole('button', { name: 'Subscribe to events' }).click()
  const copy = dialog(page).getByRole('button', { name: 'Copy' })
  await expect.poll(() => copy.isEnabled()).toBe(true)
  // Reads the path anew at each call, while the constant below keeps the one from before it is
  // invalidated.
  const address = () => app.origin + settingsOf(app.tenant(), 'u4').feed!.path
  const old = address()
  expect((await fetchFeed(old)).text).toContain('SUMMARY:Weekly meeting')

  await dialog(page).getByRole('switch', { name: 'Events from your organization’s calendars' }).click()
  await press(page, 'Close')
  const question = page.getByText('Discard changes?')
  await question.waitFor()
  await press(page, 'Cancel')
  // The question must be gone before the next press, which would otherwise look for "Save" in it.
  await question.waitFor({ state: 'detached' })
  await press(page, 'Save')
  // Saving changes what the feed contains, but the address stays the same.
  await expect.poll(async () => (await fetchFeed(old)).text).not.toContain('SUMMARY:Weekly meeting')

  await press(page, 'Invalidate old subscription address')
  await page.getByRole('button', { name: 'Yes, invalidate' }).click()
  await expect.poll(async () => (await fetchFeed(old)).status).toBe(404)
  expect((await fetchFeed(address())).status).toBe(200)
})

test('a reader sees the entry of a link, and can change nothing', async () => {
  const entry = calendarsOf(app.tenant())
    .get('k1')!
    .entries.find(({ names }) => names.en === 'First-aid course')!
  const link = `/external/calendar/organisation?calendarId=k1&entryId=${entry.entryId}`
  const page = await app.openLink(link)
  await page
    .locator('.zv-pull-up')
    .getByRole('button', { name: /First-aid course/ })
    .click()
  await page.getByRole('heading', { name: 'First-aid course' }).waitFor()
  // The heading awaited above shows that the entry is drawn, so that a count of zero means the
  // buttons are missing for this reader.
  expect(await page.getByRole('button', { name: /^(Menu: First|Add event)/ }).count()).toBe(0)

  await page.keyboard.press('Escape')
  const picked = page.locator('.zv-month-view [aria-pressed=true]')
  // One month further, the day could still stand in the first week. After two it is out of the
  // page.
  for (const _month of [1, 2]) await page.locator('main').getByRole('button', { name: 'Next' }).click()
  await picked.waitFor({ state: 'detached' })
  // Changing the hash doesn't load the page again: the open calendar itself has to go back to the
  // entry's month.
  await page.evaluate((path) => void (location.hash = path), link)
  await picked.waitFor()

  const gone = page.getByText('Entry does not exist any more')
  // Setting a hash that is already there raises no event. The second round therefore needs the
  // page to have left the address of the deleted entry.
  for (const _time of [1, 2]) {
    await page.evaluate((path) => void (location.hash = path), link.replace(entry.entryId, 'deleted'))
    await gone.waitFor()
    // Nobody closes the notice, it has to go by itself.
    await gone.waitFor({ state: 'detached' })
  }
})
