// @vitest-environment node
import { parse } from 'node:path'
import type { Page, Route } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { formsOf } from '../backend/form/forms'
import { newsOf } from '../backend/notification/badges'
import { later } from '@/testing/later'
import { START, usePlainApp } from './support'

/**
 * Pages from here and the data behind `app.tenant()` belong to one running back end. The tests use
 * that to change templates or users under an open page and to read what the page has stored.
 */
const app = usePlainApp()
// The locators below look for English names, so each user is switched before a page opens. In
// another language the waits for 'Send new survey' and its like would run into their timeouts.
beforeEach(() => {
  for (const user of app.tenant().users.values()) user.language = 'en'
})

const entries = (page: Page) => page.locator('.zv-form-entry')
/**
 * A question is found by its heading. The title is compared as a part of the heading and without
 * regard to case, so it has to fit one question of the form.
 */
const question = (page: Page, title: string) =>
  page.locator('.zv-question').filter({ has: page.getByRole('heading', { name: title }) })
/**
 * `exact` keeps short names such as 'Next' or 'Start' from matching longer ones, where Playwright
 * would refuse to click because it found several elements.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/**
 * Needs an open survey for which the question about the old German text comes up. There is no
 * branch for a survey without it, so the click would wait in vain.
 */
async function sendToTom(page: Page) {
  await button(page, 'Select survey recipients').click()
  await page.getByRole('alertdialog', { name: 'Old text in German?' }).getByText('Keep text').click()
  const picker = page.getByRole('dialog')
  await picker.getByLabel('Name').fill('kell')
  await expect.poll(() => picker.locator('.zv-person').count()).toBe(1) // nobody moves under the click any more
  await picker.locator('.zv-person').getByText('Keller, Tom').click()
  await picker.getByRole('button', { name: /^Send/ }).click()
  // This constant hides the helper `question` within the whole function, so the helper can't be
  // called in here.
  const question = page.getByRole('alertdialog', { name: 'Send survey?' })
  // The number shows that the choice of Tom has reached the question before the survey is really
  // sent. The sender is not part of it.
  await question.getByText('Recipients besides you: 1').waitFor()
  await question.getByRole('button', { name: 'Send' }).click()
}

/**
 * Takes the files through one title dialog after the other, in the order of `paths`. The title
 * starts as the file name without its last extension: 'package.json' gives 'package', 'README.md'
 * gives 'README'.
 */
async function addFiles(page: Page, ...paths: string[]) {
  await question(page, 'Files').getByRole('button').click()
  // Waiting for the chooser begins together with the click. If it began afterwards, the event
  // could have passed already.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Select files').click()])
  await chooser.setFiles(paths)
  for (const path of paths) {
    const title = page.getByRole('dialog', { name: 'Upload document' }).getByLabel('Title')
    // The same dialog serves the next file, so its title tells which file it is at. Without this
    // wait 'Next' could be pressed while the former file is still shown.
    await expect.poll(() => title.inputValue()).toBe(parse(path).name) // it can be changed
    await button(page, 'Next').click()
  }
}

/** A survey with a picture in its text, whose upload waits to be let on. */
async function beginSurveyWithPicture() {
  const page = await app.openLink('/instance/t7/list', { as: 'lea' })
  const { promise: upload, resolve } = later<Route>()
  // `resolve` is the handler itself: it hands the route to the promise and answers nothing. The
  // upload therefore hangs until a test calls `continue` on the route.
  await page.route('**/document/v1/template/**/multipart', resolve)
  await button(page, 'Send new survey').click()
  await button(page, 'English').click()
  await page.getByLabel('Survey name').fill('More coffee?')
  const editor = page.locator('.zv-rich-text:visible')
  await editor.locator('.ProseMirror').click()
  await page.keyboard.type('Like this?')
  // The file goes straight into the input, without a chooser. The path is relative to the
  // directory the tests are started in.
  await editor.locator('input[type=file]').setInputFiles('backend/document/demo/files/quay.jpg')
  // Awaiting the route makes sure that the upload is under way when the callers begin.
  return { page, upload: await upload, picture: editor.locator('figure img') }
}

