// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { later } from '../app/testing/later'
import { draftOf, formsOf, type StoredForm } from '../backend/form/forms'
import { PHONE, rendered, useApp } from './support'
import { TURNED } from '@/ui/keyboard/fieldInUse'

/**
 * Fills in forms as their senders and recipients do, and checks that answers survive whatever
 * comes between: a lost session, slow pictures, a refusal, a colleague who is faster or a turned
 * phone. The tests prepare forms in the tenant's data, open them by link or from a list, and
 * compare what the page shows with what is stored. Stored forms get replaced by copies, so they
 * are looked up again at every check instead of being kept. Answers and sending reach the server
 * with a delay, which is why most checks of stored data poll.
 */
const app = useApp()

/** Tom's damage report; it goes to Jonas. */
const REPORT = 'f22'
const stored = (id: string) => formsOf(app.tenant()).forms.get(id)!
const answer = (formId: string, itemId: string) => stored(formId).items.find(({ id }) => id === itemId)!

/**
 * The route stands behind the hash. openLink takes it as it is, while a goto later in a test has
 * to put the origin and "/#" before it.
 */
const link = (id: string) => `/external/form?formId=${id}`
/**
 * A question is found by its heading, so buttons and fields with the same name in other questions
 * don't get in the way.
 */
const question = (page: Page, title: string) =>
  page.locator('.zv-question').filter({ has: page.getByRole('heading', { name: title }) })

async function addPicture(page: Page) {
  await question(page, 'Photos').getByRole('button', { name: 'Add image' }).click()
  const dialog = page.getByRole('dialog', { name: 'Upload' })
  // The wait for the file chooser starts together with the click, since a chooser that opens
  // before anybody listens would be missed.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    dialog.getByRole('button', { name: 'Select image files' }).click(),
  ])
  await chooser.setFiles('public/images/logo.png')
  await page.getByRole('button', { name: 'Done' }).click() // a single picture can be cropped
}

test('a damage report with a picture outlives the end of the session, and its recipient sees it all', async () => {
  const page = await app.openLink(link(REPORT))
  // Locators are looked up at every use, so these two still work after the page has been left and
  // opened again.
  const place = question(page, 'Where?').getByRole('textbox')
  const vehicle = question(page, 'What is damaged?').getByRole('checkbox', { name: 'Vehicle' })
  async function picture(reader: Page) {
    await question(reader, 'Photos').scrollIntoViewIfNeeded() // it loads when it is seen
    await question(reader, 'Photos').locator('img').first().waitFor()
  }
  await place.fill('Hall 2, gate 4')
  await addPicture(page)
  await picture(page)

  // From now on the server hears of nothing that is written, and then says that it knows nobody.
  const written = later()
  // Every call to the service hangs here until the promise is resolved, and is then answered with
  // 401. Both changes below are made while the calls hang.
  await page.route('**/service/**', async (route) => {
    await written.promise
    await route.fulfill({ status: 401 })
  })
  await vehicle.check()
  await place.fill('Hall 2, gate 5')
  written.resolve()
  // The network itself stays up; the two events make the page react as if the connection had gone
  // and come back.
  await page.evaluate(() => ['offline', 'online'].forEach((name) => window.dispatchEvent(new Event(name))))
  await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
  // The block has to go before signing in, or that would get a 401, too.
  await page.unroute('**/service/**')
  // The server doesn't have the new words, so when they stand in the field again after signing in,
  // they must have been kept in the browser.
  expect(answer(REPORT, 't2place').value).not.toBe('Hall 2, gate 5')
  await app.signIn(page)

  await page.goto(`${app.origin}/#${link(REPORT)}`)
  await expect.poll(() => place.inputValue()).toBe('Hall 2, gate 5')
  await expect.poll(() => vehicle.isChecked()).toBe(true)
  await picture(page)
  await page.getByRole('button', { name: 'Send form' }).click()
  // L1 is the state after sending, in which the form lies with its recipient.
  await expect.poll(() => stored(REPORT).flowState).toBe('L1')

  // His language has to be set before his page opens, because the headings are looked up in
  // English.
  app.tenant().users.get('u2')!.language = 'en'
  const jonas = await app.openLink(link(REPORT), { as: 'jonas' })
  await question(jonas, 'Where?').getByText('Hall 2, gate 5').waitFor()
  await picture(jonas)
})

