import { withPlugin } from './plugin'

interface DevicePlugin {
  getId(): Promise<{ identifier: string }>
  getInfo(): Promise<{ model: string; osVersion: string }>
}

const use = <Result>(work: (plugin: DevicePlugin) => Promise<Result>) => withPlugin('Device', work)

export const deviceInfo = {
  /** Stays the same for as long as the app is installed. */
  id: async () => (await use((plugin) => plugin.getId())).identifier,
  read: () => use((plugin) => plugin.getInfo()),
}
