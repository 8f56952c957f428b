// @vitest-environment node
import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { addFile, findFile } from '../backend/document/files'
import { allEvents } from '../backend/event/events'
import { usePlainApp } from './support'

const app = usePlainApp()
// Mara is `u1`, and the tests find her buttons by their English names.
beforeEach(() => void (app.tenant().users.get('u1')!.language = 'en'))

/**
 * Dialogs can lie over each other, and the last in the document is taken. A locator searches anew
 * at each use, so the same call means another dialog once one has opened or closed.
 */
const dialog = (page: Page) => page.getByRole('dialog').last()
/**
 * `exact` keeps 'Save' from also matching 'Save & publish' or 'Save draft'.
 */
const press = (page: Page, name: string | RegExp) => dialog(page).getByRole('button', { name, exact: true }).click()
const popup = (page: Page, text: string) => page.getByRole('alertdialog').filter({ hasText: text })
const isClosed = (page: Page) => expect.poll(() => page.getByRole('dialog').count()).toBe(0)
const card = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const openEvents = async (as: string) => {
  const page = await app.openLink('/group/events?groupId=g1', { as })
  // This event is there from the start, so its card shows that the list has loaded.
  await card(page, 'Team evening').waitFor()
  return page
}
/**
 * Looks into the backend's data, where a second record would show even if the page did not list
 * it.
 */
const eventsNamed = (name: string) => allEvents(app.tenant()).filter((event) => event.name === name)

async function create(page: Page, kind: 'New event' | 'New event poll') {
  await page.getByRole('button', { name: 'New event', exact: true }).click()
  // The button and an entry of its menu have the same name, so the search is confined to the menu.
  await page.locator('.q-menu').getByRole('button', { name: kind, exact: true }).click()
  return dialog(page).getByRole('textbox', { name: 'Event title' })
}

/** Picks days of the next month, where none is over yet. */
async function chooseDays(page: Page, opener: Locator, days: number[]) {
  await opener.click()
  const calendar = page.getByRole('dialog', { name: /^Select/ })
  const now = new Date()
  for (const day of days) {
    // In December the month becomes 12, which `Date` takes for January of the next year. Swedish
    // writes a date as 2031-01-10, the form that `data-day` has.
    const date = new Date(now.getFullYear(), now.getMonth() + 1, day).toLocaleDateString('sv')
    const cell = calendar.locator(`[data-day="${date}"]:enabled`)
    const next = calendar.getByRole('button', { name: 'Next month' })
    await next.waitFor()
    // `count` does not wait, so the button is awaited first as a sign that the calendar is there.
    // The month is turned only if the day can't be chosen in what is shown; for the second day it
    // is usually open already.
    if (!(await cell.count())) await next.click()
    await cell.dblclick() // as many do everywhere: the day stays chosen
  }
  await press(page, 'Done')
  await calendar.waitFor({ state: 'detached' })
}

test('a poll with two dates and a place: nothing typed is lost on the way, and it is published once', async () => {
  const [page, other] = await Promise.all([openEvents('mara'), openEvents('tom')])
  const name = await create(page, 'New event poll')
  await press(page, 'Save & publish')
  await popup(page, 'without name').getByRole('button').click()
  await expect.poll(() => name.evaluate((field) => field === document.activeElement)).toBe(true)
  // The keys go to whatever has the focus, so the title must have got it back after the message
  // was closed.
  await page.keyboard.type('Picnic')
  await press(page, 'Save & publish')
  await popup(page, 'at least two dates').getByRole('button').click()
  await chooseDays(page, dialog(page).getByRole('button', { name: 'Propose date' }), [10, 12])
  await press(page, 'Propose location')
  await page.getByRole('dialog', { name: 'Add location' }).getByRole('textbox').fill('Park')
  await page.keyboard.press('Enter')
  await dialog(page).getByRole('button', { name: 'Park' }).waitFor()

  // The record is saved, its publication isn't: the next try must not make a second one.
  await app.cause('fail', { match: '/publication', status: 500 })
  await press(page, 'Save & publish')
  await popup(page, 'Publish event poll?').getByRole('textbox').fill('Bring food')
  await popup(page, 'Publish event poll?').getByRole('button', { name: 'Yes, publish' }).click()
  await popup(page, 'Event not published').getByRole('button', { name: 'Close' }).click()
  await press(page, 'Save & publish')
  // The message typed at the failed try has to be offered again.
  expect(await popup(page, 'Publish event poll?').getByRole('textbox').inputValue()).toBe('Bring food')
  await popup(page, 'Publish event poll?').getByRole('button', { name: 'Yes, publish' }).click()
  await isClosed(page)
  // Tom's page was open all the time and shows the new event without a reload.
  await card(other, 'Picnic').waitFor()
  expect(eventsNamed('Picnic')).toHaveLength(1)
})

