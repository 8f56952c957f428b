// @vitest-environment node
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { registrationOf } from '../backend/user/registrations'
import { drag, PHONE, rendered, useApp } from './support'

/**
 * Drives the registration in a real browser, from an invitation code, a link or an address up to
 * the dashboard. Tests come in either through openRegistration, which leaves the page at the first
 * field of the chosen way, or through a link that carries the code, and several end with finish,
 * which sets the password. They share the tenant's data with the server: users and properties are
 * changed before or in the middle of a run and looked at afterwards. Codes that the server makes
 * up come from its outbox, so lastMessage has to be called after the step that sends one.
 */
const app = useApp()

const NEW_PASSWORD = 'Brand-new-1'
/**
 * The last match is taken because a page and the dialogs above it can hold buttons of the same
 * name, and a click on several matches would throw. The exact name keeps longer names that contain
 * it out.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
/**
 * A locator is looked up anew at each use, so the same expression serves the field of the
 * invitation code and, later, that of the code from a message.
 */
const code = (page: Page) => page.locator('input[name=code]')
/**
 * Looks only inside the alert, so a "Close" of the registration below it is not hit.
 */
const closePopup = (page: Page) => page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()

/**
 * Enter goes to whatever has the focus. Callers rely on fill() or the page having put it into the
 * right field just before.
 */
const submit = (page: Page) => page.keyboard.press('Enter')

/**
 * Here `way` is the label of the button that chooses how to register. With a link the alert has to
 * be closed first, since it lies above the buttons that the next steps press.
 */
async function openRegistration(way: string, link?: string) {
  const page = await app.open(link)
  if (link) await closePopup(page) // which asks for a sign-in
  await app.showWaysIn(page)
  await press(page, 'Use your own password')
  await press(page, 'Create account')
  await press(page, way)
  return page
}

/**
 * Expects the step before the password to be open and valid. The address can change before the
 * last dialog has gone, so the count of dialogs is polled instead of read once.
 */
async function finish(page: Page) {
  await press(page, 'Next')
  await page.getByLabel('Your new password').fill(NEW_PASSWORD)
  await press(page, 'Done, let me in!')
  await page.waitForURL(/dashboard/)
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
}

/** What would have been sent last. */
async function lastMessage() {
  // Reads the outbox once, without waiting. Callers therefore first wait for a text that shows the
  // server has answered, or send the request themselves; with an empty outbox they would get
  // undefined.
  const { data } = await app.ask('/test/outbox')
  return (data as { to: string; code: string; link: string }[]).at(-1)!
}

