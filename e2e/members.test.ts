// @vitest-environment node
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { PHONE, useApp } from './support'

/**
 * Drives browser pages through the member lists of groups and chats, and compares what they show
 * with the data the server holds. The app object opens pages as chosen users, causes requests or
 * failures from outside, and hands out the live tenant, which the tests read and in places change
 * directly. Small helpers find a section, a person in it and the open picker, so that a test reads
 * as a series of presses. Where a button must be missing, a test first waits for something that
 * shows the list is there, because counting does not wait.
 */
const app = useApp()
// The labels in these tests are English, and a page in another language would leave their locators
// without a match. The setting is changed in the tenant before a test opens its first page.
beforeEach(() => {
  for (const user of app.tenant().users.values()) user.language = 'en'
})

/**
 * An alertdialog is a role of its own, so messages and questions on top are not found here. Two
 * open dialogs at once would make an action on this locator fail.
 */
const dialog = (page: Page) => page.getByRole('dialog')
/**
 * The name matches any heading that contains it, in upper or lower case, so more than one section
 * can be found. Callers that act on the section itself may need first().
 */
const role = (page: Page, name: string) => page.locator('.zv-role').filter({ has: page.getByRole('heading', { name }) })
const row = (page: Page, section: string, person: string) => role(page, section).getByRole('button', { name: person })
/**
 * A Map keeps the order of insertion, so the last chat in this list is the one added last.
 */
const chats = () => [...app.tenant().groups.values()].filter(({ rapid }) => rapid)

/** Types letters of a name into the open picker and picks the one who is found. */
async function pick(page: Page, text: string, person: string) {
  await dialog(page).getByLabel('Name').fill(text)
  await dialog(page).locator('.zv-person').getByText(person).click()
}

/** The same where a press on the name would be the answer. */
async function tick(page: Page, text: string, person: string) {
  await dialog(page).getByLabel('Name').fill(text)
  await dialog(page)
    .getByRole('button', { name: `Select: ${person}` })
    .click()
}

/**
 * The press on the row opens the actions for that person. The action is looked up on the whole
 * page, since it does not stand inside the row.
 */
async function choose(page: Page, section: string, person: string, action: string) {
  await row(page, section, person).click()
  await page.getByRole('button', { name: action }).click()
}

test('a chat begins with the people who were picked or with the one who is pressed, and two people have one chat', async () => {
  const page = await app.openHome(PHONE)
  // Counted before anything starts, so the end of the test can tell one new chat from two.
  const before = chats().length
  const start = async () => {
    await page.getByRole('button', { name: 'Start chat' }).click()
    await dialog(page).getByLabel('Name').waitFor()
  }
  await start()
  // With nobody picked yet, a press on the name would start the chat at once, so the first person
  // needs the separate button. The text "ozt" also shows that the search finds "Öztürk" without
  // its marks.
  await tick(page, 'ozt', 'Öztürk, Jonas')
  await page.keyboard.insertText('li mar') // in place of the last name
  // One person is picked already, so a press on the name now adds the second instead of starting
  // the chat. The button then counts two.
  await dialog(page).locator('.zv-person').getByText('Lindt, Mara').click()
  // Only one request is refused: the first press on "Start (2)" fails, and the second one goes
  // through with the same people.
  await app.cause('fail', { match: 'POST /service/group/v1', status: 400, times: 1 })
  await dialog(page).getByRole('button', { name: 'Start (2)' }).click()
  await dialog(page).waitFor({ state: 'detached' })
  // Nothing covers the message about the failure; after it the people are still picked.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await dialog(page).getByRole('button', { name: 'Start (2)' }).click()
  await page.locator('.connected').waitFor({ state: 'attached' })
  // The new chat holds the two picked people and u4, who opened the page, all three as owners.
  // Sorting keeps the order in which they were added out of the comparison.
  expect(chats().at(-1)!.ownerRestriction.userIds.toSorted()).toEqual(['u1', 'u2', 'u4'])
  await page.getByRole('link', { name: 'Members' }).click()
  await page.getByRole('button', { name: 'Convert chat into a group' }).waitFor()
  // The list fills after the screen has opened, so its length is polled.
  await expect.poll(() => page.locator('.zv-person').allInnerTexts()).toHaveLength(3)

  await page.getByRole('button', { name: 'Menu', exact: true }).click() // it has the button on all other screens
  await start()
  await pick(page, 'lindt', 'Lindt, Mara')
  // With nobody else picked, the press on the name leads straight to r1, the chat these two
  // already have.
  await page.waitForURL(/groupId=r1/)
  // One more than before: the chat of three was created, the second start created none.
  expect(chats()).toHaveLength(before + 1)
})