test('a picture on its way into the text of a survey holds it back, and arrives there when its writer has gone back', async () => {
  const { page, upload, picture } = await beginSurveyWithPicture()
  const { forms } = formsOf(app.tenant())
  // A map keeps the order of insertion, so the last form is the newest one. It is looked up again
  // at each call, since saving may put another object in its place.
  const stored = () => [...forms.values()].at(-1)!.description.en
  const send = button(page, 'Select survey recipients')
  expect(await send.isDisabled()).toBe(true)

  await page.goBack()
  await button(page, 'Send new survey').click()
  await picture.waitFor()
  await page.getByText('Like this?').click()
  await page.keyboard.type(' Or not?')
  await page.goBack()
  // The text has to be stored before the next line looks for the picture. The other way round,
  // 'galleryId' would be missing simply because nothing had been saved yet.
  await expect.poll(stored).toContain('Or not?')
  expect(stored()).not.toContain('galleryId')
  await upload.continue()
  // The picture's mark has to follow both sentences: what was typed during the upload must still
  // be there when the picture is put into the stored text.
  await expect.poll(stored).toMatch(/Like this\? Or not\?.*{###-galleryId-/)
  await button(page, 'Send new survey').click()
  await button(page, 'English').click()
  await picture.waitFor()
  await expect.poll(() => send.isDisabled()).toBe(false)
})

test('whoever closes the browser while a picture of a survey is on its way learns that it is missing', async () => {
  const { page } = await beginSurveyWithPicture()
  // A page of the same context shares cookies and local storage with the one that is closed. In a
  // new context nothing could be known of the lost picture.
  const next = await page.context().newPage()
  await page.close()
  await next.goto(`${app.origin}/#/instance/t7/list`)
  await next.getByRole('alertdialog').getByText('quay.jpg').waitFor()
})

test('a survey is previewed, sent and answered, and its sender sees who has done what', async () => {
  app.tenant().users.get('u3')!.superior = true
  const { templates } = formsOf(app.tenant())
  // The survey borrows the file question of another template, so that files can be sent along with
  // it. Both templates then hold the same item object, and a change to it would show in both.
  templates.get('t7')!.items.push(templates.get('t3')!.items.find(({ id }) => id === 't3file')!)
  const lea = await app.openLink('/instance/t7/list', { as: 'lea' })
  await button(lea, 'Send new survey').click()
  await button(lea, 'English').click()
  await lea.getByLabel('Survey name').fill('More coffee?')
  await button(lea, 'Send preview to myself').click()
  await entries(lea)
    .filter({ hasText: /More coffee.*Preview.*Please answer survey/ })
    .waitFor()

  // After the preview the text is there again, to be sent to the others. The browser's way back only leaves the form.
  await button(lea, 'Send new survey').click()
  // The choice of language shows that the form is open. Going back before that could leave the
  // list instead of the form.
  await button(lea, 'English').waitFor()
  await lea.goBack()
  await button(lea, 'Send new survey').click()
  await button(lea, 'English').click()
  // The field can be there before its stored text is, hence the poll.
  await expect.poll(() => lea.getByLabel('Survey name').inputValue()).toBe('More coffee?')
  await addFiles(lea, 'package.json', 'README.md')
  await sendToTom(lea)
  // '0 %' tells the sent survey from its preview. It is matched as a part of the text and would
  // fit '100 %' too, so the row has to be found before anybody answers.
  const sent = entries(lea).filter({ hasText: 'More coffee?' }).filter({ hasText: '0 %' })
  await sent.click()
  await question(lea, 'Files').getByText('README').waitFor()
  await lea.keyboard.press('Escape')

  const tom = await app.openLink('/instance/t7/list')
  const waiting = entries(tom).filter({ hasText: 'More coffee?' })
  await waiting.waitFor()
  const { forms } = formsOf(app.tenant())
  const own = [...forms.values()].at(-1)!
  // written on his phone since the list came
  const items = own.items.map((item) => (item.id === 't7wish' ? { ...item, value: 'Oat milk' } : item))
  // The form is replaced under its own id after the list was drawn, so the list on the page is out
  // of date. 'Oat milk' can appear only if opening the form fetches it again.
  forms.set(own.id, { ...own, items })
  await waiting.click()
  const wish = question(tom, 'Wishes').getByRole('textbox')
  await expect.poll(() => wish.inputValue()).toBe('Oat milk')
  await question(tom, 'How often do you eat there?').getByRole('radio', { name: 'Never' }).click()
  // Closing the form keeps the answer without sending it. The list and the form opened again both
  // have to say so before it is sent.
  await tom.keyboard.press('Escape')
  await tom.getByText('not sent yet').waitFor()
  await waiting.click()
  await tom.getByRole('dialog').getByText('Saved, not sent yet').waitFor()
  await tom.getByRole('dialog').locator('.zv-form-buttons .bg-primary').click()
  await tom.getByText('Your response has been recorded').waitFor()

  // This page was loaded before the answer came. With a single recipient, one answer takes the row
  // from 0 % to 100 %.
  await lea.reload()
  await entries(lea).filter({ hasText: 'More coffee?' }).filter({ hasText: '100 %' }).click()
  await lea.getByText('1 of 1').waitFor()
  await question(lea, 'How often do you eat there?').getByRole('radio', { name: 'Never', checked: true }).waitFor()
  await lea.getByRole('button', { name: 'Filled in 1' }).click()
  await lea.getByRole('dialog', { name: 'Filled in' }).getByText('Keller, Tom').waitFor()
})

test('a request is processed, and its sender finds it marked until they have seen it', async () => {
  const jonas = await app.openLink('/instance/t1/list', { as: 'jonas' })
  await entries(jonas).filter({ hasText: 'Please process submission' }).click()
  await jonas.getByRole('dialog').locator('.zv-form-buttons .bg-primary').click()
  // The back end has finished the request by now, so the next page finds it completed when it
  // first loads.
  await entries(jonas).filter({ hasText: 'Keller, Tom' }).filter({ hasText: 'Completed' }).waitFor()

  const tom = await app.openLink('/instance/t1/list')
  const request = entries(tom).filter({ hasText: 'Keller, Tom' }).filter({ hasText: 'Completed' })
  // Without such a list this is undefined, which does not equal []. The poll below thus asks for a
  // list that is there and has been emptied.
  const badge = () => newsOf(app.tenant(), 'u4').top('form', 't1').lists.templateFormConfirm?.values
  await request.getByText('Newly processed submission').waitFor()
  await expect.poll(badge).toEqual([])
  // Reloading waits until the back end knows that the mark was seen; before that, the mark would
  // rightly come back.
  await tom.reload()
  // The row has to be drawn first, as a page still loading would show no marks either.
  await request.waitFor()
  expect(await request.getByText('Newly processed submission').count()).toBe(0)
})

test('all that has come since the last visit is marked, also in rows that are drawn after it was seen', async () => {
  // Acts as u4 directly on the back end, without a page.
  const call = (method: string, path: string, body: object) =>
    app.cause('act', { userId: 'u4', action: 'call', method, path: `flow/v1/form${path}`, body })
  for (let sent = 0; sent < 4; sent++) {
    // A form is created first and then forwarded from INIT to the desk, under the id that the
    // first call returned.
    const { id: formId } = await call('POST', '', { templateId: 't4' })
    const step = { formId, flowState: 'INIT', actionType: 'FORWARD', recipientIds: ['t4desk'] }
    await call('PUT', '/action', step)
  }
  const mara = await app.openLink('/instance/t4/list', { as: 'mara' })
  const marked = entries(mara).filter({ has: mara.getByText('new', { exact: true }) })
  // Four forms were sent, but three marked rows are drawn until 'Show more' is pressed.
  await expect.poll(() => marked.count()).toBe(3)
  const badge = () => newsOf(app.tenant(), 'u1').top('form', 't4').lists.templateFormAssignment?.values
  // The back end has to count everything as seen before the fourth row is drawn. That row must be
  // marked all the same, from what was new when the visit began.
  await expect.poll(badge).toEqual([])
  await mara.getByRole('button', { name: /^Show more/i }).click()
  await expect.poll(() => marked.count()).toBe(4)
})

test('a visitor sends a form with files, and it stays as it was sent', async () => {
  const page = await app.open('#/public/form/t3')
  // `dispatchEvent` returns false when a listener has cancelled the event, so the negation is true
  // if the page would ask. Nothing is reloaded by it.
  const asksBeforeReload = () => page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))
  await question(page, 'Files').waitFor()
  expect(await asksBeforeReload()).toBe(false)
  await question(page, 'Your name').getByRole('textbox').fill('Ada')
  await addFiles(page, 'package.json', 'README.md')
  await question(page, 'Files').getByText('README').waitFor()
  await button(page, 'Start').click() // and back: nothing of it is lost
  await page.waitForURL(START)
  // With the form gone from the screen, the question before a reload has to be there still, since
  // what was written is not sent yet.
  await page.locator('.zv-form').waitFor({ state: 'detached' })
  expect(await asksBeforeReload()).toBe(true)
  await page.goBack()
  await question(page, 'Files').getByText('README').waitFor()
  // The second round shows that restoring the form does not use up what was kept.
  for (let time = 0; time < 2; time++) {
    await page.reload() // as phones do after a look into another app
    await question(page, 'Files').getByText('README').waitFor()
  }
  await question(page, 'Files').getByText('README').click() // visitors can't open it, only take it out
  await page.getByText('Delete document').waitFor()
  await page.keyboard.press('Escape')
  // The message is still empty, so this press sends nothing and points to the missing field.
  await button(page, 'Send form').click()
  await question(page, 'Your message').getByText('This field must be filled').waitFor()
  await question(page, 'Your message').getByRole('textbox').fill('May we visit you?')
  await button(page, 'Send form').click()
  await page.getByText('The form is now completed').waitFor()
  await page.waitForURL(/form\/t3\/confirmation/)
  expect(await asksBeforeReload()).toBe(false)

  const sent = () => [...formsOf(app.tenant()).forms.values()].filter(({ startedBy }) => !startedBy)
  const answers = sent().map(({ flowState, items }) => [
    flowState,
    ...['t3name', 't3text', 't3file'].map((id) => items.find((item) => item.id === id)!),
  ])
  // Arrays have to agree in length, so this also proves that exactly one form came of the two
  // presses. The two strings stand for the two files.
  expect(answers).toMatchObject([
    ['CONFIRM', { value: 'Ada' }, { value: 'May we visit you?' }, { values: [expect.any(String), expect.any(String)] }],
  ])
})