test('an invited person joins with the keyboard alone, and goes on in the own language', async () => {
  // This is the live record and no answer of the server, so the change of its language can be
  // watched at the end of the test.
  const record = app.tenant().users.get('u9')!
  record.language = 'de' // that of the person who has sent the invitation
  const page = await openRegistration('Do you have an invitation code?')
  const { keyboard } = page
  // What judges phone numbers comes when the form has been sent already.
  let letIn = () => {}
  // The promise runs its function at once, so letIn is already the real resolver when the route is
  // set up. Until it is called, the module with the phone rules stays on its way.
  const isSent = new Promise<void>((resolve) => (letIn = resolve))
  // Listening starts before the form is open. If it started only where the result is awaited, the
  // request could have gone out unnoticed and the test would hang.
  const judge = page.waitForRequest(/assets\/max-.*js/)
  await page.route('**/assets/max-*.js', (route) => isSent.then(() => route.continue()))
  // Looks at the focused field first and presses Tab until its text contains the name, giving up
  // after 21 presses. It only moves forward, so the calls below follow the order of the fields.
  const goTo = async (name: string) => {
    const isThere = (wanted: string) => document.activeElement?.closest('.zv-field')?.textContent?.includes(wanted)
    for (let i = 0; !(await page.evaluate(isThere, name)); i++) {
      if (i > 20) throw new Error(`No way to ${name}`)
      await keyboard.press('Tab')
    }
  }
  // The page itself must put the focus into the code field. Keys typed before that would go
  // elsewhere.
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('name'))).toBe('code')
  await keyboard.type('ABC123')
  await keyboard.press('Enter')
  await page.getByText('your email address is now verified').waitFor()

  await goTo('Given name')
  // Selects what the field may already hold, so the typing replaces it; the profile must have
  // exactly "Ewa" in the end.
  await keyboard.press('ControlOrMeta+A')
  await keyboard.type('Ewa')
  await goTo('Site')
  await keyboard.press('Enter')
  const sites = page.getByRole('dialog', { name: 'Site' })
  await sites.waitFor()
  await sites.getByLabel('Hamburg').focus()
  await keyboard.press('Space')
  await sites.getByRole('button', { name: 'Done' }).focus()
  await keyboard.press('Enter')
  await sites.waitFor({ state: 'detached' })
  await goTo('Office phone')
  // Typed the way people write numbers; it is stored without spaces and brackets, as +4930901820.
  await keyboard.type('+49 (30) 901820')
  await goTo('Web page')
  await keyboard.type('https://ewa.example')
  await goTo('Address')
  await keyboard.type('hamb')
  await page.getByRole('option').first().waitFor()
  // Leaving the field closes the list but chooses nothing: "hamb" stays as mere text. That is why
  // the list has to open again on the way back, where the arrow key and Enter then pick a real
  // place.
  await keyboard.press('Tab')
  await page.getByRole('option').first().waitFor({ state: 'detached' })
  await keyboard.press('Shift+Tab') // what stands there is no place yet
  await page.getByRole('option').first().waitFor()
  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await page.getByRole('img', { name: 'Hafenstraße 12, Hamburg' }).waitFor()
  await goTo('Desk') // only there since the site is Hamburg
  await keyboard.type('3.14')
  // The order of these three steps is the point. The module is known to be asked for, Enter sends
  // the form while it is still held, and only then is it let through. Released earlier, it could
  // be there before the form is sent.
  await judge
  await keyboard.press('Enter')
  letIn()

  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('name'))).toBe('password')
  // The first three are refused, each for another reason: "password1" is long enough,
  // "onlyletters" too. The accepted one has to be last because it leaves the form. It ends with a
  // space, yet the login below works without it, so the space must have been dropped.
  for (const [secret, message] of [
    ['short', 'at least 8 characters'],
    ['password1', 'easy to guess'],
    ['onlyletters', 'This password is too weak'],
    [`${NEW_PASSWORD} `, ''], // as it is copied
  ]) {
    await page.getByLabel('Your new password').fill(secret!)
    await submit(page)
    if (message) await page.getByText(message).waitFor()
  }
  await page.waitForURL(/dashboard/)

  const body = { username: 'eva@demo.example', password: NEW_PASSWORD, rememberMe: true }
  const login = await app.ask('/service/authentication/v1/login', { method: 'POST', body })
  const token = login.token!
  const { data } = await app.ask('/service/user/v1/u9', { token })
  expect(data).toMatchObject({ firstname: 'Ewa', custom2: '12,21', custom4: '+4930901820', custom8: '3.14' })
  // The place is stored as JSON text within one field, so it has to be parsed before its parts can
  // be compared.
  expect(JSON.parse(data.custom7)).toMatchObject({ displayName: 'Hafenstraße 12, Hamburg', locality: 'Hamburg' })
  const picture = await app.ask('/service/image/v1/user/u9/avatar', { token })
  expect(picture.headers.get('Content-Type')).toBe('image/jpeg')
  // It was set to "de" at the start. The new value may reach the server after the dashboard has
  // opened, hence the polling.
  await expect.poll(() => record.language).toBe('en')
  expect(await page.evaluate(() => document.documentElement.lang)).toMatch('en')
})

