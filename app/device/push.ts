import { zvPlatformReady } from '@/shell/update/zvPlatformReady'
import { withPlugin } from './plugin'

/** What the server has put into a notification. */
export type PushData = Record<string, string | undefined>

interface Notification {
  id: string
  tag?: string
  data?: PushData
}
interface PushPlugin {
  requestPermissions(): Promise<unknown>
  register(): Promise<void>
  unregister(): Promise<void>
  getDeliveredNotifications(): Promise<{ notifications: Notification[] }>
  removeDeliveredNotifications(delivered: { notifications: Notification[] }): Promise<void>
  removeAllDeliveredNotifications(): Promise<void>
  addListener(event: 'registration', listener: (token: { value: string }) => void): Promise<unknown>
  addListener(event: 'registrationError', listener: (failure: { error: string }) => void): Promise<unknown>
  addListener(event: 'pushNotificationReceived', listener: (notification: Notification) => void): Promise<unknown>
  addListener(
    event: 'pushNotificationActionPerformed',
    listener: (action: { notification: Notification }) => void,
  ): Promise<unknown>
}

const use = <Result>(work: (plugin: PushPlugin) => Promise<Result>) => withPlugin('PushNotifications', work)

interface Listeners {
  registered(token: string): void
  failed(reason: string): void
  received(data: PushData): void
  /** Called for each tapped notification, also for the one that has started the app. */
  tapped(data: PushData): void
}

const dataOf = ({ id, data }: Notification): PushData => ({ notId: id, ...data })

/** To be called once. */
async function listen({ registered, failed, received, tapped }: Listeners) {
  await zvPlatformReady()
  await use(async (plugin) => {
    await plugin.addListener('registration', ({ value }) => registered(value))
    await plugin.addListener('registrationError', ({ error }) => failed(error))
    await plugin.addListener('pushNotificationReceived', (notification) => received(dataOf(notification)))
    await plugin.addListener('pushNotificationActionPerformed', ({ notification }) => tapped(dataOf(notification)))
  })
}

/** Asks the user, and the system for the address of this device, which the listeners get. */
const register = () =>
  use(async (plugin) => {
    await plugin.requestPermissions()
    await plugin.register()
  })

/** Takes the notifications away that the user still sees and that are about something. */
const clear = (isAbout: (data: PushData) => boolean) =>
  use(async (plugin) => {
    const { notifications } = await plugin.getDeliveredNotifications()
    const seen = notifications.filter(({ data }) => data && isAbout(data))
    if (seen.length) await plugin.removeDeliveredNotifications({ notifications: seen })
  })

/** The notifications that the system shows for the app. */
export const devicePush = {
  listen,
  register,
  unregister: () => use((plugin) => plugin.unregister()),
  clear,
  clearAll: () => use((plugin) => plugin.removeAllDeliveredNotifications()),
}