test('the smallest phones show all of the button under many chosen people, and nothing moves sideways', async () => {
  const page = await app.openHome({ ...PHONE, viewport: { width: 320, height: 568 } })
  await page.getByRole('button', { name: 'Start chat' }).click()
  for (const person of ['Brandt, Lea', 'Holm, Lars', 'Lindt, Mara']) await tick(page, person, person)
  const box = await dialog(page).getByRole('button', { name: 'Start (3)' }).boundingBox()
  // Left edge plus width gives the right edge of the button, which must lie within the 320 pixels
  // of the screen.
  expect(box!.x + box!.width).toBeLessThanOrEqual(320)
  const list = page.locator('.zv-dialog__content')
  // Content wider than its box has a larger scrollWidth than clientWidth, so a difference of 0
  // means that nothing can be moved sideways.
  expect(await list.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)
  // The keyboard leaves half of the page: that is for those who are found.
  await dialog(page).getByLabel('Name').fill('')
  await page.setViewportSize({ width: 320, height: 320 })
  // More than 200 of the 320 pixels must remain for the content. It is polled because the layout
  // follows the new size with a delay.
  await expect.poll(() => list.evaluate(({ clientHeight }) => clientHeight)).toBeGreaterThan(200)
})

test('who is made an admin gets the buttons, and who is removed leaves the group, both without a reload', async () => {
  // Two users look at the same group side by side, so that what one of them does can be watched on
  // the other's page.
  const [mara, tom] = await Promise.all([
    app.openLink('/group/members?groupId=g1', { as: 'mara' }),
    app.openGroup('g1', { as: 'tom' }),
  ])
  await tom.getByRole('link', { name: 'Members' }).click()
  await row(tom, 'Members', 'Keller, Tom').waitFor()
  expect(await tom.getByRole('button', { name: 'Add user' }).count()).toBe(0)

  const { readerRestriction, authorRestriction } = app.tenant().groups.get('g1')!
  // The request carries the full list of readers: those of now and u16. The authors are sent along
  // as they are.
  const body = { authorRestriction, readerRestriction: { userIds: [...readerRestriction.userIds, 'u16'] } }
  const path = 'group/v1/g1/member/restriction'
  await app.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body })
  const news = tom.getByText(/^Added by Lindt, Mara on /)
  await news.waitFor()
  // The same request with the earlier readers takes u16 out again, and the news about the addition
  // has to go with it.
  const without = { ...body, readerRestriction }
  await app.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body: without })
  await news.waitFor({ state: 'detached' })

  // What Tom sees happen is no news to him any more.
  const seen = tom.waitForResponse(/MEMBER_ADMIN_NEW/)
  await choose(mara, 'Members', 'Keller, Tom', 'Make group admin')
  await row(tom, 'Group admins', 'Keller, Tom').waitFor()
  await seen
  // The exact name matches only while nothing is added to the link, such as a number for news.
  await tom.getByRole('link', { name: 'Members', exact: true }).waitFor()
  await tom.getByRole('button', { name: 'Add user: Members', exact: true }).waitFor()

  await choose(mara, 'Group admins', 'Keller, Tom', 'Remove from list')
  await tom.waitForURL(/dashboard/)
  // Tom's id u4 is gone, and the two other admins have stayed.
  expect(app.tenant().groups.get('g1')!.ownerRestriction.userIds).toEqual(['u1', 'u3'])
  // Losing one group must not cost him the others, so he still opens this one and finds the field
  // for writing.
  await tom.locator('[data-ready=home] li').getByText('Volunteers').click()
  await tom.getByRole('textbox', { name: 'Send a message' }).waitFor()

  // Here Mara takes herself out, which brings up a question first. Cancelling has to leave both
  // the row and the stored owners as they were.
  await choose(mara, 'Group admins', 'Lindt, Mara', 'Remove from list')
  await mara.getByRole('alertdialog', { name: 'Leave group' }).getByRole('button', { name: 'Cancel' }).click()
  await row(mara, 'Group admins', 'Lindt, Mara').waitFor()
  expect(app.tenant().groups.get('g1')!.ownerRestriction.userIds).toEqual(['u1', 'u3'])

  await mara.goto(`${app.origin}/#/group/members?groupId=g4`)
  // In g4 the same press goes through with no question answered and leaves the list of owners
  // empty.
  await choose(mara, 'Group admins', 'Lindt, Mara', 'Remove from list')
  await expect.poll(() => app.tenant().groups.get('g4')!.ownerRestriction.userIds).toEqual([])
})

