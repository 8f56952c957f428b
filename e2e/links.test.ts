// @vitest-environment node
import type { Route } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { postsOfChannel } from '../backend/channel/posts'
import { PASSWORD, START, useApp, settings } from './support'

const app = useApp()

describe('links in a fresh tab', () => {
  // The patterns are not anchored, and .* lets other parameters come first. The same link to g1
  // ends at group/messages, but at group/events once it has an eventId.
  test.each([
    ['/external/target?groupId=g1', /group\/messages\?.*groupId=g1/],
    ['/external/target?groupId=g1&eventId=e1', /group\/events\?.*groupId=g1/],
    ['/external/target?groupId=g1&eventId=e1&reloadEvent=true', /group\/events\?.*groupId=g1/],
    ['/external/target?groupId=g8&code=GRP777&userId=u15&invitationAccept=true', /group\/messages\?.*groupId=g8/],
    ['/start_chat?userId=u1', /group\/messages\?.*groupId=r1/],
    ['/start_chat?userId=u20', /group\/messages\?.*groupId=\w+/],
    ['/publiclink?channelId=c1&articleId=c1a1', /content\/c1/],
    ['/public/overview/c1?articleId=c1a19', /content\/c1\?.*articleId=c1a19/], // as visitors have it in their browser
    ['/external/calendar/organisation?calendarId=k1&entryId=x', /calendar\/k1\?.*entryId=x/],
    ['/external/calendar?eventId=e1', /group\/events\?.*groupId=g1/],
    ['/external/form?formId=f11', /instance\/t1\/list/],
    ['/external/document-dispatch-inbox', /my-documents/],
    ['/group/members?groupId=g1', /group\/members/],
  ])('%s', async (link, address) => {
    const page = await app.openLink(link)
    await page.waitForURL(address)
  })

  // Links that cannot be opened: the notice must name the reason, and the address must end at the
  // dashboard instead of staying on the dead link.
  test.each([
    ['/external/nonsense', 'URL not found'],
    ['/group/documents?groupId=unknown', 'Group not found'],
    ['/external/calendar?eventId=unknown', 'Event not found'],
    ['/external/form?formId=f41', 'No access to this entry'],
    ['/instance/unknown/list', 'No access to this entry'],
    ['/app-admin/maps', 'No access to this entry'],
    ['/start_chat?userId=unknown', 'Entry does not exist any more'],
    ['/external/invitation/smscode?code=ABC123', 'URL not found'],
    ['/external/register?code=USED99', 'Registration already completed!'],
    ['/external/target?groupId=g8&code=WRONG1&userId=u15&invitationAccept=true', 'Could not add you to group.'],
  ])('%s says why it leads home', async (link, notice) => {
    const page = await app.openLink(link)
    await page.getByText(notice).first().waitFor()
    await page.waitForURL(/#\/dashboard/)
  })
})

// Signed out, a link that needs an account asks for the sign-in, while an unknown one gives the
// same notice as for users. Either way the address goes back to START.
test.each([
  ['/external/target?groupId=g1', 'Please sign in first.'],
  ['/external/target?groupId=g8&code=GRP777&userId=u15&invitationAccept=true', 'Please sign in first, then open'],
  ['/external/form?formId=f1', 'Please sign in first.'],
  ['/start_chat?userId=u1', 'Please sign in first.'],
  ['/instance/t1/list', 'Please sign in first.'],
  ['/external/nonsense', 'URL not found'],
])('%s before the sign-in', async (link, notice) => {
  const page = await app.open(`#${link}`)
  await page.getByText(notice).first().waitFor()
  await page.waitForURL(START)
})

test.each([
  ['/group/documents?groupId=g3', /group\/documents\?.*groupId=g3/],
  ['/external/target?groupId=g3', /group\/messages\?.*groupId=g3/],
])('%s before the sign-in opens after it, at its tab', async (link, address) => {
  // The link has to be kept across the sign-in. With g3, the first case must come back to the
  // documents tab, the second to the messages.
  const page = await app.open(`#${link}`)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Use your own password' }).waitFor()
  await app.signIn(page)
  await page.getByRole('heading', { name: 'Volunteers' }).waitFor()
  await page.waitForURL(address)
})

test.each([
  ['/external/form?formId=f11', 'Urlaubsantrag'],
  ['/external/calendar?eventId=e4', 'Harbour tour by boat'],
  ['/publiclink?channelId=c1&articleId=c1a25', 'Erster Anlauf'],
])('%s opens its dialog from the console too', async (link, name) => {
  const page = await app.openLink('/app-admin/maps', { as: 'mara' })
  // The console has to be on screen before the link is called, so that the link is followed out of
  // it.
  await page.locator('.zv-admin-row').first().waitFor()
  await page.goto(`${app.origin}/#${link}`)
  await page.waitForURL(/#\/(instance|group|content)/)
  await page.getByRole('dialog').getByRole('heading', { name }).waitFor()
})

test('back leads past a form, a group and posts that are not there for the user', async () => {
  const page = await app.openLink('/userdirectory')
  const noAccess = page.getByRole('alertdialog', { name: 'Post not accessible' }).getByRole('button')
  // Each round starts and ends at the user directory. Two of the links lead to a post and one to a
  // group, with a notice that has to be closed; the form link needs no such click.
  for (const link of [
    '/instance/gone/list',
    '/external/target?groupId=gone',
    '/content/gone?articleId=a',
    '/publiclink?channelId=gone&articleId=a',
  ]) {
    await page.getByRole('heading', { name: 'User directory' }).waitFor()
    await page.goto(`${app.origin}/#${link}`)
    await page.waitForURL(/#\/dashboard/)
    if (link.includes('groupId')) await page.getByRole('button', { name: 'Close', exact: true }).click()
    if (link.includes('articleId')) await noAccess.click()
    // A single step back must be enough. If the dead address had kept its entry in the history,
    // this would lead to it again instead of the directory.
    await page.getByRole('button', { name: 'Back', exact: true }).click()
    await page.waitForURL(/#\/userdirectory/)
  }
})

test('a link to a group that the server fails to give says so, and opens it as soon as it can', async () => {
  const page = await app.open('#/group/documents?groupId=g3')
  const groups = '**/service/group/v1'
  // Answered in the browser, so the backend does not see the request; set before the sign-in, as
  // the groups are to fail when the app first needs them for the user.
  await page.route(groups, (route) => route.fulfill({ status: 500 }))
  await page.getByRole('button', { name: 'Close' }).click()
  await app.signIn(page)
  const again = page.getByRole('main').getByRole('button', { name: 'Try again' })
  await again.waitFor()
  await page.unroute(groups)
  // A load that was under way already can be quicker.
  await again.evaluateAll(([button]) => (button as HTMLElement | undefined)?.click())
  await page.getByRole('heading', { name: 'Volunteers' }).waitFor()
  await page.waitForURL(/group\/documents\?.*groupId=g3/)
})

test.each([
  '/publiclink?channelId=c1&articleId=c1a19',
  '/content/c1?articleId=c1a19', // as its readers have it in their browser
])('%s opens for visitors over its channel, also after a reload, and again after the sign-in', async (link) => {
  const page = await app.open(`#${link}`)
  const post = page.getByRole('dialog').getByRole('heading', { name: 'Our roof has started to work' })
  await post.waitFor()
  await page.reload()
  await post.waitFor()
  await page.keyboard.press('Escape')
  await page.waitForURL(`**/public/overview/c1?tenantKey=${settings.serverTenantKey}`)
  await app.signIn(page)
  // The sign-in has to bring the same post back, now at the address for readers, content/c1.
  await post.waitFor()
  await page.waitForURL(/content\/c1/)

  // The next day nothing has to be cleared, though the app began with a link.
  await page.goto('about:blank')
  // Coming from about:blank this is a full start of the app, at an address without the link.
  await page.goto(app.origin)
  await page.locator('[data-ready=home] li').first().waitFor()
  // Counted when home is ready, as count() does not wait: earlier, a zero would prove nothing.
  expect(await page.getByText(/^(Rebuilding local data|Local data rebuilt)/).count()).toBe(0)
})

test('a link that meets the end of a session opens after the sign-in, not what was on screen before', async () => {
  const page = await app.openGroup('g1')
  // A plain file of the same origin: the app is out of the page while its session expires, but its
  // localStorage stays. The next goto then starts the app with the link.
  await page.goto(`${app.origin}/version.json`)
  await app.cause('token', { userId: 'u4', action: 'expire' })
  await page.goto(`${app.origin}/#/external/target?groupId=g3`)
  await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
  await app.signIn(page)
  await page.getByRole('heading', { name: 'Volunteers' }).waitFor()
  // Before the app has an entry of its own, "back" leads out of it.
  await page.waitForFunction(() => history.state?.ownHistory && /group\/messages\?.*groupId=g3/.test(location.hash))
  await page.goBack()
  await page.waitForURL(/dashboard/)
})

test("the browser's back button walks the app's own history, also after a reload", async () => {
  const page = await app.openHome()
  /** The browser is on its way while it shows an entry of its own. */
  const arriveAt = (address: string) =>
    page.waitForFunction((part) => history.state?.ownHistory && location.hash.includes(part), address)
  async function follow(link: string, address: string) {
    // Setting the hash does what a click on such a link does: it adds a history entry without
    // loading the page.
    await page.evaluate((hash) => void (location.hash = hash), link)
    await arriveAt(address)
  }
  await follow('/external/target?groupId=g1', 'groupId=g1')
  await follow('/external/document-dispatch-inbox', 'my-documents')
  const myEvents = page.getByRole('heading', { name: 'My events' })
  await page.goto(`${app.origin}/#/my-events`)
  await myEvents.waitFor()
  await page.goto(`${app.origin}/#/userdirectory`)
  await myEvents.waitFor({ state: 'hidden' })
  await page.goBack()
  await myEvents.waitFor()
  // Going forward from my-events drops userdirectory from the history. What remains behind g3 is
  // dashboard, g1, my-documents and my-events, and the loop below walks these backwards.
  await follow('/external/target?groupId=g3', 'groupId=g3')
  // Another tab has places of its own.
  const other = await page.context().newPage()
  // Both tabs share one localStorage, so places kept there without regard to the tab would mix
  // my-articles into the steps of the first one.
  await other.goto(`${app.origin}/#/my-articles`)
  await other.getByRole('heading', { name: 'My news' }).first().waitFor()
  await page.reload()
  await page.locator('#home-button').waitFor()
  for (const address of ['my-events', 'my-documents', 'groupId=g1', 'dashboard']) {
    await page.goBack()
    await arriveAt(address)
  }
})

test('"back" leads from what a link in a post has opened to the post, and on to where that was opened', async () => {
  const post = postsOfChannel(app.tenant(), 'c1').find(({ id }) => id === 'c1a25')!
  // Changed in the backend before the app opens, and in each language, so the link is there
  // whichever one the user has.
  for (const language of Object.values(post.languages)) language!.contentText = '<a href="#/my-events">All dates</a>'
  const page = await app.openHome()
  const link = page.getByRole('dialog').getByRole('link', { name: 'All dates' })
  await page.locator('article').filter({ hasText: 'Margarethe' }).click()
  await link.click()
  await page.getByRole('heading', { name: 'My events' }).waitFor()
  await link.waitFor({ state: 'detached' })
  await page.goBack()
  // The first step back brings the post again, the second takes it away, and with the third the
  // dashboard is reached.
  await link.waitFor()
  await page.goBack()
  await link.waitFor({ state: 'detached' })
  await page.goBack()
  await page.waitForURL(/dashboard/)
})

test('an address that is called while the first screen loads opens', async () => {
  const page = await app.openHome()
  // Holds the request for the home screen's code until the address has changed, so the change is
  // sure to fall into the loading.
  const callAnother = async (route: Route) => {
    await page.evaluate(() => void (location.hash = '/my-events'))
    await route.continue()
  }
  // Just the first request is held; a later one would otherwise change the address again.
  await page.route('**/assets/home-*.js', callAnother, { times: 1 })
  await page.reload()
  await page.getByRole('heading', { name: 'My events' }).waitFor()
  await page.goBack()
  await page.waitForURL(/dashboard/)
})

test('"back" closes the top dialog, then leads one place back, and leaves the app at the first one', async () => {
  const page = await app.openGroup()
  const dialogs = page.getByRole('dialog')
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.locator('#sidemenu-right-account-settings').click()
  // Menu and settings are two dialogs. At 2 and at 1 a step back closes one of them and the
  // address stays at g1; at 0 it leaves the group.
  for (const left of [2, 1, 0]) {
    await expect.poll(() => dialogs.count()).toBe(left)
    expect(page.url()).toContain('groupId=g1')
    await page.goBack()
  }
  await page.waitForURL(/dashboard/)
  await page.locator('[data-ready=home] li').first().waitFor()
  await page.goBack()
  await page.waitForURL('about:blank') // where this tab was before
})

test('whoever signs out, leaves the app by "back" and returns finds the start page, with nothing to close', async () => {
  const page = await app.openHome()
  await app.signOut(page)
  await page.goBack()
  await page.waitForURL('about:blank')
  // Returns to the entry that was just left. As the user has signed out by now, it must show the
  // start page, with no alert in front of it.
  await page.goForward()
  await page.getByRole('button', { name: 'Send inquiry' }).first().waitFor()
  expect(await page.getByRole('alertdialog').count()).toBe(0)
})

test('"back" never drops changes, and what is clicked after it opens', async () => {
  const page = await app.openHome()
  const dialogs = page.getByRole('dialog')
  const question = page.getByText('Discard changes?')
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.getByText('Edit profile').click()
  await dialogs.last().locator('input[type=tel]:enabled').last().fill('+49 40 1234567')
  // With the menu and the profile open, the first step back adds the question as a third dialog,
  // the next one closes just that, and the same again. The profile stays open throughout.
  for (const asks of [true, false, true, false]) {
    await page.goBack()
    await expect.poll(() => question.isVisible()).toBe(asks)
    await expect.poll(() => dialogs.count()).toBe(asks ? 3 : 2)
  }
  // The fifth step asks once more. Discarding closes question and profile together, which leaves
  // the menu: 1.
  await page.goBack()
  await page.getByRole('button', { name: 'Discard changes' }).click()
  await expect.poll(() => dialogs.count()).toBe(1)
  await page.goBack()
  await expect.poll(() => dialogs.count()).toBe(0)
  await page.locator('[data-ready=home] li').filter({ hasText: 'Volunteers' }).click()
  await page.waitForURL(/groupId=g3/)
})

test('a dialog at the first entry of a tab keeps "back" in the app', async () => {
  const page = await app.open('#/switch')
  await page.getByRole('button', { name: 'Use your own password' }).click()
  await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('dialog').waitFor()
  // There is no earlier place of the app in this tab. Back has to close the dialog and leave the
  // address at #/switch.
  await page.goBack()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(page.url()).toContain('#/switch')
})

test('a link that names no organisation leaves the one in use', async () => {
  const page = await app.open('#/external/register?code=ABC123&tenantKey=nobody')
  await page.getByText('URL not found').waitFor()
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('heading', { name: 'Tellimora Demo' }).waitFor()
  await app.signIn(page)
})

test("another organisation's link signs nobody out before it is known and agreed to", async () => {
  const page = await app.openHome()
  const follow = (tenantKey: string) =>
    page.evaluate((link) => void (location.hash = link), `/external/register?code=ABC123&tenantKey=${tenantKey}`)
  const answer = (name: string) => page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()
  await follow('nobody')
  await page.getByText('URL not found').waitFor()
  await answer('Close')
  await follow('hafenwerk')
  await page.getByText('This link belongs to Hafenwerk.').waitFor()
  await answer('Cancel')
  await app.seeUser(page, 'Keller, Tom')
  // Setting a hash that is already there does nothing, so the same link works again only if
  // cancelling has taken it out of the address.
  await follow('hafenwerk')
  await answer('Sign out')
  await page.getByText('Agree to the legal documents').waitFor()
  await page.waitForURL(START)
})

test("whoever has signed in by another organisation's link is still there after a reload", async () => {
  const page = await app.open('#/external/target?groupId=g1&tenantKey=hafenwerk')
  await page.getByRole('button', { name: 'Close' }).click()
  await page.locator('#public-navbar').getByRole('button', { name: 'Sign in' }).click()
  await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  await page.locator('input[name=username]').fill('tom@demo.example')
  await page.locator('input[name=password]').fill(PASSWORD)
  await page.locator('input[name=password]').press('Enter')
  await page.waitForURL(/group\/messages/)
  await page.goto('about:blank')
  // The bare origin names no organisation, so the app has to remember the one the user signed in
  // to.
  await page.goto(app.origin)
  await app.seeUser(page, 'Keller, Tom')
  expect(await page.title()).toContain('Hafenwerk')
})
