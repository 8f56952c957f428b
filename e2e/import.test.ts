// @vitest-environment node
import { readFile } from 'node:fs/promises'
import { read, utils } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { importsOf } from '../backend/user/userImport'
import { PHONE, useApp } from './support'

/**
 * An administrator takes a CSV file through the import of users, from the upload over the
 * assignment of columns to the report and the invitations. The test works on both sides: it
 * presses buttons in the page, and it reads and changes the backend's data directly, for instance
 * to play a second administrator. Reloads in between show that draft and result are kept outside
 * the page.
 */
const app = useApp()

/**
 * The two rows are to end differently: Albrecht is created, while P-1004 updates u4. "Family name"
 * isn't recognised as the surname, and "Room" gets a matching field only during the test.
 */
const FILE = `Personnel number;Given name;Family name;Email;Room
P-9001;Konstantin;Albrecht;k.albrecht@demo.example;4.17
P-1004;Tommy;Keller;;
`

test('an administrator imports a file, mends a column, reads the report and invites', async () => {
  app.tenant().users.get('u1')!.language = 'en'
  const page = await app.openLink('/app-admin/user-import', { as: 'mara', ...PHONE })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  const choose = async (action: string) => {
    await press('Action: people.csv')
    await press(action)
  }

  await press('Import/update users')
  const file = { name: 'people.csv', mimeType: 'text/csv', buffer: Buffer.from(FILE) }
  await page.locator('input[type=file]').setInputFiles(file)
  await page.getByText('The field “Surname” is required.').waitFor()
  expect(await page.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  await page.getByLabel('Family name').selectOption('Surname')
  // This is the backend's own object, so what is assigned to it below changes the draft that the
  // page works on.
  const draft = [...importsOf(app.tenant()).values()].find(({ filename }) => filename === file.name)!
  // Another administrator makes a field, and assigns a column to it.
  const fields = app.tenant().properties.tenantConfigProfileFieldResponseList!
  // The id 10 decides where the value ends up: it is read from `custom10` after the import.
  fields.push({ ...fields[7]!, customFieldId: 10, names: { en: 'Office' }, position: 10 })
  // Columns count from 0, so 4 is "Room".
  Object.assign(draft.definitions[4]!, { type: 'CUSTOM_FIELD', customFieldId: '10' })
  await page.getByRole('button', { name: 'Menu' }).click()
  await press('User profile fields')
  await page.waitForURL(/profile-fields/)
  await page.goBack()
  // The page has to pick up both the new field and its assignment when it is returned to.
  await expect.poll(() => page.getByLabel('Room').locator('option:checked').textContent()).toBe('Office')
  await page.reload()
  await press('Next')
  await page.getByRole('cell', { name: 'Albrecht', exact: true }).waitFor()
  expect(decodeURIComponent(page.url())).toMatch(/user-import\/step-3\/\w+(\?tenantKey=\w+)?$/)
  await press('Import now')
  await press('Yes, import')
  await page.getByRole('row', { name: /people.csv.*Running/ }).waitFor()

  await expect.poll(() => app.tenant().users.get('u4')!.firstname).toBe('Tommy')
  // Albrecht stands before Keller in the file, so once Keller has changed this needs no waiting.
  expect([...app.tenant().users.values()].find(({ lastname }) => lastname === 'Albrecht')?.custom10).toBe('4.17')
  await page.reload()
  await page.getByRole('row', { name: /people.csv.*Done/ }).waitFor()
  // The wait begins before the click, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await choose('Download import report')
  const { SheetNames, Sheets } = read(await readFile(await (await download).path()))
  const report = utils.sheet_to_json<string[]>(Sheets[SheetNames[0]!]!, { header: 1 })
  // With `header: 1` each row is an array of cells. The first row holds the headings, cell 2 the
  // surname and cell 6 the outcome.
  expect(report.slice(1).map((row) => [row[2], row[6]])).toEqual([
    ['Albrecht', 'CREATED'],
    ['Keller', 'UPDATED'],
  ])

  await choose('Invite created users')
  await press('Yes, invite')
  await page.getByRole('row', { name: /people.csv.*Running/ }).waitFor()
})
