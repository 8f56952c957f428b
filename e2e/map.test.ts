// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { mapsOf } from '../backend/place/mapService'
import { fieldsOf } from '../backend/user/profile'
import { PHONE, useApp, rendered } from './support'

const app = useApp()
// The tests look for English labels and read infos.en, so the three users are set to English
// before each test.
beforeEach(() => {
  for (const id of ['u1', 'u2', 'u4']) app.tenant().users.get(id)!.language = 'en'
})

const pin = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const dialog = (page: Page) => page.getByRole('dialog').last()
const press = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true }).click()
async function save(page: Page) {
  await press(page, 'Save')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save changes' }).click()
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
}
const locations = () => mapsOf(app.tenant()).get('m1')!.entries

test('an author adds a location and edits it from its pin; a reader sees it and cannot', async () => {
  const [page, reader] = await Promise.all([
    app.openLink('/map/m1', { as: 'jonas' }),
    app.openLink('/map/m1', { as: 'tom' }),
  ])
  await page.getByRole('button', { name: 'Add location' }).click()
  // The markup has to be shown as plain text: the pin is found by this literal name after saving.
  await dialog(page).getByLabel('Title').fill('<b>Pier</b>')
  await dialog(page).getByLabel('Address').fill('Nowhere 1')
  await press(page, 'Save')
  const warning = page.getByRole('alertdialog')
  await warning.getByText('Location not found').waitFor()
  // The warning goes, but the location dialog stays open with the message, and the address can be
  // corrected there.
  await warning.getByRole('button').last().click()
  await warning.waitFor({ state: 'detached' })
  await dialog(page).getByText('Location not found').waitFor()
  await dialog(page).getByLabel('Address').fill('Murgasse 2, Graz')
  await dialog(page).getByText('Store', { exact: true }).click()
  await dialog(page).getByLabel('Link').fill('www.pier.example')
  await save(page)

  await pin(page, '<b>Pier</b>').click()
  await page.getByRole('link', { name: 'Edit location' }).click()
  await dialog(page).getByLabel('Title').fill('Pier 2')
  await save(page)
  await pin(page, 'Pier 2').waitFor()
  // The dialog was given neither an id nor coordinates: m1t2 is the type chosen as "Store", and
  // the latitude was found by the address.
  const added = locations().at(-1)!
  expect(added).toMatchObject({ typeId: 'm1t2', infos: { en: { title: 'Pier 2', latitude: 47.0707 } } })

  await reader.reload()
  await pin(reader, 'Pier 2').click()
  await reader.getByText('Murgasse 2, Graz').waitFor()
  const website = reader.getByRole('link', { name: 'www.pier.example' })
  // The link was typed without a scheme; left like that, the browser would take it for a path of
  // the app.
  expect(await website.getAttribute('href')).toBe('https://www.pier.example')
  expect(await reader.getByRole('link', { name: 'Edit location' }).count()).toBe(0)
  expect(await reader.getByRole('button', { name: 'Add location' }).count()).toBe(0)
  // Without a button the address can still be called directly; the app has to leave it without
  // opening the dialog.
  await reader.evaluate((id) => void (location.hash = `/edit_location?mapId=m1&entryId=${id}`), added.entryId)
  await reader.waitForURL((url) => !url.hash.includes('edit_location'))
  expect(await reader.getByRole('dialog').count()).toBe(0)
})

test('on a phone the thumb moves the map and a key or a tap reaches each pin', async () => {
  const page = await app.openLink('/map/m1', { ...PHONE, viewport: { width: 360, height: 740 } })
  const cologne = pin(page, 'Cologne office')
  await cologne.waitFor()
  await page.evaluate(() => Promise.all(document.getAnimations().map(({ finished }) => finished))) // the screen slides in
  await rendered(page)
  // Measured once the screen stands still, else its slide would be counted as movement of the map.
  const before = (await cologne.boundingBox())!
  await page.mouse.move(60, 600)
  await page.mouse.down()
  // From 60, 600 to 160, 560 is 100 to the right and 40 up, and the pin must move by just that.
  // The steps give the map moves in between to follow.
  await page.mouse.move(160, 560, { steps: 5 })
  await page.mouse.up()
  const moved = async () => {
    const { x, y } = (await cologne.boundingBox())!
    return [x - before.x, y - before.y].map(Math.round)
  }
  await expect.poll(moved).toEqual([100, -40])

  // Two of the three are next to each other.
  for (const count of ['3', '2']) await page.getByRole('button', { name: `${count} Locations` }).tap()
  await pin(page, 'Workshop').tap()
  await page.getByRole('heading', { name: 'Workshop' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('heading', { name: 'Workshop' }).waitFor({ state: 'detached' })
  // Workshop was tapped and closed by Escape; this pin is opened by the keyboard and closed by a
  // step back.
  await pin(page, 'Store at quay 3').press('Enter')
  await page.getByRole('heading', { name: 'Store at quay 3' }).waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: 'Store at quay 3' }).waitFor({ state: 'detached' })
  await pin(page, 'Store at quay 3').waitFor()
})

test('the first type of its own that a map of users gets is saved before locations are added', async () => {
  const map = mapsOf(app.tenant()).get('m2')!
  const [berlin, hamburg] = map.types
  Object.assign(map, { types: [berlin, hamburg], entries: [] })
  // Turns off the fields for coordinates; &&= leaves those that were off as they are. The last
  // notice of this test depends on it.
  for (const field of fieldsOf(app.tenant())) field.enabled &&= field.type !== 'longitude-latitude'
  const page = await app.openLink('/map/m2', { as: 'mara' })
  await page.getByRole('heading', { name: 'Colleagues' }).getByRole('button').click()
  const add = dialog(page).getByRole('button', { name: 'Add location' })
  expect(await add.isEnabled()).toBe(true)
  await dialog(page).getByRole('heading', { name: 'Vienna' }).waitFor() // the field has got it since
  // An added type exists in the dialog alone until the map is saved, so the button has to go from
  // enabled to disabled.
  await press(page, 'Add type')
  await expect.poll(() => add.isEnabled()).toBe(false)
  await dialog(page).getByText('Save the map to be able to add locations.').waitFor()
  await dialog(page).getByText('User locations (0)').click()
  await dialog(page).getByText('no field of the type “Address” yet').waitFor()
})
