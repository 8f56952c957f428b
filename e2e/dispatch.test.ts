// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { useApp } from './support'

const app = useApp()

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
/**
 * An entry is a whole `tbody`, which may hold more than one line of the table. The text may be any
 * part of it, in either case: ".pdf" fits all files of that kind.
 */
const row = (page: Page, text: string) => page.locator('tbody', { hasText: text })

/** Lea's app speaks German. */
async function addFiles(page: Page, ...names: string[]) {
  await press(page, 'Dokumente hinzufügen')
  const files = names.map((name) => ({ name, mimeType: 'application/pdf', buffer: Buffer.from(`%PDF ${name}`) }))
  const dialog = page.getByRole('dialog')
  await dialog.locator('input[type=file]').first().setInputFiles(files)
  await dialog.waitFor({ state: 'detached' }) // else the next files go into the one that is closing
}

/** How the files of the batch on screen stand. */
const states = (page: Page) => page.locator('.entry-state').allInnerTexts()

test('a sender prepares a batch, replaces a file and delivers; the member sees it as new and opens it', async () => {
  const member = await app.openLink('/my-documents')
  await member.getByLabel('Filter', { exact: true }).fill('Plan') // it would hide what is to come
  await expect.poll(() => row(member, '.pdf').filter({ hasNotText: /plan/i }).count()).toBe(0)
  // Changing the hash leaves the page loaded, with the filter "Plan" set. Coming back the same way
  // later, the member has to see a file whose name has no "plan" in it.
  await member.evaluate(() => void (location.hash = '/dashboard'))
  const sender = await app.openLink('/dispatch-definition/dd1', { as: 'lea' })
  await press(sender, 'Dokumentenversand vorbereiten')
  await sender.getByLabel('Name dieses Versands').fill('Abrechnung Januar')
  await press(sender, 'Weiter')
  await press(sender, 'OK, verstanden')
  await sender.locator('input:focus').and(sender.getByLabel('Name dieses Versands')).waitFor()
  await sender.keyboard.type('Pay slips January') // the English one
  await sender.getByRole('button', { name: 'Jeder Dateiname muss diese Kennung enthalten' }).waitFor()
  await press(sender, 'Weiter')
  await sender.getByRole('heading', { name: 'Abrechnung Januar' }).waitFor()

  await addFiles(sender, 'Januar_P-1004.pdf', 'Januar_P-1002.pdf', '<img src=x>_P-1OO1.pdf')
  // The third name has the letter O where the others have zeros, so it fits nobody. It was given
  // last and is listed first: what has failed stands on top.
  await expect.poll(() => states(sender)).toEqual(['Fehler', 'Neu', 'Neu'])
  await row(sender, 'Januar_P-1004.pdf').getByText('Keller, Tom').waitFor()
  await row(sender, '<img src=x>_P-1OO1.pdf').waitFor()

  await addFiles(sender, 'Januar_P-1004.pdf')
  // Stays true once a DELETE has been answered. A GET of the mapping before that is passed over,
  // the DELETE itself isn't a GET, and the next GET of the mapping ends the wait. The wait is set
  // up before the press, else the answers could come unheard.
  let isReplaced = false
  const reloaded = sender.waitForResponse((answer) => {
    const method = answer.request().method()
    isReplaced ||= method === 'DELETE'
    return isReplaced && method === 'GET' && answer.url().includes('/mapping/')
  })
  await press(sender, 'Ersetzen')
  await reloaded // before that other files would be delivered than those on screen
  // Still three: the new file has taken the place of the old one and isn't a fourth.
  await expect.poll(() => states(sender)).toEqual(['Fehler', 'Neu', 'Neu'])

  await press(sender, 'Dokumente zustellen')
  await press(sender, 'Ja, zustellen')
  await expect.poll(() => states(sender)).toEqual(['Fehler', 'Zugestellt', 'Zugestellt'])

  // Plays the member's return to the window, upon which the app asks for news. Two files were
  // delivered, but the menu counts 1: the other is for somebody else.
  await member.evaluate(() => ['blur', 'focus'].forEach((name) => window.dispatchEvent(new Event(name))))
  await member.getByRole('button', { name: 'Documents 1' }).waitFor()
  await member.evaluate(() => void (location.hash = '/my-documents'))
  const document = row(member, 'Januar_P-1004.pdf')
  await document.locator('.zv-new-mark').waitFor()
  expect(await row(member, 'Januar').count()).toBe(1)
  await document.getByRole('button', { name: 'Januar_P-1004.pdf' }).click()
  // Waiting has to begin before the click, or a quick download would be missed.
  const download = member.waitForEvent('download')
  await member.getByText('Download').click()
  await download
  await document.locator('.zv-new-mark').waitFor({ state: 'detached' })

  // A page opened afresh knows what the server keeps: the mark is gone there too, not just in the
  // page that has opened the file.
  const elsewhere = await app.openLink('/my-documents')
  await row(elsewhere, 'Januar_P-1004.pdf').waitFor()
  expect(await row(elsewhere, 'Januar_P-1004.pdf').locator('.zv-new-mark, [role=img]').count()).toBe(0)

  // The document's kind is deleted while the member looks at the list.
  const path = 'flow/v1/dispatch/definition/dd1'
  // Goes past this page, which still lists the file. Trying to download it is what makes the row
  // go.
  await app.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path })
  await row(elsewhere, 'Januar_P-1004.pdf').getByRole('button', { name: 'Januar_P-1004.pdf' }).click()
  await elsewhere.getByText('Download').click()
  await row(elsewhere, 'Januar_P-1004.pdf').waitFor({ state: 'detached' })
})

test('an administrator adds a kind of documents, finds its page, and is led home when it is deleted', async () => {
  const first = await app.openLink('/app-admin/document-dispatch', { as: 'mara' })
  await press(first, 'Dokumentenversand-Typ hinzufügen')
  await first.getByLabel('Name des Typs').fill('Reisekosten')
  // Pages of one context share their storage, so the name typed in the first is there in the
  // second although nothing was saved.
  const page = await first.context().newPage()
  await first.close() // without a question, as when the browser dies
  await page.goto(`${app.origin}/#/app-admin/document-dispatch`)
  await press(page, 'Dokumentenversand-Typ hinzufügen')
  await expect.poll(() => page.getByLabel('Name des Typs').inputValue()).toBe('Reisekosten')
  await press(page, 'Speichern')
  await press(page, 'Änderungen speichern')
  await page.getByRole('button', { name: 'Ansehen: Reisekosten' }).click()
  await page.getByRole('heading', { name: 'Reisekosten' }).waitFor()

  await press(page, 'Dokumentenversand-Typ bearbeiten')
  await press(page, 'Dokumentenversand-Typ löschen')
  await press(page, 'Ja, löschen')
  await page.waitForURL(/#\/dashboard/)
})