test('members with the right to invite add people, but leave the admins as they are', async () => {
  const page = await app.openLink('/group/members?groupId=g3')
  await row(page, 'Members', 'Öztürk, Jonas').waitFor()
  // Jonas's row has been waited for, so a count of 0 means that the button is not offered, not
  // that the list is still loading.
  expect(await page.getByRole('button', { name: 'Add user: Group Admins' }).count()).toBe(0)
  await page.getByRole('button', { name: 'Add user: Members', exact: true }).click()
  // Somebody who is in the group already only causes a message. The picker stays open and counts
  // nobody, which is why the button says "Add (1)" after Mara.
  await pick(page, 'ozt', 'Öztürk, Jonas')
  await page.getByText('Öztürk, Jonas is already in the list.').waitFor()
  await pick(page, 'brandt', 'Brandt, Lea') // an admin
  await page.getByText('Brandt, Lea is already in the list.').waitFor()
  await pick(page, 'lindt', 'Lindt, Mara')
  await app.cause('fail', { match: 'member/restriction', status: 500 })
  await dialog(page).getByRole('button', { name: 'Add (1)' }).click()
  await dialog(page).waitFor({ state: 'detached' })
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await dialog(page).getByRole('button', { name: 'Add (1)' }).click() // she is still picked
  await row(page, 'Members', 'Lindt, Mara').waitFor()
  await expect.poll(() => app.tenant().groups.get('g3')!.readerRestriction.userIds).toContain('u1')
  // Adding a reader sends a change of the restrictions, and Lea, u3, must come out of it as the
  // only owner.
  expect(app.tenant().groups.get('g3')!.ownerRestriction.userIds).toEqual(['u3'])

  await row(page, 'Members', 'Lindt, Mara').click()
  const remove = page.getByRole('button', { name: 'Remove from list' })
  await remove.waitFor() // the page asks for news each minute, and offers it no longer
  const body = { name: 'Volunteers', options: { groupInvitationByAnyUser: false } }
  // An admin takes the right to invite away while the action is still on the screen. The press
  // that follows is therefore out of date: it must end in a message, with Mara still in the list.
  await app.cause('act', { userId: 'u3', action: 'call', method: 'PUT', path: 'group/v1/g3', body })
  await remove.click()
  await page.getByRole('alertdialog').getByText('This is no longer possible').waitFor()
  await row(page, 'Members', 'Lindt, Mara').waitFor()
  expect(await page.getByRole('button', { name: 'Add user' }).count()).toBe(0)
})

