// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { PHONE, useApp } from './support'

const app = useApp()
// The tests find buttons by English names such as Save and Cancel, so the user's language is set
// before each one. `void` keeps the hook from returning the assigned string.
beforeEach(() => void (app.tenant().users.get('u1')!.language = 'en'))

const open = (page: string) => app.openLink(`/app-admin/${page}`, { as: 'mara' })
const field = (page: Page, name: string) => page.locator(`input[name=${name}]`)
/**
 * Resolves after the click, not after the saving. Callers must wait for the button to vanish or
 * for a message to appear.
 */
const save = (page: Page) => page.getByRole('button', { name: 'Save' }).click()
/**
 * A custom property comes back as the text it was given, so it can be compared with `#7b2d5e`. A
 * real property such as `color` comes back as `rgb(…)`.
 */
const colorOf = (page: Page) =>
  page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--zvPrimaryColor'))

test('a colour shows at once, goes when it is dropped, and reaches others once it is saved', async () => {
  const page = await open('configuration')
  await field(page, 'title').waitFor()
  await page.getByText('Design', { exact: true }).click()
  const before = await colorOf(page)
  await field(page, 'primaryColor').fill('#7b2d5e')
  await expect.poll(() => colorOf(page)).toBe('#7b2d5e')
  // Called inside the page because the question holds up the way back, and `page.goBack()` would
  // wait for a navigation.
  await page.evaluate(() => history.back())
  const question = page.getByRole('alertdialog')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await question.waitFor({ state: 'detached' })
  expect(page.url()).toContain('configuration-design')
  await page.getByText('App configuration', { exact: true }).click()
  await page.getByRole('button', { name: 'Yes, leave page' }).click()
  // The end of the pattern matters: without `(\?|$)` the address of `configuration-design` would
  // match too, and the wait would end before the page is left.
  await page.waitForURL(/app-admin\/configuration(\?|$)/)
  expect(await colorOf(page)).toBe(before)

  await page.getByText('Design', { exact: true }).click()
  // Six characters, one short of a full code, so the first save must end in a message at the
  // field. The form stays open for the correction.
  await field(page, 'primaryColor').fill('#7b2d5')
  await save(page)
  await page.getByText('The value in this field has too few characters.').waitFor()
  await field(page, 'primaryColor').fill('#7b2d5e')
  await field(page, 'titleColorDashboardArticle').fill('#000080')
  await save(page)
  await expect.poll(() => page.getByRole('button', { name: 'Save' }).count()).toBe(0)
  const home = await app.openHome()
  expect(await colorOf(home)).toBe('#7b2d5e')
  const title = home.locator('.zv-dashboard-posts h2').first()
  // The saved `#000080` is computed as `rgb(0, 0, 128)`, since hexadecimal 80 is 128.
  expect(await title.evaluate((heading) => getComputedStyle(heading).color)).toBe('rgb(0, 0, 128)')
})

test('on a phone each colour of groups and channels can be tapped and typed, and the way to save them stays in sight', async () => {
  const page = await app.openLink('/app-admin/configuration-design', { ...PHONE, as: 'mara' })
  for (const [name, code] of Object.entries({
    backgroundColorScheme0: '#7b2d5e',
    backgroundColorSchemeLight1: '#f0e0ea',
  })) {
    // The keys go to whatever has the focus, so the tap itself must have put it into the field.
    // Selecting everything first lets the new code replace the old one. `fill` would pass even if
    // the field could not be tapped.
    await field(page, name).tap()
    await page.keyboard.press('ControlOrMeta+a')
    await page.keyboard.insertText(code)
  }
  const button = page.getByRole('button', { name: 'Save' })
  // The top edge of the button must lie below the middle of the screen. This is measured before
  // the tap, because tapping may scroll the button into view.
  expect((await button.boundingBox())!.y).toBeGreaterThan(PHONE.viewport.height / 2)
  await button.tap()
  await button.waitFor({ state: 'detached' })
  // After a reload the fields can only show what was stored, not what was typed. Once the first
  // field is filled, the second can be read without polling.
  await page.reload()
  await expect.poll(() => field(page, 'backgroundColorScheme0').inputValue()).toBe('#7b2d5e')
  expect(await field(page, 'backgroundColorSchemeLight1').inputValue()).toBe('#f0e0ea')
})

test('on a phone the explanation of a setting stays after the tap', async () => {
  const page = await app.openLink('/app-admin/configuration-design', { ...PHONE, as: 'mara' })
  const icon = page.getByRole('button', { name: 'This logo is used within this app' })
  await icon.tap()
  await page.locator('.q-tooltip').getByText('This logo is used within this app').waitFor()
  // The tooltip alone would only prove that it appeared; the focus must also have stayed on the
  // icon.
  expect(await icon.evaluate((button) => button === document.activeElement)).toBe(true)
})