async function edit(page: Page, name: string) {
  await card(page, name).click()
  await press(page, 'Edit')
  const title = dialog(page).getByRole('textbox', { name: 'Event title' })
  await title.waitFor()
  return title
}
/**
 * For a published event Save only opens a question; the changes are sent after its confirmation.
 */
const saveChanges = async (page: Page) => {
  await press(page, 'Save')
  await popup(page, 'Update event?').getByRole('button', { name: 'Save changes' }).click()
}

test('two people edit the same event: whoever is second is asked, keeps what is typed, and may look at it first', async () => {
  app.tenant().users.get('u3')!.language = 'en'
  const [mara, lea] = await Promise.all([openEvents('mara'), openEvents('lea')])
  // Both editors open before anybody saves, so both start from the same state and the second save
  // meets a change.
  const typed = await edit(mara, 'Site visit at quay 4')
  await typed.fill('Visit with the mayor')
  await (await edit(lea, 'Site visit at quay 4')).fill('Visit at seven')
  await saveChanges(lea)

  // The question comes without a press on Save, because Mara has the group on screen and hears of
  // the change at once.
  const news = popup(mara, 'Event was changed by another person!')
  await news.getByText('Brandt').waitFor()
  await news.getByRole('button', { name: 'Cancel' }).click()
  await news.waitFor({ state: 'detached' })
  expect(await typed.inputValue()).toBe('Visit with the mayor')
  // She has been told of the change, so saving meets only the usual question, and her name
  // replaces Lea's.
  await saveChanges(mara)
  await dialog(lea).getByRole('heading', { name: 'Visit with the mayor' }).waitFor()

  // `typed` would also find the field of the next editor, so the first one has to be gone before
  // Edit is pressed again.
  await typed.waitFor({ state: 'detached' })
  await press(mara, 'Edit')
  await typed.waitFor()
  // The change is made on the server in Lea's name, without her page. This time Mara reloads: the
  // editor closes and the name from the server is shown.
  await app.cause('act', { action: 'saveEvent', userId: 'u3', groupId: 'g1', eventId: 'e3', changes: { name: 'Off' } })
  await news.getByRole('button', { name: 'Yes, reload' }).click()
  await typed.waitFor({ state: 'detached' })
  await dialog(mara).getByRole('heading', { name: 'Off' }).waitFor()
})

test('without the group on screen, saving asks before it overwrites what somebody else has changed; votes are no change', async () => {
  const page = await app.openLink('/my-events', { as: 'mara' })
  const typed = await edit(page, 'Team evening')
  await typed.fill('Evening at the beach')
  const [change] = eventsNamed('Team evening')
  // A vote alters the stored event too. The next Save must still bring the usual question, not the
  // one about another person's change.
  await app.cause('act', { action: 'vote', userId: 'u4', groupId: 'g1', eventId: 'e1', dates: [change!.dates[0]!.id] })
  await press(page, 'Save')
  await popup(page, 'Update event poll?').getByRole('button', { name: 'Cancel' }).click()

  const owner = { type: 'event' as const, firstLevelKey: 'g1' }
  // Copies an existing file under a new id into this group, so that the change can name a document
  // that exists. The later properties replace those of the copied file.
  addFile(app.tenant(), { ...findFile(app.tenant(), 'g3', 'ed1')!, galleryId: 'way', groupId: 'g1', owner })
  const changes = { name: 'Evening at the lake', description: 'Bring a coat', documentGalleryIds: ['way'] }
  await app.cause('act', { action: 'saveEvent', userId: 'u3', groupId: 'g1', eventId: 'e1', changes })
  // Here the other person's change is noticed only on saving, unlike in the test with the group on
  // screen.
  await press(page, 'Save')
  await popup(page, 'Event was changed by another person!').getByRole('button', { name: 'Cancel' }).click()
  // Cancel leaves both sides as they are: the typed title in the field and the other version on
  // the server.
  expect([await typed.inputValue(), eventsNamed(changes.name)]).toMatchObject(['Evening at the beach', [changes]])
  await press(page, 'Save')
  await popup(page, 'Update event poll?').getByRole('button', { name: 'Save changes' }).click()
  await typed.waitFor({ state: 'detached' })
  // Only what was changed here is written over: the name comes from this editor, while the
  // description and the document of the other person stay.
  expect(eventsNamed('Evening at the beach')).toMatchObject([{ ...changes, name: 'Evening at the beach' }])
})