test('an invitation without an address asks for one, and for the code that is sent there', async () => {
  app.tenant().users.get('u8')!.invitedBy = 'u4' // a member, whose people need an address that is allowed
  // The first entry is the personnel number, which is filled in at the end of this test; emptying
  // the list lifts its write protection.
  app.tenant().properties.tenantConfigProfileFieldResponseList![0]!.writeProtection = []
  const page = await openRegistration('Do you have an invitation code?')
  await code(page).fill('DEF456')
  await press(page, 'Next')
  const address = page.getByLabel('Email or phone number')
  // The last address has 60 + 13 = 73 characters. If the field stopped at 64, a different address
  // would be sent without a word. The keys are pressed one by one as a person would, and since
  // that appends, the field is emptied first.
  for (const [typed, message] of [
    ['tom@other.example', 'this ending are not allowed'],
    ['tom@demo.example', 'already in use'],
    [`${'a'.repeat(60)}@demo.example`, 'at most 64 characters'], // and isn't cut to another one
  ]) {
    await address.fill('')
    await address.pressSequentially(typed!)
    await submit(page)
    await page.getByText(message!).waitFor()
  }
  // One digit off, 0 instead of 9 at the end. The next step shows the number as it was understood,
  // grouped in another way, so the slip can be seen and mended by going back.
  await address.fill('+49 151 23456780')
  await submit(page)
  await page.getByText('+49 1512 3456780').waitFor() // and is wrong
  await press(page, 'Back')
  await address.fill('+49 (151) 2345 6789')
  await submit(page)
  await page.getByText('Check your text message').waitFor()
  // A click beside the dialog must not end the registration: after "Cancel" the "Back" of the same
  // step is still there to be pressed.
  await page.mouse.click(5, 400) // by chance
  await press(page, 'Cancel')
  // Kept before the address is sent once more, as lastMessage gives only the newest. The code of
  // this first message must still be accepted after the second request.
  const first = await lastMessage()
  await press(page, 'Back')
  // The focus has to be back in the field before the next line, which presses Enter on whatever is
  // focused.
  await expect.poll(() => address.evaluate((input) => input === document.activeElement)).toBe(true)
  await submit(page) // once more, since nothing has come
  await page.getByText('Check your text message').waitFor()
  await page.getByText('+49 1512 3456789').waitFor()
  await expect.poll(() => code(page).evaluate((input) => input === document.activeElement)).toBe(true)

  // This is the invitation code DEF456, spelt differently and typed where the code from the
  // message belongs. It must be recognised as the old one and not just be called wrong.
  await code(page).fill('def 456')
  await press(page, 'Next')
  await page.getByText('Old code used').waitFor()
  await closePopup(page)
  expect(first.to).toBe('+4915123456789')
  await code(page).fill(first.code)
  await submit(page)
  await page.getByText('your phone number is now verified').waitFor()

  // The server finds that the number belongs to somebody else.
  await page.getByLabel('Personnel number').fill('P-1009')
  await press(page, 'Next')
  await page.getByText('another user has already set this value').waitFor()
  await page.getByLabel('Personnel number').fill('P-7777')
  // Whatever gets lost at the password step, finish must still reach the dashboard.
  await app.cause('lose', { match: '/password' }) // nobody notices
  await finish(page)
})

test.each([
  ['an own group opens it', ['u9'], 'Volunteers'],
  ["somebody else's says so without an error", [], 'leads to a group that you don’t belong to'],
])('a link that was opened before a registration to %s', async (_which, members, seen) => {
  // In the first case u9, who owns ABC123, becomes a reader of the group. In the second the list
  // is empty, so nothing is added and the link leads to a group that stays closed.
  app
    .tenant()
    .groups.get('g3')!
    .readerRestriction.userIds.push(...members)
  const page = await openRegistration('Do you have an invitation code?', '#/external/target?groupId=g3')
  await code(page).fill('ABC123')
  await press(page, 'Next')
  await page.getByText('your email address is now verified').waitFor()
  await finish(page)
  // The text can also stand in parts of the page that are hidden, so only visible matches count.
  await page.getByText(seen).filter({ visible: true }).first().waitFor()
  expect(await page.getByRole('alertdialog').count()).toBe(0)
  // The start page names the group, too, before the link is followed.
  await expect.poll(() => page.url().includes('groupId=g3')).toBe(members.length > 0)
})