test('what two administrators change at the same time holds, and a legal text outlives a refused save', async () => {
  // Both pages load before either changes anything, so the second knows nothing of what the first
  // will save.
  const [first, second] = await Promise.all([open('configuration'), open('configuration')])
  // Both fields are filled before the first save, and the first save is finished before the second
  // begins. If a page sent all its fields instead of the changed ones, the second save would put
  // the old title back.
  const saveBoth = async (name: string, text: string, otherName: string, otherText: string) => {
    await field(first, name).fill(text)
    await field(second, otherName).fill(otherText)
    for (const page of [first, second]) {
      await save(page)
      await expect.poll(() => page.getByRole('button', { name: 'Save' }).count()).toBe(0)
    }
  }
  // The blank at the end of the title is typed on purpose: it must be gone from the stored value
  // and from the second page.
  await saveBoth('title', 'Harbour App ', 'supportPhoneNumber', '+49 30 1234')
  expect(app.tenant().properties).toMatchObject({ title: 'Harbour App', supportPhone: '+49 30 1234' })
  expect(await field(second, 'title').inputValue()).toBe('Harbour App')

  await Promise.all([first, second].map((page) => page.getByText('Active Directory', { exact: true }).click()))
  await saveBoth('directoryId', 'harbour', 'mappingAdmin', 'Port office')
  expect(app.tenant().properties).toMatchObject({
    outboundAuthenticationTenantId: 'harbour',
    outboundAuthenticationMappingAdmin: 'Port office',
  })

  await first.getByText('Legal documents').click()
  await first.getByRole('button', { name: 'Edit: App Terms of Use' }).click()
  const text = first.locator('.edit-rich-text [contenteditable=true]')
  await first
    .getByRole('dialog', { name: 'App terms of use' })
    .getByRole('button', { name: 'English', exact: true })
    .click()
  // The editor must show the stored English text before it is replaced, or the text could still
  // arrive after the filling.
  await text.getByText('Terms of use').waitFor()
  await text.fill('Be kind to each other.')
  // With `times: 1` just one save is refused. The text isn't typed again afterwards, so the later
  // save proves that it outlived the refusal.
  await app.cause('fail', { match: 'PUT /service/tenant/v1/config/legal/term', status: 500, times: 1 })
  await save(first)
  await first.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  // Changes both languages behind the open editor. Saving then has to ask first, and may overwrite
  // only the English text: the German one is checked against this body.
  const body = { terms: { de: '<p>Von jemand anderem.</p>', en: '<p>By somebody else.</p>' } }
  await app.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path: 'tenant/v1/config/legal/term', body })
  await save(first)
  const question = first.getByRole('alertdialog', { name: 'The text has changed in the meantime' })
  await question.getByRole('button', { name: 'Save changes' }).click()
  await text.waitFor({ state: 'detached' })
  const { terms } = (await app.ask('/service/tenant/v1/config/legal/term/public')).data
  expect(terms.de.value).toBe(body.terms.de)
  // This comes after the German text has been asked for, because the pattern matches that address
  // as well.
  await app.cause('fail', { match: 'legal/term/public', status: 200, times: 3 })
  const visitor = await app.open('#/legal/terms')
  await visitor.getByRole('alertdialog').getByRole('button').click()
  await visitor.getByRole('button', { name: 'Try again' }).click()
  await visitor.getByText('Be kind to each other.').waitFor()
})

test('by keyboard the buttons follow the card that is changed, and the settings keep the keyboard once they are saved', async () => {
  const page = await open('configuration')
  const lastOfCard = page.getByRole('checkbox').first()
  await lastOfCard.press('Space')
  const button = page.getByRole('button', { name: 'Save' })
  await button.waitFor()
  // Space leaves the focus on the checkbox. Two Tabs and Enter work only while the buttons come
  // directly after this card in the keyboard order.
  for (const key of ['Tab', 'Tab', 'Enter']) await page.keyboard.press(key)
  await button.waitFor({ state: 'detached' })
  // The pressed button is removed together with its focus, so the app has to give the focus back
  // to the checkbox.
  await expect.poll(() => lastOfCard.evaluate((box) => box === document.activeElement)).toBe(true)
  const state = await lastOfCard.getAttribute('aria-checked')
  // The label is found by the accessible name of the checkbox, so both must carry the same words,
  // and a click on the label must switch the box.
  await page.locator('label', { hasText: (await lastOfCard.getAttribute('aria-label'))! }).click()
  expect(await lastOfCard.getAttribute('aria-checked')).not.toBe(state)
})
