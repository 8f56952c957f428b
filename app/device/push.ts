import type { PushNotificationSchema } from '@capacitor/push-notifications'
import { Config } from '@/shell/config'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'
import { pluginsOf } from './plugin'

/** What the server has put into a notification. */
export type PushData = Record<string, string | undefined>

const use = pluginsOf(() => import('@capacitor/push-notifications'))

interface Listeners {
  registered(token: string): void
  failed(reason: string): void
  received(data: PushData): void
  /** Called for each tapped notification, also for the one that has started the app. */
  tapped(data: PushData): void
}

const dataOf = ({ id, data }: PushNotificationSchema): PushData => ({ notId: id, ...data })

/**
 * What a notification is about that the system still shows. Android keeps the data to itself until it is tapped: there
 * the server writes the ids into the tag, too, as in "groupId=g1&messageId=m1".
 */
const shownData = ({ tag, data }: PushNotificationSchema): PushData =>
  Config.OS.isAndroid ? Object.fromEntries(new URLSearchParams(tag)) : data

/** To be called once. */
async function listen({ registered, failed, received, tapped }: Listeners) {
  await zvPlatformReady()
  await use(async ({ PushNotifications }) => {
    await PushNotifications.addListener('registration', ({ value }) => registered(value))
    await PushNotifications.addListener('registrationError', ({ error }) => failed(error))
    await PushNotifications.addListener('pushNotificationReceived', (each) => received(dataOf(each)))
    await PushNotifications.addListener('pushNotificationActionPerformed', (tap) => tapped(dataOf(tap.notification)))
  })
}

/** Asks the user, and the system for the address of this device, which the listeners get. */
const register = () =>
  use(async ({ PushNotifications }) => {
    await PushNotifications.requestPermissions()
    await PushNotifications.register()
  })

/** Takes the notifications away that the user still sees and that are about something. */
const clear = (isAbout: (data: PushData) => boolean) =>
  use(async ({ PushNotifications }) => {
    const { notifications } = await PushNotifications.getDeliveredNotifications()
    const seen = notifications.filter((each) => isAbout(shownData(each)))
    if (seen.length) await PushNotifications.removeDeliveredNotifications({ notifications: seen })
  })

/** The notifications that the system shows for the app. */
export const devicePush = {
  listen,
  register,
  unregister: () => use(({ PushNotifications }) => PushNotifications.unregister()),
  clear,
  clearAll: () => use(({ PushNotifications }) => PushNotifications.removeAllDeliveredNotifications()),
}