test('a new event whose answer is lost on the way, or with the app, is there once after the next try', async () => {
  const page = await openEvents('mara')
  await (await create(page, 'New event')).fill('Tour')
  // A POST reaches the server, but its answer is thrown away, so the event exists while the app
  // takes the saving for failed. Requests of other kinds are aborted without being sent on.
  await page.route('**/service/event/**', async (route) => {
    if (route.request().method() === 'POST') await route.fetch()
    await route.abort()
  })
  await press(page, 'Save draft')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await page.unroute('**/service/event/**')
  expect(eventsNamed('Tour')).toHaveLength(1)
  // A page in the same context shares its storage, so it can find what the first one kept in the
  // browser.
  const again = await page.context().newPage()
  await page.close() // without a question, as when the browser dies
  await again.goto(`${app.origin}/#/group/events?groupId=g1`)
  const title = await create(again, 'New event')
  await expect.poll(() => title.inputValue()).toBe('Tour')
  await title.fill('Long tour')
  await press(again, 'Save draft')
  await isClosed(again)
  // The second save has to reach the record that the lost answer belonged to. 'Tour' is therefore
  // renamed, and no second event stands beside it.
  expect([eventsNamed('Tour').length, eventsNamed('Long tour').length]).toEqual([0, 1])

  // What is typed once the server has the event belongs to that one, not to the next new one.
  await title.waitFor({ state: 'detached' })
  await (await create(again, 'New event')).fill('Talk')
  // Saving works and publishing fails, so from here on the server has the event. 'Long talk' is
  // typed only after that and stays in the browser.
  await app.cause('fail', { match: '/publication', status: 500 })
  await press(again, 'Save & publish')
  await popup(again, 'Publish').getByRole('textbox').fill('Bring a chair')
  await popup(again, 'Publish').getByRole('button', { name: 'Yes, publish' }).click()
  await popup(again, 'Event not published').getByRole('button', { name: 'Close' }).click()
  await title.fill('Long talk')
  const last = await again.context().newPage()
  await again.close()
  await last.goto(`${app.origin}/#/group/events?groupId=g1`)
  expect(await (await create(last, 'New event')).inputValue()).toBe('')
  await last.keyboard.press('Escape')
  await isClosed(last)
  // The card still has the name that the server knows, but its editor brings back the title typed
  // last. The message for the publication comes back in the same way.
  expect(await (await edit(last, 'Talk')).inputValue()).toBe('Long talk')
  await press(last, 'Save & publish')
  expect(await popup(last, 'Publish').getByRole('textbox').inputValue()).toBe('Bring a chair')
})

test('a typed time, then three whole days with a picture that is sent at the second try; both are there after a reload', async () => {
  const page = await openEvents('mara')
  await (await create(page, 'New event')).fill('Camp')
  const time = dialog(page).getByRole('group', { name: 'Set start time' }).getByRole('textbox')
  const typed = () => time.evaluateAll((inputs) => inputs.map((input) => (input as HTMLInputElement).value).join(':'))
  // Playwright's keyboard can't compose text step by step, so this goes through the protocol of
  // the browser's developer tools.
  const keyboard = await page.context().newCDPSession(page)
  /** Some keyboards of phones tell no keys, others compose numbers like words, anew in each field. */
  async function compose(keys: string) {
    // '830' gives '8', then '83', then '0'. The second text replaces the first within one
    // composition, as it grows like a word; the third begins anew, since the minutes have a field
    // of their own.
    for (const text of [keys.slice(0, 1), keys.slice(0, 2), ...keys.slice(2)])
      await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  }
  /** Many take hour and minutes for two fields. */
  async function typeWithTabs(text: string) {
    for (const part of text.split(' ')) {
      await page.keyboard.type(part)
      await page.keyboard.press('Tab')
    }
  }
  // Each row has a way of typing, the keys, and what hour and minutes must show together. Three
  // digits are split after the first, so 930 becomes 9:30. Full-width and Arabic digits have to
  // end up as ordinary ones.
  for (const [enter, keys, shown] of [
    [(text: string) => page.keyboard.type(text), '930', '9:30'],
    [(text: string) => page.keyboard.type(text), '9:45', '9:45'],
    [typeWithTabs, '10 35', '10:35'],
    [(text: string) => Promise.all([...text].map((digit) => page.keyboard.insertText(digit))), '745', '7:45'],
    [compose, '830', '8:30'],
    [compose, '７１５', '7:15'],
    [(text: string) => page.keyboard.insertText(text), '١١:٢٠', '11:20'],
  ] as const) {
    // Each round starts in the hour field, over the time that the round before has left there.
    await time.first().click()
    await enter(keys)
    expect(await typed()).toBe(shown)
  }
  await dialog(page).getByRole('checkbox', { name: 'All day event' }).click()
  const [start, end] = ['start date', 'end date'].map((name) => dialog(page).getByRole('group', { name }))
  await chooseDays(page, start!.getByRole('button'), [10])
  await chooseDays(page, end!.getByRole('button'), [12])
  await press(page, 'Add image')
  // The wait for the file chooser has to begin before the press that opens it, hence both in one
  // `Promise.all`.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Select image file')])
  await chooser.setFiles('backend/document/demo/files/quay.jpg')
  await press(page, 'Done')
  // A `data:` address shows that the preview is drawn from the picture itself, before anything is
  // uploaded.
  await dialog(page).locator('.zv-image img[src^="data:"]').waitFor()

  // The event is saved before its picture is sent, so this failure leaves an event without a
  // picture. The second try has to add the picture and must not create another event.
  await app.cause('fail', { match: 'POST /service/image', status: 500 })
  await press(page, 'Save draft')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await popup(page, 'The event is saved, but without its new picture.').getByRole('button').click()
  await press(page, 'Save draft')
  await isClosed(page)
  expect(eventsNamed('Camp')).toHaveLength(1)

  await page.reload()
  await edit(page, 'Camp')
  await expect.poll(() => dialog(page).locator('.zv-image img').count()).toBe(1)
  // The locators search anew, so they work after the reload as well. The 10th to the 12th are
  // three days, as the first and the last both count.
  expect(await Promise.all([start!, end!].map((box) => box.textContent()))).toEqual([
    expect.stringMatching(/ 10\D/),
    expect.stringMatching(/ 12\D.*3 days/),
  ])
})