// Two codes have the right form but are unknown or used up. The other two fail by their form:
// "ABC1" has 4 characters instead of 6, and "ABC-123" has a hyphen.
test.each([
  ['XXXXXX', 'The code you entered is not valid.'],
  ['ABC1', 'exactly 6 letters'],
  ['ABC-123', 'letters and numbers only'],
  ['USED99', 'This invitation has been used.'],
])('%s as an invitation code', async (typed, message) => {
  const page = await openRegistration('Do you have an invitation code?')
  await code(page).pressSequentially(typed)
  await press(page, 'Next')
  await page.getByText(message).first().waitFor()
})

test.each([
  ['registrationWithEmailAllowed', 'new@demo.example', 'only register with an invitation'],
  ['smsSelfRegistrationEnabled', '+49 151 23456789', 'You must enter your email address'],
] as const)('who registers while the organisation turns off %s reads so', async (way, typed, message) => {
  const page = await openRegistration('Sign up with email or phone number')
  // Turned off only once the form is open, so the page still offers this way and the refusal comes
  // as an answer to the sent form. It has to appear there and not as an alert.
  app.tenant().properties[way] = false
  await page.getByLabel('Email or phone number').fill(typed)
  await submit(page)
  await page.getByText(message).waitFor()
  expect(await page.getByRole('alertdialog').count()).toBe(0)
})

test('a code that has been replaced leads to the new one, in the mail or at an admin, typed or as a link', async () => {
  // This turns both invitation codes into old ones. ABC123 belongs to u9, who gets a new one by
  // mail; DEF456 belongs to u8, who has no address and is sent to an admin instead.
  for (const id of ['u8', 'u9']) {
    registrationOf(app.tenant(), id)!.readers.add('u4')
    app.tenant().users.get(id)!.superior = true
  }
  const page = await openRegistration('Do you have an invitation code?')
  await code(page).fill('ABC123')
  await press(page, 'Next')
  await page.getByText('Old code used').waitFor()
  await closePopup(page)
  await code(page).fill((await lastMessage()).code)
  await submit(page)
  await page.getByText('your email address is now verified').waitFor()

  // The old code is used a second time, after the new one has worked, and now as a link: it must
  // lead to the same answer as the typed one.
  const other = await app.open('#/external/register?code=ABC123')
  await other.getByText('Old code used').waitFor()
  const onPaper = await app.open('#/external/register?code=DEF456')
  await onPaper.getByText('An app admin can give you the new code').waitFor()
})

test.each([0, 1])(
  'who is deleted after step %i is told that the code has ended, not that a new one was sent',
  async (steps) => {
    const page = await app.open('#/external/register?code=ABC123')
    if (steps) await press(page, 'Next')
    // Step 0 is the profile, step 1 the password. The text filled in next serves for both fields,
    // as a name it only has to be something.
    const field = page.getByLabel(steps ? 'Your new password' : 'Given name')
    await field.fill(NEW_PASSWORD)
    // Deleted between filling and sending, so the page can learn of it only from the answer.
    app.tenant().users.get('u9')!.state = 'DELETED'
    await submit(page)
    await page.getByText('has expired').waitFor()
  },
)

test('a code for a new password is taken for what it is, however it is typed', async () => {
  await app.ask('/service/user/v1/newpassword', { method: 'POST', body: { username: 'tom@demo.example' } })
  const page = await openRegistration('Do you have an invitation code?')
  // The code is made lower case, gets a space before its last character and one at each end:
  // "ABCDEF" would be typed as " abcde f ". It goes into the field for invitation codes and must
  // still lead to the choice of a password.
  await code(page).pressSequentially(` ${(await lastMessage()).code.toLowerCase().replace(/.$/, ' $&')} `)
  await press(page, 'Next')
  await page.getByText('Choose your new password').first().waitFor()
})