test('a form that is sent at once takes the photos along that the phone still makes smaller', async () => {
  // The photo question becomes required, so the form can be sent only if pictures that aren't
  // finished yet count as an answer.
  const items = stored(REPORT).items.map((item) => (item.id === 't2photo' ? { ...item, required: true } : item))
  formsOf(app.tenant()).forms.set(REPORT, { ...stored(REPORT), items })
  const page = await app.openLink(link(REPORT), PHONE)
  // Drawing is held back until the test calls drawNow. This has to be in place before files are
  // chosen. The real function is kept in "draw", as the new one takes its name and would otherwise
  // call itself.
  await page.evaluate(() => {
    const draw = createImageBitmap
    const waits = new Promise((resolve) => Object.assign(window, { drawNow: resolve }))
    window.createImageBitmap = async (file: ImageBitmapSource) => waits.then(() => draw(file))
  })
  await question(page, 'Where?').getByRole('textbox').fill('Hall 2')
  const add = question(page, 'Photos').getByRole('button', { name: 'Add image' })
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), add.tap()])
  await chooser.setFiles(['backend/document/demo/files/quay.jpg', 'public/images/logo.png'])
  // Send is tapped while neither picture is ready; both are let go afterwards.
  await page.getByRole('button', { name: 'Send form' }).tap()
  // This is a string because TypeScript knows of no drawNow.
  await page.evaluate('drawNow()')
  await expect.poll(() => stored(REPORT).flowState).toBe('L1')
  // The state alone isn't enough: a form could have been sent with one photo, or with none.
  expect(answer(REPORT, 't2photo').values).toHaveLength(2)
})

test('what is to be done after sending a form stays until it is read, and stands with the form', async () => {
  const report = stored(REPORT)
  // The message belongs to L1, the state that the form reaches by being sent.
  const L1 = { en: 'Please print it\nand hand it in by Friday.' }
  formsOf(app.tenant()).forms.set(REPORT, { ...report, stateMessages: { ...report.stateMessages, L1 } })
  const page = await app.openLink(link(REPORT))
  await question(page, 'Where?').getByRole('textbox').fill('Hall 2')
  await question(page, 'What is damaged?').getByRole('checkbox', { name: 'Vehicle' }).check()
  await page.getByRole('button', { name: 'Send form' }).click()
  const told = page.getByRole('alertdialog', { name: 'The form has been sent' })
  await told.getByText('hand it in by Friday').waitFor()
  await told.getByRole('button').click()
  // The popup has to be gone first, so that the text found below is the one in the form's own
  // dialog.
  await told.waitFor({ state: 'detached' })
  await page.goto(`${app.origin}/#${link(REPORT)}`)
  await page.getByRole('dialog').getByText('hand it in by Friday').waitFor()
})

/** A draft with all kinds of questions, as the page of its template creates it. */
function addDraft(change: (form: StoredForm) => StoredForm = (form) => form) {
  const { templates, forms } = formsOf(app.tenant())
  // The change is applied before the draft is stored, and the id is fixed, so a second call in the
  // same test would replace the first draft.
  forms.set('draft', change(draftOf(templates.get('t3')!, 'draft', 'u4')))
  return 'draft'
}

test('on a phone a tap far below a word that is still composed answers what lies under the finger', async () => {
  const page = await app.openLink(link(addDraft()), PHONE)
  await question(page, 'Your message').getByRole('textbox').tap()
  const keyboard = await page.context().newCDPSession(page)
  // The word is left in composition, as a phone's keyboard does before a word is finished, with
  // the cursor behind its five letters.
  await keyboard.send('Input.imeSetComposition', { text: 'Hello', selectionStart: 5, selectionEnd: 5 })
  // Several rows offer this choice; the last one lies farthest below the text field.
  const wanted = question(page, 'What interests you?').getByRole('radio', { name: 'A little' }).last()
  await wanted.scrollIntoViewIfNeeded()
  const { x, y } = (await wanted.boundingBox())!
  // This taps a bare point and doesn't follow the element as a locator would. If the page moved
  // when the field lost its focus, the tap would hit something else.
  await page.touchscreen.tap(x + 5, y + 5)
  await expect.poll(() => wanted.isChecked()).toBe(true)
  // Exactly one choice may be set, so a neighbour wasn't hit as well. Options are left out,
  // because the selected entry of a select element also matches :checked.
  expect(await page.locator('.zv-form :checked:not(option)').count()).toBe(1)
  expect(await question(page, 'Your message').getByRole('textbox').inputValue()).toBe('Hello')
})

