// @vitest-environment node
import { expect, test } from 'vitest'
import { settingsOf } from '../backend/user/settings'
import { provideDevice } from './deviceStandIns'
import { useApp } from './support'

const app = useApp('dist-test/device')

const MESSAGE = { groupId: 'g1', messageId: 'm1', badgeCount: '3' }

/** A phone on which somebody is signed in. */
async function openPhone() {
  const page = await app.openHome()
  const calls: string[] = []
  let badge: number | undefined
  let isRefusing = false
  let delivered = [
    { id: '1', data: MESSAGE },
    { id: '2', data: { groupId: 'g6', messageId: 'm2' } },
  ] as object[]
  const note = (call: string) => () => void calls.push(call)
  const send = await provideDevice(page, {
    PushNotifications: {
      requestPermissions: () => undefined,
      register: note('register'),
      unregister() {
        calls.push('unregister')
        if (isRefusing) throw new Error('No network')
      },
      getDeliveredNotifications: () => ({ notifications: delivered }),
      removeDeliveredNotifications: ({ notifications }) => {
        const gone = notifications.map(({ id }: { id: string }) => id)
        delivered = delivered.filter((one) => !gone.includes((one as { id: string }).id))
      },
      removeAllDeliveredNotifications: () => void (delivered = []),
    },
    Badge: { set: ({ count }) => void (badge = count) },
    Device: { getId: () => ({ identifier: 'phone-1' }), getInfo: () => ({ model: 'Pixel 8', osVersion: '14' }) },
  })
  await page.reload()
  await page.locator('[data-ready=home] li').first().waitFor()
  await expect.poll(() => calls).toEqual(['register'])
  return {
    page,
    send,
    calls,
    badge: () => badge,
    delivered: () => delivered,
    refuse: (is: boolean) => (isRefusing = is),
  }
}

test('the server knows the device for as long as its user is signed in', async () => {
  const { page, send, calls, badge, delivered } = await openPhone()
  const devices = () => [...settingsOf(app.tenant(), 'u4').devices]
  await app.cause('fail', { status: 500, times: 1, match: 'devicetoken' })
  await send('registration', { value: 'token-1' })
  await expect.poll(devices).toEqual([['phone-1', { tokenId: 'token-1', type: 'GCM', beta: false }]])

  await app.signOut(page)
  await expect.poll(devices).toEqual([])
  await expect.poll(() => calls).toEqual(['register', 'unregister'])
  await expect.poll(badge).toBe(0)
  expect(delivered()).toEqual([])

  await send('pushNotificationActionPerformed', { notification: { id: '1', data: MESSAGE } })
  await send('registration', { value: 'token-2' })
  await app.signIn(page, 'lea')
  await expect.poll(() => calls).toEqual(['register', 'unregister', 'register'])
  expect(page.url()).toContain('dashboard')
  expect(devices()).toEqual([])
})

test('a registration that could not be ended ends with the network, and then the next user has one', async () => {
  const { page, calls, refuse } = await openPhone()
  refuse(true)
  await app.signOut(page)
  await app.signIn(page, 'lea')
  await expect.poll(() => calls).toEqual(['register', 'unregister', 'unregister'])
  refuse(false)
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await expect.poll(() => calls.slice(3)).toEqual(['unregister', 'register'])
})

test.each(['after', 'before'])(
  'a notification that is tapped %s its session has ended opens for the same person',
  async (when) => {
    const { page, send } = await openPhone()
    const tap = () => send('pushNotificationActionPerformed', { notification: { id: '1', data: MESSAGE } })
    await page.goto('about:blank')
    await app.cause('token', { userId: 'u4', action: 'expire' })
    await page.goto(app.origin, { waitUntil: 'commit' }) // the tap starts the app
    if (when === 'before') await tap()
    await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
    if (when === 'after') await tap()
    await app.signIn(page)
    await page.waitForURL(/group\/messages.*groupId=g1/)
  },
)

test('a tapped notification opens what it is about, and goes once that was seen', async () => {
  const { page, send, badge, delivered } = await openPhone()
  await send('pushNotificationReceived', { id: '1', data: { ...MESSAGE, badgeCount: '7' } })
  await expect.poll(badge).toBe(7)
  expect(page.url()).toContain('dashboard')

  await page.getByRole('button', { name: 'Groups' }).click()
  await page.getByRole('button', { name: 'Create new Group' }).click()
  await page.getByRole('textbox', { name: 'Group Name' }).fill('Quay 5')
  await send('pushNotificationActionPerformed', { notification: { id: '3', data: { channelId: 'c1' } } })
  await page.getByRole('button', { name: 'Dismiss Changes' }).click() // never without a question
  await page.waitForURL(/content\/c1/)

  await page.reload({ waitUntil: 'commit' }) // the tap starts the app
  await send('pushNotificationActionPerformed', { notification: { id: '1', data: MESSAGE } })
  await page.waitForURL(/group\/messages.*groupId=g1/)
  await expect.poll(delivered).toEqual([{ id: '2', data: { groupId: 'g6', messageId: 'm2' } }])
})
