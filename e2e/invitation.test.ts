// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PHONE, useApp } from './support'

/**
 * The way of an invitation is followed from the form of the inviter to the new person's first
 * visit and to a third page where that person is found. The code read from the inviter's dialog
 * links the parts: it must be the one in the email, and it opens the registration. On the way
 * answers get lost after the server has done its work, which must neither clear the form nor stop
 * the registration. A second test lets one code of several fail to load.
 */
const app = useApp()

/**
 * Several buttons may share a name, such as "Close" or "Done" in a dialog over a page; the last
 * one in the document is pressed.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()

test('somebody is invited, registers with the code in another browser and is found', async () => {
  app.tenant().properties.inviteNotRegisteredUsersProtection = []
  const inviter = await app.openLink('/userdirectory', PHONE)
  await press(inviter, 'Add user')
  const form = inviter.getByRole('dialog', { name: 'Add user' })
  const done = form.getByRole('button', { name: 'Done' })
  const address = form.getByLabel('Invitee email or phone number')
  await expect.poll(() => address.evaluate((input) => input === document.activeElement)).toBe(true)
  await address.fill('lea@demo.example')
  await form.getByText('already exists').waitFor()
  await form.getByRole('button', { name: 'Brandt, Lea' }).waitFor() // who may be hard to find, being deactivated
  expect(await done.isDisabled()).toBe(true)
  await address.fill('nele@demo.example')
  await form.getByLabel('Given name').fill('李')
  // A blank is enough to enable "Done", but pressing it brings the message instead of an
  // invitation.
  await form.getByLabel('Surname').fill(' ')
  await expect.poll(() => done.isEnabled()).toBe(true)
  await done.click()
  await form.getByText('Please enter a surname.').waitFor()
  await form.getByLabel('Surname').fill('Neuhaus')
  await form.getByRole('button', { name: 'Site' }).click()
  await inviter.getByLabel('Berlin').check()
  await press(inviter, 'Done')

  // Two answers are lost: everything stays as it was typed, and the next try makes no second person.
  await inviter.route('**/appinvitation', async (route) => void (await route.fetch(), await route.abort()), {
    times: 2,
  })
  // `route.fetch` lets the request reach the server before its answer is thrown away. The person
  // therefore exists there already when "Done" is pressed again below.
  await done.click()
  await inviter.getByText('User not invited').waitFor()
  await press(inviter, 'Close')
  await done.click()
  const instructions = inviter.getByRole('dialog', { name: 'Send code' })
  await instructions.getByText('Neuhaus, 李').waitFor()
  expect(await inviter.getByText('That worked').count()).toBe(0) // nobody has been invited yet
  // The pattern spans the whole text, so a longer text that merely contains six capitals or digits
  // isn't taken for the code.
  const code = (await instructions.getByText(/^[A-Z\d]{6}$/).textContent())!
  const [sheet] = await Promise.all([
    inviter.waitForEvent('download'),
    instructions.getByRole('button', { name: 'Download PDF' }).click(),
  ])
  expect(sheet.suggestedFilename()).toBe('Registration_guide_Neuhaus_李.pdf')
  await instructions.getByRole('button', { name: 'Send invitation by email' }).click()
  await instructions.waitFor({ state: 'detached' })
  const { data: outbox } = await app.ask('/test/outbox')
  // The email must carry the same code that the dialog showed, not a new one.
  expect(outbox.at(-1)).toMatchObject({ to: 'nele@demo.example', code })
  await inviter.getByText('Invitation by email still open').waitFor()

  // Nobody notices that the answers to the code and the password are lost.
  for (const match of ['/confirmation/code', '/password']) await app.cause('lose', { match })
  // The invitee comes with nothing but the code, and the site that the inviter chose is there
  // already.
  const invitee = await app.open(`#/external/register?code=${code}`)
  await invitee.getByRole('button', { name: /^Site.*Berlin/ }).waitFor()
  await press(invitee, 'Next')
  await invitee.getByLabel('Your new password').fill('Brand-new-1')
  await press(invitee, 'Done, let me in!')
  // The password leads straight into the app, without a separate sign-in.
  await invitee.waitForURL(/dashboard/)

  const elsewhere = await app.openLink('/userdirectory')
  await elsewhere.getByLabel('Search users').fill('neuh')
  const found = elsewhere.locator('.zv-person', { hasText: 'Neuhaus, 李' })
  await found.getByText('Registered').waitFor()
})

test('a code that fails to load can be asked for again, and never stands in a document', async () => {
  app.tenant().properties.inviteNotRegisteredUsersProtection = []
  const page = await app.openLink('/userdirectory')
  await press(page, 'Advanced')
  await page.locator('.zv-filter', { hasText: 'Onboarding' }).click()
  await page.getByRole('option', { name: 'Created or invited' }).click()
  await press(page, 'Search users')
  // Just the first request for Eva's code fails, so "Try again" can succeed later.
  await app.cause('fail', { status: 500, times: 1, match: 'code/user/u9' })
  await press(page, 'Invite created users')
  const dialog = page.getByRole('dialog', { name: 'Send code' })
  const eva = dialog.locator('.zv-person', { hasText: 'Novak, Eva' })
  const again = eva.getByRole('button', { name: 'Try again' })
  await again.waitFor()

  // Browsers that can't show the PDF save it.
  const isThere = Promise.any([
    page.waitForEvent('popup').then((pdf) => pdf.waitForURL(/^blob:/)),
    page.waitForEvent('download'),
  ])
  // Both waits above are already running when this is pressed, and the first to succeed is enough.
  await dialog.getByRole('button', { name: 'PDF with names and codes' }).click()
  await isThere
  // The alert names the person whose code is missing from the document. It has to be closed before
  // her row can be used again.
  await page.getByRole('alertdialog').getByText('Novak, Eva').waitFor()
  await press(page, 'Close')
  await again.click()
  await eva.getByText('ABC123').waitFor()
})