test('a group keeps its last admin, and its old members when the server fails', async () => {
  // This is the object inside the tenant, not a copy, so giving it other userIds below changes
  // what the server works with.
  const owners = app.tenant().groups.get('g3')!.ownerRestriction
  const page = await app.openLink('/group/members?groupId=g3', { as: 'lea' })
  for (const [others, action] of [
    [['u6'], 'Remove from list'], // somebody who was deactivated
    [[], 'Remove group admin role'],
  ] as const) {
    // The owners are u3 and u6 in the first round and u3 alone in the second. A deactivated admin
    // does not count, so Lea is the last one both times, whether she leaves or only gives up the
    // role.
    owners.userIds = ['u3', ...others]
    // The list was changed behind the page's back, so the page has to load it anew.
    await page.reload()
    await choose(page, 'Group admins', 'Brandt, Lea', action)
    await page.getByText('There must be at least one group admin').waitFor()
    await page.getByRole('button', { name: 'OK, got it' }).click()
    await row(page, 'Group admins', 'Brandt, Lea').waitFor()
  }
  await page.getByRole('button', { name: 'Add user: Members', exact: true }).click()
  await pick(page, 'brandt', 'Brandt, Lea') // whoever ticks everybody ticks herself
  await page.getByText('Brandt, Lea is already in the list.').waitFor()
  await dialog(page).getByRole('button', { name: 'Close' }).click()

  await app.cause('fail', { match: 'member/restriction', status: 500 })
  await choose(page, 'Members', 'Öztürk, Jonas', 'Remove from list')
  await page
    .getByText(/something went wrong/i)
    .first()
    .waitFor()
  // The removal was refused, so Jonas has to be in the list once the message is there.
  await row(page, 'Members', 'Öztürk, Jonas').waitFor()
})

test('user groups that were picked are still picked when adding them fails, and none goes without a question', async () => {
  const page = await app.openLink('/group/members?groupId=g4', { as: 'mara' })
  // The pattern allows for more words between "Add user" and the section, as the button here may
  // name more than users.
  await page.getByRole('button', { name: /^Add user.*: Members$/ }).click()
  await dialog(page).getByText('Night shift').click()
  await app.cause('fail', { match: 'member/restriction', status: 500, times: 1 })
  await dialog(page).getByRole('button', { name: 'Add (1)' }).click()
  await dialog(page).waitFor({ state: 'detached' })
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await dialog(page).getByRole('button', { name: 'Add (1)' }).click()
  await row(page, 'Members', 'Night shift').waitFor()

  await choose(page, 'Members', 'Night shift', 'Remove from list')
  // The first attempt is cancelled and must change nothing. The second is confirmed, and only then
  // the row goes.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await row(page, 'Members', 'Night shift').waitFor()
  await choose(page, 'Members', 'Night shift', 'Remove from list')
  await page.getByRole('button', { name: 'Yes, remove' }).click()
  await row(page, 'Members', 'Night shift').waitFor({ state: 'detached' })
})

test('what was opened from the lists of a group never changes another one, nor brings back who was removed', async () => {
  const page = await app.openLink('/group/members?groupId=g1', { as: 'lea' })
  const group = app.tenant().groups.get('g1')!
  await row(page, 'Members', 'Keller, Tom').click()
  const path = 'group/v1/g1/member/restriction'
  const restriction = (userIds: string[]) => ({ userIds, userGroupIds: [] })
  // Only u2 is left as a reader and nobody as an author, so Tom loses his place while Lea still
  // has his actions open.
  const body = { authorRestriction: restriction([]), readerRestriction: restriction(['u2']) }
  await app.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body })
  await row(page, 'Members', 'Keller, Tom').waitFor({ state: 'detached' })
  // Pressed for somebody who is no longer in the group. The owners are compared further down,
  // after another group has loaded, so a late change would show as well.
  await page.getByRole('button', { name: 'Make group admin' }).click()

  await page.getByRole('button', { name: 'Add user: Members', exact: true }).click()
  await pick(page, 'barth', 'Barth, Olga')
  // Changing the hash moves to another group without a reload, with the picker still open and Olga
  // picked for g1. The picker must close, or she could be added to the wrong group.
  await page.evaluate(() => (location.hash = '#/group/members?groupId=g3'))
  await row(page, 'Members', 'Weiß, Nina').waitFor()
  await expect.poll(() => dialog(page).count()).toBe(0)
  expect(group.ownerRestriction.userIds).toEqual(['u1', 'u3'])

  await page.getByRole('button', { name: 'Add user: Members', exact: true }).click()
  await pick(page, 'barth', 'Barth, Olga')
  // Now u5 is the only owner and u2 the only reader, so Lea, who sends this herself, has no place
  // left in g3. The page must go to the start, and the picker must not outlast it.
  const owners = { ...body, ownerRestriction: restriction(['u5']) }
  await app.cause('act', { userId: 'u3', action: 'call', method: 'PUT', path: path.replace('g1', 'g3'), body: owners })
  await page.waitForURL(/dashboard/)
  await expect.poll(() => dialog(page).count()).toBe(0)
})