test('a choice counts when the mouse slips on its words', async () => {
  const page = await app.openLink(link(REPORT))
  const damaged = question(page, 'What is damaged?')
  await damaged.scrollIntoViewIfNeeded()
  const { x, y, height } = (await damaged.getByText('Vehicle').boundingBox())!
  await page.mouse.move(x + 10, y + height / 2)
  await page.mouse.down()
  // Between press and release the mouse moves 6 pixels to the right and 2 down, which makes it a
  // short drag over the text instead of a still click.
  await page.mouse.move(x + 16, y + height / 2 + 2, { steps: 3 })
  await page.mouse.up()
  await expect.poll(() => damaged.getByRole('checkbox', { name: 'Vehicle' }).isChecked()).toBe(true)
})

test('every kind of question can be answered, taken back and found again', async () => {
  const id = addDraft()
  const page = await app.openLink(link(id))
  const name = question(page, 'Your name').getByRole('textbox')
  // Sending without the required name has to lead the focus to that field.
  await page.locator('.zv-form-buttons').getByRole('button').first().click()
  await expect.poll(() => name.evaluate((field) => field === document.activeElement)).toBe(true) // it is missing
  await name.fill('Tom')
  await question(page, 'Your message').getByRole('textbox').fill('One\nTwo')
  // Choosing "Other…" brings up a text field in the same question, which the next line fills.
  await question(page, 'Subject').getByRole('combobox').selectOption('Other…')
  await question(page, 'Subject').getByRole('textbox').fill('Lights')
  const phone = question(page, 'How may we answer?').getByRole('radio', { name: 'Phone' })
  await phone.click()
  // A plain radio button can't be cleared by clicking it again; here the second click has to take
  // the answer back. The keys below do the same with Space and Delete.
  await phone.click()
  await expect.poll(() => phone.isChecked()).toBe(false)
  await phone.press('Space')
  expect(await phone.isChecked()).toBe(true)
  await phone.press('Delete')
  await expect.poll(() => phone.isChecked()).toBe(false)
  await question(page, 'On which days?').getByRole('checkbox', { name: 'Wednesday' }).check()
  await question(page, 'Preferred date').getByRole('button').click()
  // No day is picked: Done takes the one that is offered, so the check below can expect the
  // current year.
  await page.getByRole('button', { name: 'Done' }).click()
  await question(page, 'Time').getByRole('button', { name: 'Select time' }).click()
  await page.keyboard.type('12')
  // With 12 typed, clicking the button named PM has to end at midnight, which is stored as hour 0.
  await question(page, 'Time').getByRole('button', { name: 'PM' }).click()
  // Zero is the hardest answer to keep, as careless code takes it for none. It is checked in the
  // data and once more after reopening.
  await question(page, 'How do you like our harbour?').getByText('0', { exact: true }).click()
  const cranes = question(page, 'What interests you?').getByRole('radiogroup', { name: 'Cranes' })
  await cranes.getByRole('radio', { name: 'A little' }).click()
  await page.keyboard.press('Escape') // at once: what isn't saved yet goes with it

  const answers = () => Object.fromEntries(stored(id).items.map((item) => [item.id, item]))
  // This was the last answer given, so the poll waits for it, and the rest can then be compared
  // once. It stands at index 1 because Cranes is the second row.
  await expect.poll(() => answers().t3grid?.values?.[1]).toEqual({ rowId: 't3gridr2', columnId: 't3gridc2' })
  // The days keep their places: the middle one of three is chosen, and the others stay null.
  expect(answers()).toMatchObject({
    t3name: { value: 'Tom' },
    t3text: { value: 'One\nTwo' },
    t3topic: { otherValue: 'Lights' },
    t3days: { values: [null, 't3days2', null] },
    t3day: { year: new Date().getFullYear() },
    t3time: { hour: 0, minute: 0 },
    t3rate: { value: 0 },
  })

  // The form has to be closed first, so that what is found below comes from opening it anew.
  await page.locator('.zv-form').waitFor({ state: 'detached' })
  await page.goto(`${app.origin}/#${link(id)}`)
  await expect.poll(() => question(page, 'Subject').getByRole('textbox').inputValue()).toBe('Lights')
  await expect.poll(() => cranes.getByRole('radio', { name: 'A little' }).isChecked()).toBe(true)
  expect(
    await question(page, 'How do you like our harbour?').getByRole('radio', { name: '0', exact: true }).isChecked(),
  ).toBe(true)
})

