// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { findEvent } from '../backend/event/events'
import { PHONE, rendered, useApp } from './support'

const app = useApp()

/**
 * The tests look up this same event as `e4` in the backend's data.
 */
async function openTour(as: string) {
  const page = await app.openLink('/group/events?groupId=g1', { as })
  await page.getByRole('button', { name: 'Harbour tour by boat' }).click()
  return page
}
const ticket = (page: Page) => page.getByRole('img', { name: 'Your ticket' })

/** Opens the answer, chooses one and saves it. */
async function answer(page: Page, choice: string, prepare?: (dialog: ReturnType<Page['getByRole']>) => Promise<void>) {
  await page.getByRole('button', { name: 'Change' }).click()
  const dialog = page.getByRole('dialog', { name: 'Participation' })
  await dialog.getByText(choice, { exact: true }).click()
  // Runs after the choice and before saving, so a test can fill in more here, or cut the line
  // while the dialog is still open.
  await prepare?.(dialog)
  await dialog.getByRole('button', { name: 'Save' }).click()
  return dialog
}

test('who changes an answer loses the ticket, gets it back with two guests, and others see how many come', async () => {
  const [tom, mara] = await Promise.all([openTour('tom'), openTour('mara')])
  await ticket(tom).waitFor()
  const declined = await answer(tom, 'No')
  await tom.getByRole('dialog').getByText('You are not going').waitFor()
  await declined.waitFor({ state: 'detached' })
  await expect.poll(() => ticket(tom).count()).toBe(0)
  // Mara's page is not touched in between, so the number has to change by itself. It is 5 without
  // Tom, and 8 once he is back with two guests: 5 + 1 + 2.
  await mara.getByRole('button', { name: /^5 / }).waitFor()

  await answer(tom, 'Yes', async (dialog) => {
    await dialog.getByRole('button', { name: 'Bringing anyone else? +1' }).click()
    await dialog.getByText('Everyone in the group can read this').waitFor()
    await dialog.getByRole('textbox').fill('We come by bike')
  })
  // Saving a Yes to an event with a price only opens this question; the ticket comes back after
  // the confirmation.
  const question = tom.getByRole('alertdialog', { name: 'Confirm binding registration?' })
  await question.getByText('The price is 18.50 EUR').waitFor()
  await question.getByRole('button', { name: 'Yes, confirm registration' }).click()
  await ticket(tom).waitFor()
  await tom.getByText('+2 · We come by bike').waitFor()
  await mara.getByRole('button', { name: /^8 / }).click()
  await mara.getByText('We come by bike').waitFor()
})

test('an answer is saved by one press; who is coming along follows in a sheet, and a price is asked about first', async () => {
  // Reads the backend's own data, so the checks see what is stored and not merely what the page
  // shows.
  const answersTo = (id: string) => findEvent(app.tenant(), id)!.answers
  const saved = (id = 'e3') => answersTo(id).get('u4')
  // The tour has to start without an answer, or the later check that nothing is saved yet would
  // find the old one.
  answersTo('e4').delete('u4')
  const page = await app.openLink('/group/events?groupId=g1', PHONE)
  await page.getByRole('button', { name: 'Site visit at quay 4' }).click()
  const question = page.getByRole('group', { name: 'Are you going?' })
  const sheet = page.getByRole('dialog', { name: 'Participation' })
  await question.getByRole('button', { name: 'Yes' }).click()
  // No Save was pressed: the Yes alone must reach the server.
  await expect.poll(() => saved()?.participationState).toBe('JOIN')

  const guests = page.getByRole('button', { name: 'Bringing anyone else?', exact: true })
  await guests.click()
  const { height } = PHONE.viewport
  const edges = () => sheet.locator('.zv-dialog').evaluate((box) => box.getBoundingClientRect().toJSON())
  // The sheet may still be moving, so its lower edge is polled until it meets the end of the
  // screen. Only then does the upper edge tell how high it is; more than a third of the screen has
  // to stay free above it.
  await expect.poll(async () => (await edges()).bottom).toBe(height)
  expect((await edges()).top).toBeGreaterThan(height / 3)
  await sheet.getByText('+1', { exact: true }).waitFor()
  await page.goBack() // the guest that came with the press is nothing to ask about
  await sheet.waitFor({ state: 'detached' })
  // The sheet came up with +1 already chosen, but leaving it without Save stores no guest.
  expect(saved()).toMatchObject({ additionalParticipants: 0 })
  await page.getByRole('button', { name: 'Change' }).click()
  await sheet.getByRole('button', { name: 'Bringing anyone else? +1' }).click()
  await sheet.getByRole('button', { name: 'Save' }).click()
  await expect.poll(saved).toMatchObject({ participationState: 'JOIN', additionalParticipants: 1 })
  await sheet.waitFor({ state: 'detached' })
  await page.goBack()

  await page.getByRole('button', { name: 'Harbour tour by boat' }).click()
  await question.getByRole('button', { name: 'Yes' }).click()
  const price = page.getByRole('alertdialog', { name: 'Confirm binding registration?' })
  await price.getByText('The price is 18.50 EUR').waitFor()
  // While the price is being asked about, nothing may be stored yet. After Cancel, a No is saved
  // by its one press again, since it costs nothing.
  expect(saved('e4')).toBeUndefined()
  await price.getByRole('button', { name: 'Cancel' }).click()
  await question.getByRole('button', { name: 'No' }).click()
  await expect.poll(() => saved('e4')?.participationState).toBe('DECLINE')
})

