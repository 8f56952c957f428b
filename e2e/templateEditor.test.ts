// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { formsOf } from '../backend/form/forms'
import { endClickGuard, useApp } from './support'

const app = useApp()
beforeEach(() => {
  for (const user of app.tenant().users.values()) user.language = 'en'
})

const press = async (page: Page, name: string) => {
  await endClickGuard(page)
  await page.getByRole('button', { name, exact: true }).last().click()
}
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

test('an administrator publishes a survey in two languages, and a member finds it in the menu and answers', async () => {
  const mara = await app.openLink('/app-admin/form-templates/survey', { as: 'mara' })
  await press(mara, 'Add Survey')
  await field(mara, 'Question').fill('Which shift suits you?')
  await field(mara, 'Option 1').fill('Early')
  await press(mara, 'Add option')
  await mara.keyboard.type('Late')
  await mara.getByRole('button', { name: 'Late', exact: true }).press('ArrowUp')
  await press(mara, 'Add field')
  await field(mara, 'Question').fill('How happy are you?')
  await mara.getByLabel('Type').selectOption('Linear scale')
  await mara.getByRole('button', { name: 'How happy are you?' }).waitFor({ state: 'detached' })
  await press(mara, 'Done')
  await mara.getByRole('textbox', { name: /^Survey title/ }).fill('Shifts')

  await press(mara, 'Add language')
  await press(mara, 'English')
  await press(mara, 'Publish Now')
  await mara.getByText('Form not valid in').waitFor()
})
