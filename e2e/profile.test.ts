// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { findPicture } from '../backend/document/ownPictures'
import { PHONE, rendered, useApp } from './support'

/**
 * Tests the user profile in a real browser, as its owner, a superior and an administrator see it:
 * reading, editing, locking out and deleting. A test usually opens a profile by its address, works
 * through the dialogs with press and field, and then compares the record that userOf takes from
 * the backend's tenant. The same record is also changed directly to set up a situation before the
 * page is opened. Failing and delayed answers are arranged through app.cause and app.hold, and
 * have to be in place before the step that sends the request.
 */
const app = useApp()
// userOf is declared further down, which works because the hook runs after the whole module has
// been evaluated.
beforeEach(() => void (userOf('u1').language = 'en'))

const dialog = (page: Page) => page.getByRole('dialog').last()
/**
 * Searches the whole page, not just the front dialog, as confirmations and menus lie outside it.
 * The last match is taken for the one on top.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
/** The one that has the focus can be called otherwise for the browser. */
const field = (page: Page, name: string) => dialog(page).locator(`input:is([name=${name}], [data-name=${name}])`)
const saveButton = (page: Page) => page.locator('#edit-profile-save-button')
/**
 * Gives the backend's own record, so assigning to it changes what the server answers next. An
 * unknown id yields undefined, and the following property access fails the test.
 */
const userOf = (id: string) => app.tenant().users.get(id)!
const isClosed = (page: Page) => expect.poll(() => page.getByRole('dialog').count()).toBe(0)