test('nobody has a ticket for a canceled event, or reads a message that was not to be sent', async () => {
  // Mara is `u1`. Her buttons are looked up by their English names, so the language is set before
  // her page opens.
  app.tenant().users.get('u1')!.language = 'en'
  const [tom, mara] = await Promise.all([openTour('tom'), openTour('mara')])
  await ticket(tom).waitFor()
  await mara.getByRole('button', { name: 'Edit', exact: true }).click()
  await mara.getByRole('button', { name: 'Cancel event', exact: true }).click()
  const question = mara.getByRole('alertdialog', { name: 'Cancel event?' })
  await question.getByRole('textbox').fill('Lea is ill')
  await question.getByLabel('Notify group members').uncheck()
  // The wait starts before the press, as the request could otherwise be gone already.
  const sent = mara.waitForRequest(/cancellation$/)
  await question.getByRole('button', { name: 'Cancel event' }).click()
  // The typed reason is left out of the request when nobody is to be notified.
  expect((await sent).postDataJSON()).toEqual({ notify: false })
  await tom.getByRole('dialog').getByText('Canceled').waitFor()
  await expect.poll(() => ticket(tom).count()).toBe(0)
})

test('an answer without a line shows at once and follows by itself, also after a restart; one that is refused then says so', async () => {
  const page = await openTour('tom')
  const event = page.getByRole('dialog')
  // Joins the values of the stored answer into one string, so that its state and its message can
  // be looked for in the same way.
  const saved = () => Object.values(findEvent(app.tenant(), 'e4')!.answers.get('u4')!).join()
  await ticket(page).waitFor()
  const loseLine = () => page.context().setOffline(true)
  // The line is cut after the dialog has opened and just before Save, so only the sending of the
  // answer is hit.
  await answer(page, 'No', loseLine)
  await event.getByText('You are not going').waitFor()
  await event.getByText('Waiting to be sent').waitFor()
  // The page already shows the No while the server still has the Yes.
  expect(saved()).toContain('JOIN')
  const address = page.url()
  // Leaving the app before the line is back ends what it had in memory. The answer that arrives
  // later can only come from what the browser has stored.
  await page.goto('about:blank')
  await page.context().setOffline(false)
  await page.goto(address)
  await expect.poll(saved).toContain('DECLINE')

  await event.getByText('You are not going').waitFor()
  await answer(page, 'No', async (dialog) => {
    await dialog.getByRole('textbox').fill('On holiday')
    await loseLine()
  })
  await event.getByText('Waiting to be sent').waitFor()
  // Set while the line is still cut, so that the waiting answer is the one that gets refused.
  await app.cause('fail', { status: 400, match: 'userparticipation' })
  await page.context().setOffline(false)
  await event.getByText('Answer not saved').waitFor()
  // The No from before still stands on the server; only the new message was refused.
  await event.getByText('You are not going').waitFor()
  await page.getByRole('button', { name: 'Change' }).click()
  // Nothing is typed again here: the dialog must still have the refused message, or `On holiday`
  // would not be stored.
  await page.getByRole('dialog', { name: 'Participation' }).getByRole('button', { name: 'Save' }).click()
  await expect.poll(saved).toContain('On holiday')
  await event.getByText('Answer not saved').waitFor({ state: 'detached' })
})

test('the end of a description that grows as the browser translates it can be unfolded', async () => {
  findEvent(app.tenant(), 'e3')!.description = 'Bring letters\nBring a pen\nCall Ahmad: 0176 2345 6790'
  const page = await app.openLink('/group/events?groupId=g1', PHONE)
  await page.getByRole('button', { name: 'Site visit at quay 4' }).click()
  const line = page.getByText('Bring letters', { exact: false }).last()
  const rest = page.getByRole('button', { name: 'Event description' })
  await line.waitFor()
  await rendered(page)
  // `count` does not wait, so the page has to be drawn first; a 0 that comes too early would prove
  // nothing.
  expect(await rest.count()).toBe(0)
  await line.evaluate((text) => {
    // Does what a translating browser does: the text node gives way to a `font` element with a
    // longer text. Neither the app's data nor the size of the window changes, so the app has to
    // notice the growth itself.
    const translation = document.createElement('font')
    translation.textContent = 'Please bring all letters that you have got from an office since you came here'
    text.firstChild!.replaceWith(translation)
  })
  await rest.waitFor()
})
