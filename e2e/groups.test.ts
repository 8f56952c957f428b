// @vitest-environment node
import type { Page, Route } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { PHONE, usePlainApp } from './support'

const app = usePlainApp()
// `void` keeps the hook from returning the assigned value, since Vitest takes a function returned
// by a hook as its cleanup.
beforeEach(() => void (app.tenant().users.get('u3')!.language = 'en'))

/**
 * Dialogs can lie over one another, and the last in the document is taken as the top one. The
 * helpers below work on it. Questions have the role alertdialog and are not found this way.
 */
const dialog = (page: Page) => page.getByRole('dialog').last()
/**
 * `exact` has no effect on regular expressions; these carry their own anchors.
 */
const press = (page: Page, name: string | RegExp) => dialog(page).getByRole('button', { name, exact: true }).click()
const title = (page: Page, name: string) => page.locator('.group-header__name', { hasText: name }).waitFor()
const nameField = (page: Page) => dialog(page).getByLabel('Group name')
const isClosed = (page: Page) => expect.poll(() => page.getByRole('dialog').count()).toBe(0)
const headerPicture = (page: Page) => page.locator('.group-header__picture img').getAttribute('src')
/**
 * Returns the object held by the back end, not a copy.
 */
const groupNamed = (name: string) => [...app.tenant().groups.values()].find((group) => group.name === name)

async function openSettings(page: Page) {
  await page.locator('.group-header__name button').click()
  await dialog(page)
    .getByRole('heading', { name: /^(Group|Contact) info$/ })
    .waitFor()
}

/**
 * The chosen picture is shown as a data address in the dialog. Waiting for it keeps a caller from
 * saving before the picture is there.
 */
async function choosePicture(page: Page, file: string) {
  await press(page, 'Add image')
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Select image file')])
  await chooser.setFiles(file)
  await press(page, 'Done')
  await dialog(page).locator('.zv-avatar img[src^="data:"]').waitFor()
}

/**
 * Places are counted as the buttons name them, and the stored value is two less: place 4 is saved
 * as '2', place 3 as '1'. The colon in the name keeps 1 from matching 10.
 */
async function chooseColor(page: Page, place: number) {
  await press(page, /^Choose color/)
  await press(page, new RegExp(`^Color ${place}: `))
  // While the colour dialog is still closing it would be the last one, and the caller's next press
  // would go there.
  await expect.poll(() => page.getByRole('dialog', { name: 'Choose color' }).count()).toBe(0)
}