test('of two recipients with the same form the second one learns that it is done', async () => {
  app.tenant().users.get('u1')!.language = 'en'
  const visits = (['mara', 'tom'] as const).map((as) => app.openLink(link('f11'), { as }))
  const [mara, tom] = (await Promise.all(visits)) as [Page, Page]
  const complete = (page: Page) => page.getByRole('button', { name: 'Mark as completed' })
  await complete(tom).waitFor()
  await complete(mara).click()
  // Tom may click only when Mara's step is stored, otherwise either of them could be the first.
  await expect.poll(() => stored('f11').flowState).toBe('CONFIRM')
  await complete(tom).click()
  await tom.getByText('All good, already sent').waitFor()
  // Nobody closes the form here; it has to go by itself once Tom has learned that it is done.
  await tom.locator('.zv-form').waitFor({ state: 'detached' })
})

/** Opens a report for both of its recipients, who can say what it costs. */
async function openForBoth() {
  const { forms, templates } = formsOf(app.tenant())
  // Either of the two may act alone; u5 becomes the sender, so neither of them looks at a form of
  // their own.
  const both = { userIds: ['u2', 'u4'], userGroupIds: [] }
  const recipients = { L2: [{ id: 'both', restriction: both }] }
  // The recipients are set in the template as well as in the form, so both say the same about the
  // next step.
  templates.set('t2', { ...templates.get('t2')!, recipients })
  // The form starts out as already sent, in L1, with both as its present receivers.
  forms.set(REPORT, { ...stored(REPORT), startedBy: 'u5', flowState: 'L1', recipients, receivers: { L1: both } })
  app.tenant().users.get('u2')!.language = 'en'
  const visits = (['jonas', 'tom'] as const).map((as) => app.openLink(link(REPORT), { as }))
  const [jonas, tom] = (await Promise.all(visits)) as [Page, Page]
  const costs = question(tom, 'Estimated costs').getByRole('textbox')
  await costs.waitFor()
  return { jonas, tom, costs }
}

test('what one of two recipients writes into a form stands there for the other one before they answer, too', async () => {
  const { jonas, tom, costs } = await openForBoth()
  // The page's timers come under the test's control only if the clock is in place when the page
  // loads, hence the reload.
  await tom.clock.install()
  await tom.reload()
  await tom.goto(`${app.origin}/#${link(REPORT)}`)
  await costs.waitFor()
  await question(jonas, 'Estimated costs').getByRole('textbox').fill('450 EUR')
  // Tom's clock may run on only when the server has the words, or his page would ask too early and
  // get the old ones.
  await expect.poll(() => answer(REPORT, 't2cost').value).toBe('450 EUR')
  // Fifteen seconds of timers run at once, without the test waiting that long.
  await tom.clock.runFor(15_000)
  await expect.poll(() => costs.inputValue()).toBe('450 EUR')
})

test('a form that a colleague passes on while somebody writes is shown as it is now, with the words', async () => {
  const { jonas, tom, costs } = await openForBoth()
  await jonas.getByRole('button', { name: 'Ok, next' }).click()
  // Tom must start to write after the form has moved on, while his page still shows it in L1.
  await expect.poll(() => stored(REPORT).flowState).toBe('L2')

  await costs.fill('450 EUR')
  await tom.getByRole('alertdialog', { name: 'This is no longer possible' }).getByRole('button').click()
  // getByText doesn't look into fields, so the words now stand as plain text in the form of the
  // next step, and weren't lost with the refusal.
  await question(tom, 'Estimated costs').getByText('450 EUR').waitFor()
  // Tom is a recipient of L2 as well, so he can finish the form from here.
  await tom.getByRole('button', { name: 'Mark as completed' }).click()
  await expect.poll(() => stored(REPORT).flowState).toBe('CONFIRM')
})

