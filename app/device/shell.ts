import type { NativeStore } from '../shell/upperLayers'
import { zvHelper } from '../shell/config'

// The plugins load only inside the native app; a browser never downloads them.
const appPlugin = async () => (await import('@capacitor/app')).App
const preferences = async () => (await import('@capacitor/preferences')).Preferences

/** The installed app as its operating system knows it; nothing in a browser. */
export async function installedVersion() {
  if (!zvHelper.isNativeShellPresent()) return undefined
  const { version, build } = await (await appPlugin()).getInfo()
  return { version, build }
}

/** Tells the page when the app leaves the screen and comes back, as the browser tells of its own events. */
export async function forwardLifecycle() {
  if (!zvHelper.isNativeShellPresent()) return
  const app = await appPlugin()
  const tell = (name: string) => document.dispatchEvent(new Event(name))
  await app.addListener('pause', () => tell('pause'))
  await app.addListener('resume', () => tell('resume'))
  await app.addListener('appStateChange', ({ isActive }) => isActive && tell('active'))
}

/** The store of the device shell, which outlives the web view's own ones. */
export const nativeStore: NativeStore = {
  get: async (key) => (await (await preferences()).get({ key })).value,
  set: async (key, value) => (await preferences()).set({ key, value }),
  remove: async (key) => (await preferences()).remove({ key }),
}
