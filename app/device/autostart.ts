import { withPlugin } from './plugin'

/** A small plugin of our own: only some makers of Android phones have such a setting. */
interface AutostartPlugin {
  isAvailable(): Promise<{ available: boolean }>
  openSettings(): Promise<void>
}

const use = <Result>(work: (plugin: AutostartPlugin) => Promise<Result>) => withPlugin('Autostart', work)

/** Whether the system lets the app start by itself, without which notifications come late. */
export const autostart = {
  /** Whether the phone has such a setting; fails where there is no plugin to ask. */
  hasSetting: async () => (await use((plugin) => plugin.isAvailable())).available,
  openSettings: () => use((plugin) => plugin.openSettings()),
}
