// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { allEvents } from '../backend/event/events'
import { endClickGuard, useApp } from './support'

const app = useApp()
beforeEach(() => void (app.tenant().users.get('u1')!.language = 'en'))

const dialog = (page: Page) => page.getByRole('dialog').last()
const press = (page: Page, name: string | RegExp) => dialog(page).getByRole('button', { name, exact: true }).click()
const popup = (page: Page, text: string) => page.getByRole('alertdialog').filter({ hasText: text })
const isClosed = (page: Page) => expect.poll(() => page.getByRole('dialog').count()).toBe(0)
const card = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const openEvents = async (as: string) => {
  const page = await app.openLink('/group/events?groupId=g1', { as })
  await card(page, 'Team evening').waitFor()
  return page
}
const eventsNamed = (name: string) => allEvents(app.tenant()).filter((event) => event.name === name)

async function create(page: Page, kind: 'New Event' | 'New Event Poll') {
  await page.getByRole('button', { name: 'New Event', exact: true }).click()
  await page.locator('.q-menu').getByRole('button', { name: kind, exact: true }).click()
  return dialog(page).getByRole('textbox', { name: 'Event Title' })
}

async function chooseDays(page: Page, opener: string, days: Date[]) {
  await press(page, opener)
  const calendar = page.getByRole('dialog', { name: 'Select Dates' })
  await calendar.locator('[data-day]').first().waitFor()
  for (const day of days) {
    const cell = calendar.locator(`[data-day="${day.toLocaleDateString('sv')}"]:not(:disabled)`)
    if (!(await cell.count())) await calendar.getByRole('button', { name: 'Next', exact: true }).click()
    await cell.click()
  }
  await press(page, 'Done')
  await calendar.waitFor({ state: 'detached' })
}
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000)

test('a poll with two dates and a place: nothing typed is lost on the way, and it is published once', async () => {
  const [page, other] = await Promise.all([openEvents('mara'), openEvents('tom')])
  await (await create(page, 'New Event Poll')).fill('Picnic')
  await press(page, 'Save & Publish')
  await popup(page, 'at least two dates').getByRole('button').click()
  await chooseDays(page, 'Propose date', [inDays(2), inDays(3)])
  await press(page, 'Propose location')
  await dialog(page).getByLabel('Add Location…').fill('Park')
  await page.keyboard.press('Enter')
  await dialog(page).getByRole('button', { name: 'Park' }).waitFor()

  // The record is saved, its publication isn't: the next try must not make a second one.
  await app.cause('fail', { match: '/publication', status: 500 })
  await press(page, 'Save & Publish')
  await popup(page, 'Publish event poll?').getByRole('textbox').fill('Bring food')
  await popup(page, 'Publish event poll?').getByRole('button', { name: 'Yes, publish' }).click()
  await popup(page, 'Event not published').getByRole('button', { name: 'Close' }).click()
  await endClickGuard(page)
  await press(page, 'Save & Publish')
  await popup(page, 'Publish event poll?').getByRole('button', { name: 'Yes, publish' }).click()
  await isClosed(page)
  await card(other, 'Picnic').waitFor()
  expect(eventsNamed('Picnic')).toHaveLength(1)
})
