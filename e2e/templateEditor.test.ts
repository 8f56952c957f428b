// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { formsOf } from '../backend/form/forms'
import { useApp } from './support'

/**
 * Follows a survey template from the German console to the back end and on to a member who answers
 * it. The helpers fill in the editor's questions and readers; the tests add what may go wrong on
 * the way, such as a tab that closes before saving or a picture that is still uploading. Results
 * are checked in the back end's own data through `formsOf`, so the page has to have finished
 * saving before they are read, or the check has to poll.
 */
const app = useApp()

/**
 * Takes the last match in the document, since a dialog may repeat the name of a button on the page
 * beneath it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
/**
 * `exact` has no effect on a pattern, so a RegExp can match just the beginning of a longer label.
 */
const field = (page: Page, name: string | RegExp) => page.getByRole('textbox', { name, exact: true })

async function writeQuestions(page: Page) {
  await field(page, 'Frage').fill('Welche Schicht passt dir?')
  await field(page, 'Option 1').fill('Früh')
  await press(page, 'Option hinzufügen')
  // Typed at the focus: adding an option has to move it into the new field.
  await page.keyboard.type('Spät')
  // Moves the second option above the first, which is why the template is expected to hold "Spät"
  // before "Früh".
  await page.locator('.zv-handle[aria-label$=Spät]').press('ArrowUp')
  await press(page, 'Feld hinzufügen')
  // `fill` refuses a locator with two matches, so the first question must no longer show its field
  // here.
  await field(page, 'Frage').fill('Wie zufrieden bist du?')
  await page.getByLabel('Typ').selectOption('Lineare Skala')
  await press(page, 'Fertig')
}

/** For everybody to see, and for Tom to answer. */
async function chooseReaders(page: Page) {
  await press(page, 'Einstellungen')
  const settings = page.getByRole('dialog', { name: 'Umfrageeinstellungen' })
  await settings.getByRole('button', { name: 'Alle entfernen' }).first().click()
  await press(page, 'Nutzer und Nutzergruppen hinzufügen: Wer soll diese Umfrage ausfüllen?')
  const picker = page.getByRole('dialog').last()
  await picker.getByLabel('Name').fill('kell')
  await picker.locator('.zv-person').getByText('Keller, Tom').click()
  await picker.locator('.bg-primary').click()
  await settings.getByText('Keller, Tom').waitFor()
  await press(page, 'Fertig')
  // The caller goes on to publish, with buttons that this dialog would cover.
  await settings.waitFor({ state: 'detached' })
}

test('an administrator publishes a survey in two languages, and a member finds it in the menu and answers', async () => {
  const before = await app.openLink('/app-admin/form-templates/survey', { as: 'mara' })
  await press(before, 'Umfrage hinzufügen')
  await writeQuestions(before)
  await before.waitForFunction(() => JSON.stringify(localStorage).includes('SCALE')) // what was done last
  // A second tab of the same browser context shares its local storage, and with it both the draft
  // and the sign-in. The questions aren't written again, so finding them in the published template
  // proves that the draft was taken up.
  const mara = await before.context().newPage()
  await before.close() // without a question, as when the browser dies
  await mara.goto(`${app.origin}/#/app-admin/form-templates/survey`)
  await mara.getByText('Ohne Titel', { exact: true }).waitFor()
  await press(mara, 'Umfrage hinzufügen')
  await field(mara, /^Titel der Umfrage/).fill('Schichten')
  await press(mara, 'Weitere Sprache hinzufügen')
  // The title typed before this choice ends up as the German one. The English one is then missing,
  // so the first attempt to publish is refused until "Shifts" is filled in.
  await press(mara, 'Deutsch')
  await press(mara, 'Jetzt veröffentlichen')
  await mara.getByText('Für die Sprache „Englisch“').waitFor()
  await press(mara, 'OK, verstanden')
  await field(mara, /^Titel der Umfrage/).fill('Shifts')
  await chooseReaders(mara)
  await press(mara, 'Jetzt veröffentlichen')
  await press(mara, 'Änderungen speichern')
  await mara.locator('.edit-template').waitFor({ state: 'detached' })

  const template = [...formsOf(app.tenant()).templates.values()].find(({ title }) => title.en === 'Shifts')!
  // Other properties may differ, but arrays must agree in length: exactly two questions, the first
  // with exactly two choices.
  expect(template).toMatchObject({
    published: true,
    title: { de: 'Schichten' },
    items: [{ choices: [{ title: { de: 'Spät' } }, { title: { de: 'Früh' } }] }, { type: 'SCALE' }],
  })
  await mara.getByText('Damit ist sie noch nicht gesendet').waitFor()
  await press(mara, 'Umfrage senden')
  await mara.locator('.zv-form-buttons .bg-primary').click()
  await press(mara, 'Senden')
  await mara.getByText('Die Umfrage wurde gesendet').waitFor()

  // Set before the page opens, so that the menu shows the English title. The options were given no
  // English text and still appear as "Früh" and "Spät".
  app.tenant().users.get('u4')!.language = 'en'
  const tom = await app.openHome()
  const surveys = tom.locator('#home-sidemenu-left section', { hasText: 'Surveys' })
  await surveys.getByRole('button').first().click()
  await surveys.getByText('Shifts').click()
  await tom.locator('.zv-form-entry').click()
  await tom.getByRole('radio', { name: 'Früh' }).click()
  // The scale is left unanswered, and the response is accepted all the same.
  await tom.getByRole('dialog').locator('.zv-form-buttons .bg-primary').click()
  await tom.getByText('Your response has been recorded').waitFor()
})

test('a template is saved with the picture that is on its way into its text, or left after a question', async () => {
  const mara = await app.openLink('/app-admin/form-templates/survey', { as: 'mara' })
  // The hold has to be in place before the file is chosen, or the upload could be through before
  // anything is checked.
  const upload = await app.hold('/document/v1/template/t7')
  await mara.getByText('Kantine', { exact: true }).click()
  const editor = mara.getByRole('dialog').first()
  await editor.locator('.zv-rich-text input[type=file]').setInputFiles('backend/document/demo/files/quay.jpg')
  await upload.asked()
  const save = editor.getByRole('button', { name: 'Speichern', exact: true }).last()
  expect(await save.isDisabled()).toBe(true)
  await mara.keyboard.press('Escape')
  // Answers the question that Escape has raised: the editor stays open with its changes.
  await mara.getByText('Abbrechen', { exact: true }).click()
  await upload.release()
  // The click waits until the button is enabled, which happens when the released upload has ended.
  await save.click()
  await press(mara, 'Änderungen speichern')
  await expect.poll(() => formsOf(app.tenant()).templates.get('t7')!.description.de).toContain('{###-galleryId-')
})