test('a form that takes longer waits in its list, and says in its place when the server refuses it', async () => {
  const page = await app.openLink('/instance/t1/list')
  const entry = page.locator('.zv-form-entry').first()
  const complete = page.getByRole('button', { name: 'Mark as completed' })
  await entry.click()
  await complete.waitFor()
  // Saving is held until the test releases it. That keeps the form in its waiting state long
  // enough to be looked at in the list.
  const save = await app.hold('PUT /service/flow/v1/form/f11')
  // The step after saving is refused with 400. It has to be set up before the click, as both calls
  // follow from it.
  await app.cause('fail', { status: 400, match: 'PUT /service/flow/v1/form/action' })
  await complete.click()
  await entry.getByText('Waiting to be sent').click()
  // The form is open again before the refusal comes, so the message has to appear in it and not in
  // the list.
  await page.getByRole('button', { name: 'Edit', exact: true }).waitFor()
  await save.release()
  await page.getByText('This could not be sent').waitFor()
  // The refused step must have left the stored form where it was.
  expect(stored('f11').flowState).toBe('L1')
  // The refusal was for one call, so the same button works on the second try.
  await complete.click()
  await expect.poll(() => stored('f11').flowState).toBe('CONFIRM')
  await page.locator('.zv-form').waitFor({ state: 'detached' })
})

test('whoever looks something up while filling in a form comes back to the same question', async () => {
  const page = await app.openLink('/instance/t3/list', PHONE)
  await page.getByRole('button', { name: 'Send new form' }).click()
  const files = question(page, 'Files')
  await question(page, 'Your name').waitFor()
  // Parts that load or get their height when they are first seen do so now. Otherwise the position
  // measured below could still shift.
  for (const part of await page.locator('.zv-question').all()) await part.scrollIntoViewIfNeeded()
  // The position is relative to the window, so it also tells how far the page is scrolled. Without
  // a box it is 0, and the poll goes on instead of failing.
  const place = async () => Math.round((await files.boundingBox())?.y ?? 0)
  const before = await place()
  // Changing the hash leaves the form without a reload and adds a step to the history, which
  // goBack then undoes.
  await page.evaluate(() => (location.hash = '#/my-events'))
  await page.getByRole('heading', { name: 'Events' }).first().waitFor()
  await page.goBack()
  await expect.poll(place).toBe(before)
})

test('whoever turns the phone while writing in a form still sees the field, and whoever reads on sees that', async () => {
  const page = await app.openLink('/instance/t3/list', PHONE)
  await page.getByRole('button', { name: 'Send new form' }).click()
  const field = question(page, 'Your email address').getByRole('textbox')
  await field.click()
  const turn = async (width: number, height: number) => {
    await page.setViewportSize({ width, height })
    await rendered(page)
  }
  const isSeen = async () => {
    const { y } = (await field.boundingBox())!
    // The field counts as seen when its upper edge is inside the window, for example between 0 and
    // 200 after the phone is turned on its side.
    return y > 0 && y < page.viewportSize()!.height
  }
  await turn(390, 500) // the keyboard takes the rest
  await turn(844, 200)
  expect(await isSeen()).toBe(true)
  await turn(390, 500)
  expect(await isSeen()).toBe(true)
  // Scrolling on before this time is over would let the app bring the field back. The number is
  // passed in because the function runs in the page.
  await page.evaluate((ms) => new Promise((done) => setTimeout(done, ms)), TURNED) // the app looks once more
  await question(page, 'Files').scrollIntoViewIfNeeded()
  await rendered(page)
  // The field was never left, but the reader has scrolled on to another question, so this change
  // of height must not pull the page back.
  await turn(390, 400)
  expect(await isSeen()).toBe(false)
})
