import type * as core from '@capacitor/core'
import { pluginsOf } from './plugin'

/** A small plugin of our own: only some makers of Android phones have such a setting. */
interface AutostartPlugin {
  isAvailable(): Promise<{ available: boolean }>
  openSettings(): Promise<void>
}

let plugin: AutostartPlugin | undefined
const find = ({ registerPlugin }: typeof core) => (plugin ??= registerPlugin<AutostartPlugin>('Autostart'))

const use = pluginsOf(() => import('@capacitor/core'))

/** Whether the system lets the app start by itself, without which notifications come late. */
export const autostart = {
  /** Whether the phone has such a setting; fails where there is no plugin to ask. */
  hasSetting: async () => (await use((module) => find(module).isAvailable())).available,
  openSettings: () => use((module) => find(module).openSettings()),
}