test('a link asks for the second factor that the organisation wants', async () => {
  const page = await app.open('#/external/register?code=TWOFA1&tenantKey=hafenwerk')
  await press(page, 'Agree')
  // The code has to survive the question before it, so that nobody has to type what the link
  // already holds.
  await expect.poll(() => code(page).inputValue()).toBe('TWOFA1')
  const factor = page.getByLabel('Badge number')
  // A wrong number first: the message must name the field, and the step must stay open for the
  // right one.
  await factor.fill('1')
  await submit(page)
  await page.getByText('The value in the field “Badge number”').waitFor()
  await factor.fill('4711')
  await submit(page)
  await page.getByText('is now verified').first().waitFor()
  await finish(page)
})

test('a code that an invited person has asked for by mail leads to the second factor, too', async () => {
  app.tenant().properties.tenantConfigProfileFieldResponseList![0]!.multiFactorAuth = true
  // Object.assign returns the same live record, so this sets the personnel number that the second
  // factor is compared with and reads the username in one go.
  const { username } = Object.assign(app.tenant().users.get('u9')!, { custom1: 'P-1' })
  const page = await openRegistration('Sign up with email or phone number')
  await page.getByLabel('Email or phone number').fill(username!)
  await submit(page)
  await page.getByText('Check your email').waitFor()
  await code(page).fill((await lastMessage()).code)
  await submit(page)
  await page.getByLabel('Personnel number').fill('P-1')
  await submit(page)
  await page.getByText('is now verified').first().waitFor()
})

test('who registers alone is asked for no second factor, which only people who were invited have', async () => {
  app.tenant().properties.tenantConfigProfileFieldResponseList![0]!.multiFactorAuth = true
  const body = { username: 'new@demo.example', language: 'en' }
  // Registers through the service and not through the form, so only the link from the message is
  // left to test. The setting is the same as in the test before, but there the person had been
  // invited.
  await app.ask('/service/registration/v1/', { method: 'POST', body })
  const page = await app.open(`#/external/register?code=${(await lastMessage()).code}`)
  await page.getByText('is now verified').first().waitFor()
})

test('a link of the message ends the session of whoever is signed in, but deletes nothing that was written; a wrong one says what to do', async () => {
  const page = await app.openGroup()
  await page.getByLabel('Send a message').fill('Half')
  // With a wrong code nobody is signed out: once the alert is closed, the page goes back to the
  // group.
  await page.goto(`${app.origin}/#/c?c=XXXXXX`)
  await page.getByText('ask for a new one').waitFor()
  await closePopup(page)
  await page.waitForURL(/group/)

  await page.goto(`${app.origin}/#/external/invitation?code=ABC123`)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }).click()
  await page.getByText('your email address is now verified').waitFor()
  // Waits from before finish, which sets off the request. That u9 is asked for shows that the
  // session now belongs to the invited person.
  const profile = page.waitForRequest(/service\/user\/v1\/u9/)
  await finish(page)
  await profile
  // The draft was written in the session that has ended; it must outlive the change of person.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).toContain('Half')
})