test('a visitor hears of a question that was added while they wrote, and sends the new form with all that was there', async () => {
  const page = await app.open('#/public/form/t3')
  await question(page, 'Your name').getByRole('textbox').fill('Ada')
  await question(page, 'Your message').getByRole('textbox').fill('May we visit you?')
  await addFiles(page, 'package.json', 'README.md')
  await question(page, 'Files').getByText('package').waitFor()
  const { templates, forms } = formsOf(app.tenant())
  const contact = templates.get('t3')!
  const added = { ...contact.items[0]!, id: 't3who', title: { en: 'Who will come?' } }
  // The open page still holds the former version. The added question copies the first one except
  // for id and title, and the raised version tells the templates apart.
  templates.set('t3', { ...contact, version: contact.version + 1, items: [...contact.items, added] })

  await button(page, 'Send form').click()
  await page.getByText('“Who will come?”').waitFor()
  await button(page, 'OK, got it').click()
  await question(page, 'Files').getByText('package').waitFor()
  await question(page, 'Who will come?').getByRole('textbox').fill('Bob')
  await button(page, 'Send form').click()
  await page.getByText('The form is now completed').waitFor()
  // Forms still in INIT don't count as sent. Exactly one may remain after both presses.
  const sent = [...forms.values()].filter(({ startedBy, flowState }) => !startedBy && flowState !== 'INIT')
  const answers = ['t3name', 't3who', 't3file'].map((id) => sent[0]!.items.find((item) => item.id === id))
  expect([sent.length, answers]).toMatchObject([
    1,
    [{ value: 'Ada' }, { value: 'Bob' }, { values: [expect.any(String), expect.any(String)] }],
  ])
})

test('a visitor whose form has arrived without an answer learns it when they send it again', async () => {
  const page = await app.open('#/instance/t3/list') // as users see it, and pass it on
  await question(page, 'Your name').getByRole('textbox').fill('Ada')
  await question(page, 'Your message').getByRole('textbox').fill('May we visit you?')
  const lose = async (route: Route) => {
    // The back end handles the form before the connection is cut, so the page sees a failure
    // although the form has arrived. `times: 1` lets the second try through.
    await route.fetch()
    await route.abort()
  }
  await page.route('**/form/action/public', lose, { times: 1 })
  await button(page, 'Send form').click()
  await button(page, 'Close').click()
  await button(page, 'Send form').click()
  await page.getByText('The form is now completed').waitFor()
})
