import { pluginsOf } from './plugin'

const use = pluginsOf(() => import('@capacitor/device'))

export const deviceInfo = {
  /** Stays the same for as long as the app is installed. */
  id: async () => (await use(({ Device }) => Device.getId())).identifier,
  read: () => use(({ Device }) => Device.getInfo()),
}