test('a registration goes on when the page below is pressed while its next step is loading', async () => {
  const page = await app.open()
  await page.getByRole('button', { name: 'Send inquiry' }).first().waitFor()
  // Each beginning is a function, so that it runs only after the route for its module is in place.
  const steps = [
    { name: 'Profile', begin: () => page.goto(`${app.origin}/#/external/register?code=ABC123`), below: 'Sites' },
    { name: 'Password', begin: () => press(page, 'Next'), below: 'To the start page' },
  ]
  for (const { name, begin, below } of steps) {
    // The promise resolves with the held request itself. The step cannot load until continue() is
    // called on it, which leaves time to press something on the page below.
    const held = new Promise<Route>((hold) => void page.route(`**/assets/RegisterFinish${name}-*.js`, hold))
    await begin()
    const step = await held
    const left = page.url()
    await page.getByLabel(below).or(page.getByText(below)).filter({ visible: true }).first().click()
    // Proves that the press did lead elsewhere. Only then is the module let through, and the step
    // must still open.
    await page.waitForURL(({ href }) => href !== left)
    await step.continue()
  }
  await page.getByLabel('Your new password').waitFor()
})

test('a picture of the own is cropped and becomes the profile picture', async () => {
  const page = await app.open('#/external/register?code=ABC123')
  await page.getByRole('button', { name: 'change', exact: true }).click()
  // The chooser has to be awaited before the press that opens it, or its event could be over
  // already. The path in the next line counts from the folder the tests are started in.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Select image file')])
  await chooser.setFiles('backend/document/demo/files/quay.jpg')
  await press(page, 'Done')
  // The cropped picture is shown as a data URL, made in the page before anything is uploaded.
  await page.locator('.picture img[src^="data:image/jpeg"]').waitFor()
  // Only the first upload is refused. The person is told so, but the registration goes on to the
  // password without the picture.
  await app.cause('fail', { status: 413, times: 1, match: '/image' })
  await press(page, 'Next')
  await page.getByText('Please try to upload smaller files.').waitFor()
  await closePopup(page)
  await page.getByLabel('Your new password').waitFor()
})

test('whoever adds the first name to a whole name from a list has it once', async () => {
  const invited = app.tenant().users.get('u9')!
  Object.assign(invited, { firstname: undefined, lastname: 'Noah Van den Berg' })
  const page = await app.open('#/external/register?code=ABC123')
  await page.getByLabel('Given name').fill('Noah')
  await press(page, 'Next')
  await page.getByLabel('Your new password').waitFor()
  // "Noah Van den Berg" stood in the last name alone. Once "Noah" is given as the first name, it
  // is taken off the front, and the alias is put together from both parts.
  expect(invited).toMatchObject({ firstname: 'Noah', lastname: 'Van den Berg', alias: 'Van den Berg, Noah' })
})

test('no slip ends a registration: reloading and leaving ask first, a swipe does nothing', async () => {
  const page = await app.open('', PHONE)
  await page.goto(`${app.origin}/#/external/register?code=ABC123`)
  const profile = page.getByRole('dialog', { name: 'Welcome' })
  const names = profile.getByLabel('Given name')
  await names.waitFor()
  const question = page.waitForEvent('dialog')
  // The reload cannot end before the browser's question is answered, so awaiting it here would
  // block. Dismissing the question stops it, and the error that may follow is swallowed.
  void page.reload().catch(() => undefined)
  await (await question).dismiss()

  // On the backdrop of a dialog that still opens the browser takes the swipe for its way back, which asks.
  await page.locator('.q-dialog__backdrop[class*=enter-active]').waitFor({ state: 'detached' })
  await drag(page, [40, 300], [300, 0])
  // count() does not wait, so the page needs a chance to draw first; otherwise the check could
  // pass before the question appears.
  await rendered(page)
  expect(await page.getByText('Discard changes?').count()).toBe(0)
  await page.keyboard.press('Escape')
  await page.getByText('Discard changes?').waitFor()
  expect(await names.isVisible()).toBe(true)

  // The camera has ended the phone's browser.
  await names.fill('Evelina')
  page.once('dialog', (leaving) => leaving.accept())
  await page.reload()
  await names.waitFor()
  expect(await names.inputValue()).toBe('Evelina')
  await press(page, 'Cancel')
  await press(page, 'Discard changes')
  await profile.waitFor({ state: 'detached' })
  // The code must leave the address as well, since opening that address begins the registration.
  expect(page.url()).not.toContain('ABC123')
})
