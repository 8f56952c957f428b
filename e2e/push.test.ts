// @vitest-environment node
import { expect, test } from 'vitest'
import { writeMessage } from '../backend/chat/messages'
import { settingsOf } from '../backend/user/settings'
import { providePhone, SYSTEMS } from './deviceStandIns'
import { useApp, wayOutLoaded } from './support'

const app = useApp('dist-test/device')

/**
 * Notification data carries numbers as strings; the badge is compared as a number further down.
 */
const MESSAGE = { notId: '1', groupId: 'g1', messageId: 'm1', badgeCount: '3' }
const OTHER = { notId: '2', groupId: 'g6', messageId: 'm2' }
const systems = ['Android', 'iOS'] as const

/** A phone on which somebody is signed in and has news. */
async function openPhone(system: keyof typeof SYSTEMS = 'Android') {
  // Written before the app is opened, so that its first count already includes unread messages.
  for (const { groupId } of [MESSAGE, OTHER])
    writeMessage(app.tenant(), groupId, { userId: 'u3', content: 'News', messageType: 'TEXT' })
  const page = await app.openHome(SYSTEMS[system])
  const phone = await providePhone(page)
  // The notifications have to be there before the reload, as if they had arrived while the app was
  // closed.
  phone.push.shown = [MESSAGE, OTHER].map((data) => ({ title: 'News', data }))
  await page.reload()
  await page.locator('[data-ready=home] li').first().waitFor()
  // Exactly one call: registering twice at the start would fail here.
  await expect.poll(() => phone.push.calls).toEqual(['register'])
  /** What the app itself is made of lies on the phone. */
  const setOnline = async (isOnline: boolean) => {
    // The phone's own report and the real requests have to change together; one without the other
    // would leave the app half online.
    phone.push.isOnline = isOnline
    if (isOnline) await page.unroute('**/service/**')
    else await page.route('**/service/**', (route) => route.abort())
  }
  return {
    page,
    ...phone,
    setOnline,
    // Functions rather than values, so that a poll sees the present state and not the one at
    // opening.
    badge: () => phone.push.badge,
    shown: () => phone.push.shown.map(({ data }) => data),
  }
}

const devicesOf = (userId: string) =>
  Object.values(settingsOf(app.tenant(), userId).devices).map((each) => each.tokenId)

test.each(systems)('%s: the server knows the device for as long as its user is signed in', async (system) => {
  // The first attempt to hand over the token is refused, so the device becomes known only if the
  // app tries again.
  await app.cause('fail', { status: 500, times: 1, match: 'devicetoken' })
  const { page, tell, push, badge, shown } = await openPhone(system)
  await expect.poll(() => devicesOf('u4')).toEqual(['token-1'])

  await app.signOut(page)
  // Signing out has to clear both sides: the server forgets the device, and the phone loses
  // registration, badge and notifications.
  await expect.poll(() => devicesOf('u4')).toEqual([])
  await expect.poll(() => push.calls).toEqual(['register', 'unregister'])
  await expect.poll(badge).toBe(0)
  await expect.poll(shown).toEqual([])

  // Tapped while nobody is signed in. The message was meant for the previous user, so Lea must
  // arrive at the dashboard and not in that chat.
  await tell('pushNotificationActionPerformed', { notification: { id: '1', data: MESSAGE } })
  await app.signIn(page, 'lea')
  await expect.poll(() => devicesOf('u3')).toHaveLength(1)
  expect(page.url()).toContain('dashboard')
})

test.each(['starts', 'comes back'])(
  'a phone whose registration was ended from the one before it has another when it %s on the next day',
  async (how) => {
    const { page, leave, comeBack } = await openPhone('iOS')
    await expect.poll(() => devicesOf('u4')).toEqual(['token-1'])
    // Settings are keyed by device, and the server expects this key, not the token, to end a
    // registration.
    const [deviceId] = Object.keys(settingsOf(app.tenant(), 'u4').devices)
    const path = 'user/v1/u4/devicetoken/invalid'
    await app.cause('act', { action: 'call', userId: 'u4', method: 'PUT', path, body: { deviceId } })
    expect(devicesOf('u4')).toEqual([])
    if (how === 'comes back') await leave()
    // 24 * 3600 * 1000 milliseconds are one day. The phone is left before the clock moves, so that
    // coming back is what makes the app look again.
    await page.clock.setSystemTime(Date.now() + 24 * 3600 * 1000)
    await (how === 'starts' ? page.reload() : comeBack())
    await expect.poll(() => devicesOf('u4')).toEqual(['token-1'])
  },
)

test('an iPhone asks about notifications once somebody has signed in', async () => {
  const page = await app.open('', SYSTEMS.iOS)
  const { push } = await providePhone(page)
  // The app has to start again to find the phone that was provided after the first opening.
  await page.reload()
  await app.signIn(page)
  // A count above 0 shows that signing in has taken effect; the question is checked after that.
  await expect.poll(() => push.badge).toBeGreaterThan(0)
  expect(push.question).toBe('everything')
})

