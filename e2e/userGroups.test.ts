// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { calendarsOf } from '../backend/calendar/calendarService'
import { useApp } from './support'

/**
 * Takes a user group through its life in the German console: a draft that survives a closed tab, a
 * rule by location, a refused deletion while a calendar names the group, and the deletion once it
 * doesn't. The test changes the back end's data directly between the steps and reloads the page to
 * show it.
 */
const app = useApp()

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()
test('a user group by rule can be deleted once the calendar that uses it names it no more', async () => {
  const first = await app.openLink('/app-admin/user-groups', { as: 'mara' })
  await press(first, 'Nutzergruppe hinzufügen')
  await first.getByLabel('Titel').fill('Wien')
  const page = await first.context().newPage()
  await first.close() // without a question, as when the browser dies
  await page.goto(`${app.origin}/#/app-admin/user-groups`)
  await press(page, 'Nutzergruppe hinzufügen')
  await expect.poll(() => page.getByLabel('Titel').inputValue()).toBe('Wien')
  await press(page, 'Abbrechen')
  await page.getByText('Änderungen verwerfen?').waitFor()
  // The first "Abbrechen" belongs to the editor and raises the question; this one, the last in the
  // document, belongs to the question and keeps the draft.
  await press(page, 'Abbrechen')
  await press(page, 'Dynamische Auswahl aktivieren')
  await press(page, /^Standort/)
  await page.getByRole('dialog', { name: 'Standort' }).getByText('Wien').click()
  await press(page, 'Fertig')
  // The reach must begin with a digit other than zero: "12" passes, "0" doesn't.
  await expect.poll(() => page.locator('.zv-reach').innerText()).toMatch(/^[1-9]/)
  await page.getByText('Nutzer können „Standort“ selbst ändern').waitFor()
  await press(page, 'Speichern')
  await press(page, 'Änderungen speichern')
  await page.getByRole('button', { name: 'Wien', exact: true }).waitFor()

  // `userGroups` is the back end's live map, so the later `has(id)` calls see whether the group is
  // still there.
  const { userGroups, properties } = app.tenant()
  const { id } = [...userGroups.values()].find(({ title }) => title.de === 'Wien')!
  const calendar = [...calendarsOf(app.tenant()).values()][0]!
  // This use is what blocks the deletion below.
  calendar.readerRestriction.userGroupIds.push(id)
  properties.tenantConfigProfileFieldResponseList!.find(({ names }) => names.de === 'Standort')!.enabled = false
  await page.reload()
  await press(page, 'Wien')
  await page.getByRole('button', { name: /^Standort/ }).waitFor() // the rule still counts
  await press(page, 'Nutzergruppe löschen')
  await page.getByText('Nutzergruppe kann nicht gelöscht werden').waitFor()
  await press(page, 'OK, verstanden')
  expect(userGroups.has(id)).toBe(true)

  await press(page, 'Verwendungen anzeigen')
  await press(page, calendar.names.de!)
  await page.getByRole('dialog', { name: 'Kalender bearbeiten' }).getByRole('button', { name: 'Wien' }).click()
  await page.getByText('Aus der Liste entfernen').click()
  await press(page, 'Speichern')
  await press(page, 'Änderungen speichern')
  await page.getByText('Diese Nutzergruppe wird nicht verwendet').waitFor()
  // Closes the list of uses to get back to the group's own buttons.
  await page.keyboard.press('Escape')

  await press(page, 'Nutzergruppe löschen')
  await press(page, 'Ja, löschen')
  await expect.poll(() => userGroups.has(id)).toBe(false)
  await page.getByRole('button', { name: 'Wien', exact: true }).waitFor({ state: 'detached' })
})