test('a group with colour, picture and a member: changed, and left only when somebody else can look after it', async () => {
  const page = await app.openHome()
  await page
    .locator('.zv-menu')
    .getByRole('button', { name: /^Groups/ })
    .click()
  await page.getByRole('button', { name: 'Create new group' }).click()
  expect(await dialog(page).getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  // The spaces are there to be trimmed: the group is looked up below by its exact name.
  await nameField(page).fill('  Summer party ')
  await chooseColor(page, 4)
  await choosePicture(page, 'backend/document/demo/files/quay.jpg')
  await press(page, 'Next')
  await page.getByRole('dialog', { name: 'Group members' }).waitFor()
  for (const name of ['Brandt, Lea', 'Öztürk, Jonas']) {
    // The search gets the part before the comma, 'Brandt' for 'Brandt, Lea', and the click takes
    // the full name.
    await dialog(page).getByRole('textbox').first().fill(name.split(',')[0]!)
    await dialog(page).getByRole('button', { name }).first().click()
  }
  await press(page, /^Invite/)
  await title(page, 'Summer party')
  await isClosed(page)
  // This object is read until the end of the test, so the polls rely on the back end changing it
  // in place.
  const group = groupNamed('Summer party')!
  await expect
    .poll(() => group)
    .toMatchObject({ options: { color: '2' }, readerRestriction: { userIds: ['u3', 'u2'] } })
  await expect.poll(() => headerPicture(page)).toMatch(/^data:/)
  const firstPicture = await headerPicture(page)

  await openSettings(page)
  // An empty name must not be saved. The dialog stays open with a hint, so the test can go on
  // filling it in.
  await nameField(page).fill('')
  await press(page, 'Save')
  await dialog(page).getByText('A group without a name?').waitFor()
  await nameField(page).fill('Winter party')
  await press(page, 'Advanced group settings')
  await dialog(page).getByRole('checkbox', { name: 'Write new messages' }).click()
  await choosePicture(page, 'public/images/logo.png')
  // Fails the next save of this group once. The second press sends the same input and has to
  // succeed.
  await app.cause('fail', { status: 500, times: 1, match: `PUT /service/group/v1/${group.id}` })
  await press(page, 'Save')
  await page.getByText('Changes not saved').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  expect(await nameField(page).inputValue()).toBe('Winter party')
  await press(page, 'Save')
  await title(page, 'Winter party')
  await isClosed(page)
  // The old picture stays in the header until the new one is there, so the comparison is repeated.
  await expect.poll(() => headerPicture(page)).not.toBe(firstPicture)
  await expect.poll(() => group.options).toMatchObject({ color: '2', messageCreateByOwnerOnly: true })

  await openSettings(page)
  // The only admin can't leave yet and is led to the members instead.
  await press(page, 'Leave group')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Go to members' }).click()
  await page.waitForURL(/group\/members/)
  await isClosed(page)
  await page.getByRole('button', { name: 'Brandt, Lea' }).click()
  await page.getByText('Make group admin').click()
  // The back end must know the second admin before the next try, or the same refusal would come
  // again.
  await expect.poll(() => group.ownerRestriction.userIds).toEqual(['u4', 'u3'])
  await openSettings(page)
  await press(page, 'Leave group')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Yes, leave' }).click()
  await page.waitForURL(/dashboard/)
  await isClosed(page)
  expect(group.ownerRestriction.userIds).toEqual(['u3'])
})

test('a group whose maker never hears of it, since the browser has died, is there once after the next try', async () => {
  const first = await app.openHome()
  await first
    .locator('.zv-menu')
    .getByRole('button', { name: /^Groups/ })
    .click()
  const create = async (page: Page) => {
    await page.getByRole('button', { name: 'Create new group' }).click()
    await nameField(page).waitFor()
  }
  // Skips the members, so the group is created with its maker alone.
  const send = async (page: Page) => {
    await press(page, 'Next')
    await page.getByRole('dialog', { name: 'Group members' }).waitFor()
    await press(page, 'Skip')
  }
  await create(first)
  await nameField(first).fill('Choir')
  const answer = await app.hold('POST /service/group/v1')
  await send(first)
  // The request has to be on its way before the page closes; otherwise nothing would have been
  // asked and the second try would prove little.
  await answer.asked()
  // The new page shares the storage of the first, from which the typed name comes back.
  const page = await first.context().newPage()
  await first.close()
  await page.goto(`${app.origin}/#/dashboard`)
  await create(page)
  await expect.poll(() => nameField(page).inputValue()).toBe('Choir')
  await send(page)
  await title(page, 'Choir')
  // Both tries together may leave one group, so the second has to be recognised as the first one
  // repeated.
  expect([...app.tenant().groups.values()].filter(({ name }) => name === 'Choir')).toHaveLength(1)
})

test('a chat of three becomes a group, on a phone', async () => {
  const page = await app.openGroup('r4', PHONE)
  // A locator is resolved anew at each use, so this one serves the dialogs of both chats.
  const convert = dialog(page).getByRole('button', { name: 'Convert chat into a group' })
  await openSettings(page)
  await convert.click()
  await nameField(page).fill('Too late')
  const body = { name: 'Breakfast', color: '2' }
  // Another user converts the chat while the dialog is open. The later try must not overwrite
  // their name, so the title becomes 'Breakfast' and not 'Too late'.
  await app.cause('act', { userId: 'u3', action: 'call', method: 'PUT', path: 'group/v1/r4/change', body })
  await press(page, 'Convert into a group')
  await page.getByText('Somebody else has already converted this chat into a group.').waitFor()
  await page.getByRole('alertdialog').getByRole('button').click()
  await title(page, 'Breakfast')
  await isClosed(page)

  // Changing the hash moves to the other chat without loading the page again.
  await page.evaluate(() => (location.hash = '#/group/messages?groupId=r3'))
  await title(page, 'M Lindt & L Brandt')
  await openSettings(page)
  await convert.click()
  await press(page, 'Convert into a group')
  await dialog(page).getByText('A group without a name?').waitFor()
  await chooseColor(page, 3)
  await nameField(page).fill('Lunch')
  // The conversion is carried out, but its answer is lost. The page has to find its own change in
  // the group and must not take it for somebody else's.
  const loseAnswer = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  await page.route('**/r3/change', loseAnswer, { times: 1 })
  await press(page, 'Convert into a group')
  await title(page, 'Lunch')
  await isClosed(page)
  expect(await page.getByRole('alertdialog').count()).toBe(0) // nothing has failed, and nobody else has done it
  expect(app.tenant().groups.get('r3')).toMatchObject({ rapid: false, name: 'Lunch', options: { color: '1' } })
})

test('open settings follow the role: who loses it keeps what was typed, and who is removed leaves the group', async () => {
  const page = await app.openGroup('g1')
  await openSettings(page)
  // The heading is there by now, so a count of zero means that plain members don't get these
  // buttons.
  expect(
    await dialog(page)
      .getByRole('button', { name: /Save|Delete group/ })
      .count(),
  ).toBe(0)
  // Sends the complete lists, so a user missing from them is out of the group. The acting u3 stays
  // an owner throughout, while u4, whose page is open, goes from owner to member to nothing.
  const roles = (owners: string[], members: string[]) =>
    app.cause('act', {
      userId: 'u3',
      action: 'call',
      method: 'PUT',
      path: 'group/v1/g1/member/restriction',
      body: {
        ownerRestriction: { userIds: owners, userGroupIds: [] },
        authorRestriction: { userIds: [], userGroupIds: [] },
        readerRestriction: { userIds: members, userGroupIds: [] },
      },
    })
  await roles(['u1', 'u3', 'u4'], ['u2'])
  await nameField(page).waitFor()
  await dialog(page).getByRole('button', { name: 'Delete group' }).waitFor()
  await nameField(page).fill('Quay')
  // The role is lost after typing and before saving: saving has to be refused and the typed name
  // kept.
  await roles(['u1', 'u3'], ['u2', 'u4'])
  await press(page, 'Save')
  await page.getByRole('alertdialog', { name: 'This is no longer possible' }).getByRole('button').click()
  expect(await nameField(page).inputValue()).toBe('Quay')
  await roles(['u1', 'u3'], ['u2'])
  await page.waitForURL(/dashboard/)
  await isClosed(page)
})

test('notifications are saved at once, and turn back when that fails', async () => {
  const page = await app.openGroup('g1')
  await openSettings(page)
  await press(page, 'Notification settings')
  const push = dialog(page).getByRole('switch', { name: 'Push' })
  // The switch has to show the loaded state before it is pressed, as the press sends the opposite.
  await expect.poll(() => push.getAttribute('aria-checked')).toBe('true')
  await app.cause('fail', { status: 500, times: 1, match: '/notification/group/g1/push' })
  await push.click()
  await page.getByText('your notification settings could not be saved').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => push.getAttribute('aria-checked')).toBe('true')
  const saved = page.waitForResponse(/notification\/group\/g1\/push/)
  await push.click()
  // Sending false again proves that the switch had really turned back; had it stayed off, this
  // press would have sent true.
  expect((await saved).request().postDataJSON()).toEqual({ enabled: false })
})