test.each(systems)(
  '%s: who signs in after somebody has left without a network gets no news of theirs',
  async (system) => {
    const { page, setOnline } = await openPhone(system)
    await expect.poll(() => devicesOf('u4')).toEqual(['token-1'])
    // Has to happen while there is a network, since signing out follows without one.
    await wayOutLoaded(page)
    await setOnline(false)
    await app.signOut(page)
    await setOnline(true)
    await app.signIn(page, 'lea')
    // Android hands out a new token after the offline sign-out, whereas the iPhone keeps its own.
    // In both cases the token must now belong to Lea alone.
    await expect.poll(() => devicesOf('u3')).toEqual([system === 'Android' ? 'token-2' : 'token-1'])
    expect(devicesOf('u4')).toEqual([])
  },
)

test.each(['after', 'before'])(
  'a notification that is tapped %s its session has ended opens for the same person',
  async (when) => {
    const { page, tell } = await openPhone()
    const tap = () => tell('pushNotificationActionPerformed', { notification: { id: '1', data: MESSAGE } })
    // The app is left first, so that the session expires while it isn't running and is noticed at
    // the next start.
    await page.goto('about:blank')
    await app.cause('token', { userId: 'u4', action: 'expire' })
    // Waits for the beginning of the navigation only, so the tap can arrive before the app is
    // ready, as it does when it starts the app.
    await page.goto(app.origin, { waitUntil: 'commit' }) // the tap starts the app
    if (when === 'before') await tap()
    await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
    if (when === 'after') await tap()
    await app.signIn(page)
    await page.waitForURL(/group\/messages.*groupId=g1/)
  },
)

test.each(systems)('%s: a tapped notification opens what it is about, and goes once that was seen', async (system) => {
  const { page, tell, badge, shown } = await openPhone(system)
  // The app sets its own count at the start. Waiting for it keeps it from replacing the 7 that
  // comes next.
  await expect.poll(badge).toBeDefined() // the app's own count
  await tell('pushNotificationReceived', { id: '1', data: { ...MESSAGE, badgeCount: '7' } })
  await expect.poll(badge).toBe(7)
  // A notification that merely arrives changes the badge but doesn't lead away from the page.
  expect(page.url()).toContain('dashboard')

  await page.getByRole('button', { name: 'Groups' }).click()
  await page.getByRole('button', { name: 'Create new group' }).click()
  // An unsaved name is what makes the app ask before a tap may leave this page.
  await page.getByRole('textbox', { name: 'Group name' }).fill('Quay 5')
  const before = page.url()
  for (const answer of ['Cancel', 'Discard changes']) {
    // In the second round this proves that "Cancel" left the address as it was.
    expect(page.url()).toBe(before)
    await tell('pushNotificationActionPerformed', { notification: { id: '3', data: { channelId: 'c1' } } })
    await page.locator('.zv-sheet').getByRole('button', { name: answer }).click() // never without a question
    await page.locator('.zv-sheet').waitFor({ state: 'detached' })
  }
  await page.waitForURL(/content\/c1/)

  await page.reload({ waitUntil: 'commit' }) // the tap starts the app
  await tell('pushNotificationActionPerformed', { notification: { id: '1', data: MESSAGE } })
  await page.waitForURL(/group\/messages.*groupId=g1/)
  // Opening the chat removes its own notification and leaves the one of the other group.
  await expect.poll(shown).toEqual([OTHER])
})

test('a notification goes when its news was read on another device, and the others stay', async () => {
  const { page, leave, comeBack, push, shown } = await openPhone()
  // Acts for the same user directly at the server, as a second device would, without the page
  // hearing of it.
  const call = (method: string, path: string, body?: object) =>
    app.cause('act', { action: 'call', userId: 'u4', method, path, body })
  const hidden = { groupId: 'r5', messageId: 'm3' }
  const chat = page.locator('[data-ready=home] li').getByText('Anders, Paul', { exact: true })
  await chat.waitFor()
  await leave()
  await call('PUT', `group/v1/${hidden.groupId}/hide`, { hide: true })
  await comeBack()
  // The list has to have lost the chat before the next step, so that the new message belongs to
  // one the app doesn't show.
  await chat.waitFor({ state: 'detached' })

  await leave()
  writeMessage(app.tenant(), hidden.groupId, { userId: 'u6', content: 'Back again', messageType: 'TEXT' })
  push.shown.push({ title: 'News', data: hidden })
  expect(shown()).toEqual([MESSAGE, OTHER, hidden])
  // With the list of groups held back, the read notification must disappear without waiting for
  // it, and the one for the hidden chat must not be taken for read.
  const comingBack = await app.hold('GET /service/group/v1')
  await call('DELETE', `badge/v1/user/u4/group/${OTHER.groupId}/type/MESSAGE_NEW`)
  await comeBack()
  await expect.poll(shown).toEqual([MESSAGE, hidden])
  // Lets the held answer go, so that no request is left hanging at the end.
  await comingBack.release()
})