test('the price of a published event can still be changed, but never be missing', async () => {
  const page = await openEvents('mara')
  await card(page, 'Harbour tour by boat').click()
  await press(page, 'Edit')
  await press(page, 'Event settings')
  const settings = page.getByRole('dialog', { name: 'Event settings' })
  // The fee can't be switched off for this event any more; only the amount is open to change.
  expect(await settings.getByRole('switch', { name: 'Event with a fee' }).isDisabled()).toBe(true)
  const price = settings.getByRole('textbox', { name: 'Price' })
  await price.fill('')
  // With an empty price, Done must leave the settings open and show the message.
  await press(page, 'Done')
  await settings.getByText('This field must be filled.').waitFor()
  await price.fill('20')
  await press(page, 'Done')
  await settings.waitFor({ state: 'detached' })
  await saveChanges(page)
  // The typed '20' is stored as a number, with the currency kept.
  await expect.poll(() => eventsNamed('Harbour tour by boat')[0]!.price).toEqual({ amount: 20, currency: 'EUR' })
})

test('a time of today that has passed is asked about: nobody could change the event back', async () => {
  const noon = new Date().setHours(12, 0)
  // Moves the server's clock by whole minutes: at 15:30 the difference is -210. The page gets the
  // same noon below, so the result does not depend on the hour at which the test runs.
  await app.cause('clock', { minutes: Math.round((noon - Date.now()) / 60_000) }) // the app goes by the server's time
  const page = await openEvents('mara')
  await page.clock.setFixedTime(noon)
  await (await create(page, 'New event')).fill('Barbecue')
  async function typeTime(index: number, time: string) {
    // Index 0 is the start and 1 the end. The whole time is typed from the hour field on, and the
    // app has to spread it over the fields.
    await dialog(page).getByRole('textbox', { name: 'hour' }).nth(index).click()
    await page.keyboard.type(time)
  }
  await typeTime(0, '7:00am')
  await typeTime(1, '9:00am')
  await press(page, 'Save & publish')
  await popup(page, 'Event already over?').getByRole('button', { name: 'Cancel' }).click()
  // From 7:00am to 9:00pm the event is still going on at noon, so now only the usual question
  // about publishing may come.
  await typeTime(1, '9:00pm')
  await press(page, 'Save & publish')
  await popup(page, 'Publish event?').waitFor()
})

test('several documents that are chosen at once all come to the event', async () => {
  const page = await openEvents('mara')
  await (await create(page, 'New event')).fill('Board meeting')
  await press(page, 'Add document')
  const select = dialog(page).getByRole('button', { name: /^Select file/ })
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), select.click()])
  const names = ['safety-rules.pdf', 'quay.jpg', 'checklist.docx']
  await chooser.setFiles(names.map((name) => `backend/document/demo/files/${name}`))
  for (const name of ['safety-rules', 'checklist']) {
    // The title has to be that of the expected document before Next is pressed, or a press could
    // hit the step before. `quay.jpg` has no step between these two, yet it counts among the three
    // at the end.
    await expect.poll(() => dialog(page).getByRole('textbox').first().inputValue()).toBe(name)
    await press(page, 'Next')
  }
  await dialog(page).getByRole('button', { name: 'Save draft', disabled: false }).click()
  await isClosed(page)
  expect(eventsNamed('Board meeting')[0]!.documentGalleryIds).toHaveLength(3)
})