test('from a message to its author: a new role, the link, and into the chat with him', async () => {
  // Reading the clipboard needs the browser's permission. Without it the copied link could not be
  // checked.
  const page = await app.openGroup('g1', { as: 'mara', permissions: ['clipboard-read', 'clipboard-write'] })
  await page.locator('.zv-message__author', { hasText: 'Öztürk, Jonas' }).first().click()
  await page.getByRole('dialog', { name: 'Öztürk, Jonas' }).getByText('jonas@demo.example').waitFor()
  await press(page, 'Image: Öztürk, Jonas')
  await page.locator('.pswp--open').waitFor()
  await page.keyboard.press('Escape')
  // The picture viewer has to be gone completely; while it is closing it could still catch the
  // next click.
  await page.locator('.pswp').waitFor({ state: 'detached' })
  await press(page, 'Remove app superior role')
  await press(page, 'Yes, remove role')
  await dialog(page).getByText('app superior', { exact: true }).waitFor({ state: 'detached' })
  await dialog(page).getByRole('button', { name: 'Make app superior' }).waitFor()
  expect(userOf('u2').superior).toBe(false)

  await press(page, 'Copy profile link')
  // Copying finishes some time after the click, so the clipboard is read again until the link is
  // there.
  const copied = () => page.evaluate(() => navigator.clipboard.readText())
  await expect.poll(copied).toMatch(/#\/user-profile\?userId=u2$/)

  await press(page, 'Chat')
  await isClosed(page)
  await page.locator('.group-header__name', { hasText: 'Öztürk, Jonas' }).waitFor()
  await page.locator('.group-header__picture').click()
  // Waiting for a text of the loaded profile comes first. Counting at once could give 0 simply
  // because the dialog was still empty. Inside the chat with him, the button leading there is left
  // out.
  await dialog(page).getByText('Registered').waitFor()
  expect(await dialog(page).getByRole('button', { name: 'Chat' }).count()).toBe(0)
})

test('the own profile: what is wrong stands beside its field, a refused save loses nothing, a new picture shows at once', async () => {
  const page = await app.openHome()
  await page.locator('[id^=header-my-space-button]:visible').click()
  await press(page, 'Edit profile')
  // A single blank has to count as no surname at all.
  await field(page, 'inputUserSurName').fill(' ')
  // This is formally an address but runs script when opened, so the field must refuse it like a
  // malformed one.
  await field(page, 'inputUserCustomField6').fill('javascript:alert(1)')
  await saveButton(page).click()
  await dialog(page).getByText('Please enter a surname.').waitFor()
  await dialog(page).getByText('This doesn’t seem to be a valid URL.').waitFor()
  // People can't change their own address to sign in; the administrator tests further down fill in
  // the same field.
  expect(await field(page, 'inputUserEmail').isDisabled()).toBe(true)

  await field(page, 'inputUserSurName').fill('Kellermann')
  await field(page, 'inputUserCustomField6').fill('https://tom.example')
  await press(page, 'Edit avatar image')
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Select image file')])
  await chooser.setFiles('docs/start.png')
  await press(page, 'Done')
  // Before saving, the new picture exists in the page alone, as a data URL.
  await dialog(page).locator('img[src^="data:image/png"]').waitFor()

  // One failure, so the first save is refused and the second, with the same entries, succeeds.
  await app.cause('fail', { status: 500, times: 1, match: 'PUT /service/user/v1/u4/profile' })
  await saveButton(page).click()
  await page.getByText('The profile could not be saved').waitFor()
  await press(page, 'Close')
  expect(await field(page, 'inputUserSurName').inputValue()).toBe('Kellermann')

  // The address of the small picture in the header is compared before and after. If it stayed the
  // same, the browser could go on showing the old picture.
  const picture = () => page.locator('[id^=header-my-space-button]:visible img').getAttribute('src')
  const oldPicture = await picture()
  await saveButton(page).click()
  await page.getByRole('dialog', { name: 'My Space' }).getByText('Kellermann, Tom').waitFor()
  await expect.poll(picture).not.toBe(oldPicture)
  expect(userOf('u4')).toMatchObject({ lastname: 'Kellermann', custom6: 'https://tom.example' })
  expect(findPicture(app.tenant(), 'user u4')).toMatchObject({ mimeType: 'image/png', width: 640, height: 640 })
})

// Two lookups are under way and their answers arrive in reverse order. What counts is the address
// that stands in the field, not the answer that came last.
test('an administrator is told of a taken address, also when an older answer comes late', async () => {
  const page = await app.openLink('/user-profile?userId=u3', { as: 'mara' })
  await press(page, 'Edit profile')
  const email = field(page, 'inputUserEmail')
  await email.waitFor()
  // Holds back the lookup for the free address, while the one for the taken address is answered in
  // the meantime.
  const free = await app.hold('GET /service/user/v1/lookup')
  await email.fill('nobody@demo.example')
  await free.asked()
  await email.fill('tom@demo.example')
  await email.blur()
  const message = dialog(page).getByText('A user with this email address already exists.')
  await message.waitFor()
  // Registered before the release, as the answer may follow immediately.
  const late = page.waitForResponse(/lookup\?username=nobody/)
  await free.release()
  await (await late).finished()
  // The late answer has to be read completely and drawn before the message is checked. Otherwise
  // the check would pass before the answer could have removed it.
  await rendered(page)
  expect(await message.isVisible()).toBe(true)
  // Besides the message, the button has to stay locked, so the taken address can't be saved.
  expect(await saveButton(page).isDisabled()).toBe(true)

  await email.fill('lea.brandt@demo.example')
  await expect.poll(() => saveButton(page).isDisabled()).toBe(false)
  const phone = field(page, 'inputUserMobilePhoneNumber')
  await phone.fill('+49 171 3920099')
  await saveButton(page).click() // while the number is looked up
  // The save was pressed before the lookup had ended, so it has to go through afterwards without a
  // second click.
  await isClosed(page)
  expect(userOf('u3').username).toBe('lea.brandt@demo.example')
})

test('a company phone comes back with its number, as long as an address is left to sign in with', async () => {
  // Gives the person a second way to sign in, so that first one and then both can be taken away.
  Object.assign(userOf('u3'), { mobilePhoneNumber: '+491713920099', mobilePhoneNumberExists: true })
  const page = await app.openLink('/user-profile?userId=u3', { as: 'mara' })
  await press(page, 'Edit profile')
  const [email, phone] = [field(page, 'inputUserEmail'), field(page, 'inputUserMobilePhoneNumber')]
  const address = await email.inputValue()
  await phone.fill('')
  await email.fill('')
  await saveButton(page).click()
  // With address and number both empty there would be nothing to sign in with. The message may
  // stand at more than one field, hence first().
  await dialog(page).getByText('This field must be filled.').first().waitFor()
  await email.fill(address)
  await saveButton(page).click()
  await isClosed(page)
  // The number is really gone from the record, not stored as an empty string.
  expect(userOf('u3')).toMatchObject({ username: address, mobilePhoneNumber: undefined })
})

test('whoever corrects the address of an invited person can invite them there at once', async () => {
  const page = await app.openLink('/user-profile?userId=u9', { as: 'mara' })
  await press(page, 'Edit profile')
  await field(page, 'inputUserEmail').fill('eva@new.example')
  await saveButton(page).click()
  // Pressed right after saving: the invitation has to go to the new address, so it must not
  // overtake the change.
  await press(page, 'Send invitation by email')
  await expect.poll(() => userOf('u9')).toMatchObject({ username: 'eva@new.example', invitationSent: true })
})

/** What a browser keeps for other forms, and for whoever uses it next. */
const remembered = (page: Page) => dialog(page).locator('input[autocomplete]:not([autocomplete=off], :focus)').count()

test('an administrator corrects a surname without filling in what an import has left out; people are asked themselves', async () => {
  // Two gaps and one filled field. All three are compared after saving, so the edit may neither
  // demand the missing values nor touch the one that is there.
  const left = { firstname: undefined, custom2: undefined, custom4: 'ext. 12' }
  Object.assign(userOf('u4'), left)
  const page = await app.openLink('/user-profile?userId=u4', { as: 'mara' })
  await press(page, 'Edit profile')
  await field(page, 'inputUserSurName').fill('')
  await saveButton(page).click()
  await dialog(page).getByText('Please enter a surname.').waitFor()
  // In somebody else's profile no field beyond the focused one may invite the browser to fill in
  // or keep something.
  expect(await remembered(page)).toBe(0)
  await field(page, 'inputUserSurName').click()
  // Chromium offers neither the administrator's own name nor what was written under that of the field.
  expect(await field(page, 'inputUserSurName').getAttribute('autocomplete')).toBe('none')
  // A name of its own while focused keeps the browser from offering earlier entries for this
  // field. The field helper still finds it through data-name.
  expect(await field(page, 'inputUserSurName').getAttribute('name')).not.toBe('inputUserSurName')
  await field(page, 'inputUserSurName').fill('Brandis')
  // Not awaited here: the listener has to be in place before Enter is pressed, and the promise
  // settles with the submit event.
  const kept = page.evaluate(
    () =>
      new Promise((resolve) => {
        // Counted in the capture phase, before the form's own handlers run, so it shows the fields
        // as they are at the moment of sending.
        const read = () => resolve([...document.querySelectorAll('input[autocomplete=none]')].length)
        document.addEventListener('submit', read, { capture: true, once: true })
      }),
  )
  // Enter doesn't submit a form whose submit button is disabled, so the button has to be ready
  // first.
  await expect.poll(() => saveButton(page).isDisabled()).toBe(false)
  await page.keyboard.press('Enter')
  expect(await kept).toBe(0)
  await isClosed(page)
  expect(userOf('u4')).toMatchObject({ ...left, lastname: 'Brandis' })

  // The same record, now opened by its owner, with the given name still missing.
  const own = await app.openLink('/user-profile?userId=u4', { as: 'tom' })
  await press(own, 'Edit profile')
  await field(own, 'inputUserGivenName').click()
  // What Chromium fills in for the own name is no number to sign in with, and no address.
  expect(await field(own, 'inputUserMobilePhoneNumber').getAttribute('autocomplete')).toBe('none')
  await saveButton(own).click()
  // In the own profile the browser's help is welcome, so several fields keep their autocomplete.
  expect(await remembered(own)).toBeGreaterThan(1)
  // The owner is held to the required field that the administrator could leave empty a moment ago.
  await dialog(own).getByText('Please enter a given name.').waitFor()
})

test('a superior edits a profile without its address to sign in, which only administrators see', async () => {
  // Superiors may edit profiles when this property is set, so it has to be switched on before the
  // page is opened.
  app.tenant().properties.editUserProfileSuperiorEnabled = true
  // Jonas reads the app here, so his language has to fit the English labels too.
  userOf('u2').language = 'en'
  const page = await app.openLink('/user-profile?userId=u4', { as: 'jonas' })
  await press(page, 'Edit profile')
  await field(page, 'inputUserSurName').fill('Kellermann')
  expect(await field(page, 'inputUserEmail').count()).toBe(0)
  await saveButton(page).click()
  await isClosed(page)
  // The hidden field must not be sent as empty: the address to sign in stays as it was.
  expect(userOf('u4')).toMatchObject({ lastname: 'Kellermann', username: 'tom@demo.example' })
})

test('on a phone: deleted in the profile, and unknown to a link afterwards', async () => {
  const page = await app.openLink('/user-profile?userId=u9', { as: 'mara', ...PHONE })
  await press(page, 'Delete user')
  await press(page, 'Yes, delete')
  await isClosed(page)
  // The record remains in the tenant and is marked as deleted, which is why it can still be read
  // here.
  expect(userOf('u9').state).toBe('DELETED')
  await page.goto(`${app.origin}/#/user-profile?userId=nobody`)
  await page.getByRole('alertdialog').waitFor()
  // An unknown id ends in a message, with no empty profile dialog left behind it.
  await isClosed(page)
})

test('before somebody is locked out, administrators see what nobody else looks after, and can open it', async () => {
  const page = await app.openLink('/user-profile?userId=u2', { as: 'mara' })
  await press(page, 'Deactivate user')
  // The warning comes before the confirmation and lists things that would be left without anybody
  // in charge.
  await dialog(page).getByText('Only Öztürk, Jonas looks after this so far').waitFor()
  await press(page, 'Equipment')
  await page.getByRole('dialog', { name: 'Edit form' }).waitFor()
  // Closes the form and leads back to the warning, where "Cancel" ends the attempt. The second
  // round then goes through to the end.
  await page.keyboard.press('Escape')
  await press(page, 'Cancel')
  await press(page, 'Deactivate user')
  await press(page, 'Next')
  await press(page, 'Yes, deactivate')
  await dialog(page).getByRole('button', { name: 'Activate user', exact: true }).waitFor()
  expect(userOf('u2').enabled).toBe(false)
})

test('who leaves can be locked out where people are listed, not only deleted, and let in again', async () => {
  const page = await app.openLink('/app-admin/user-administration', { as: 'mara' })
  await page.getByPlaceholder('Search users').fill('Novak')
  await press(page, 'Menu: Novak, Eva')
  await press(page, 'Deactivate user')
  await press(page, 'Yes, deactivate')
  await page.getByText('Deactivated').waitFor()
  // Being locked out is kept apart from the state: an invited person stays invited, so letting
  // them in again restores what was there.
  expect(userOf('u9')).toMatchObject({ enabled: false, state: 'INVITED' })
  await press(page, 'Menu: Novak, Eva')
  await press(page, 'Activate user')
  await press(page, 'Yes, activate')
  await page.getByText('Deactivated').waitFor({ state: 'detached' })
  expect(userOf('u9').enabled).toBe(true)
})

test('nobody edits a profile that could not be loaded anew', async () => {
  const page = await app.openLink('/user-profile?userId=u3', { as: 'mara' })
  await dialog(page).getByText('Brandt', { exact: true }).waitFor()
  // The profile is on screen already; it is the renewed loading before editing that fails. Several
  // failures are set so that a repeated request doesn't succeed after all.
  await app.cause('fail', { status: 500, times: 9, match: 'GET /service/user/v1/u3' })
  await press(page, 'Edit profile')
  await page.getByText('went wrong while loading the profile').waitFor()
  // Neither the editor nor the profile stays open, so outdated values can't be saved over newer
  // ones.
  await isClosed(page)
})