test('an admin of a group who may invite gives new members their codes, unless these may do more, and reminds them', async () => {
  const { groups, users } = app.tenant()
  // The changes are made before any page opens, so the pages load them from the start: two more
  // members, Tom as a second admin, and special rights for Lea and u9.
  groups.get('g3')!.readerRestriction.userIds.push('u8', 'u9')
  groups.get('g3')!.ownerRestriction.userIds.push('u4')
  users.get('u3')!.superior = users.get('u9')!.admin = true
  const page = await app.openLink('/group/members?groupId=g3', { as: 'lea' })
  const send = (person: string) => choose(page, 'Members', person, 'Send code')
  await send('Schulz, Ben')
  await dialog(page).getByText('DEF456').waitFor()
  await dialog(page).getByRole('button', { name: 'Close' }).click()

  // Eva's account may do more than Lea's, so Lea is not shown the code and can only have it sent
  // by email.
  await send('Novak, Eva')
  await dialog(page).getByText('opens more than you may see yourself').waitFor()
  await dialog(page).getByRole('button', { name: 'Send invitation by email' }).click()
  await dialog(page).waitFor({ state: 'detached' })
  expect((await app.ask('/test/outbox')).data.at(-1)).toMatchObject({ to: 'eva@demo.example' })

  const other = await app.openLink('/group/members?groupId=g3', { as: 'tom' })
  // Two cases without the action: Lea with Jonas, and Tom with Ben. Tom is an admin of the group
  // too but lacks the superior flag, and Lea did get a code for the same Ben.
  for (const [place, person] of [
    [page, 'Öztürk, Jonas'],
    [other, 'Schulz, Ben'],
  ] as const) {
    await row(place, 'Members', person).click()
    // This action shows that the sheet is open, without which a count of 0 would prove nothing.
    await place.getByRole('button', { name: 'Make group admin' }).waitFor()
    expect(await place.getByRole('button', { name: 'Send code' }).count()).toBe(0)
  }
})

test('whoever is new to the organisation is created on the way into a group, by admins who may invite', async () => {
  const { groups, users } = app.tenant()
  users.get('u3')!.superior = true
  const page = await app.openLink('/group/members?groupId=g3', { as: 'lea' })
  await role(page, 'Members').first().getByRole('button', { name: 'Add user' }).click()
  await dialog(page).getByRole('button', { name: 'Create new user' }).click()
  const form = page.getByRole('dialog', { name: 'Add user' })
  await form.getByLabel('Invitee email or phone number').fill('detlef@demo.example')
  await form.getByLabel('Surname').fill('Brinkmann')
  await form.getByRole('button', { name: 'Done' }).click()
  await page.getByRole('dialog', { name: 'Send code' }).getByRole('button', { name: 'Close' }).click()
  // Creating the user has already picked him, but he joins the group only with this press.
  await page.getByRole('button', { name: 'Add (1)' }).click()
  await row(page, 'Members', 'Brinkmann').first().waitFor()
  // The server gives out the id, so the user is looked up by the surname typed above.
  const { id } = [...users.values()].find(({ lastname }) => lastname === 'Brinkmann')!
  await expect.poll(() => groups.get('g3')!.readerRestriction.userIds).toContain(id)
})
