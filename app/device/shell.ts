import type { NativeStore } from '@/shell/upperLayers'
import { Config, zvHelper } from '@/shell/config'
import { pluginsOf } from './plugin'

const preferences = pluginsOf(() => import('@capacitor/preferences'))

/** The installed app as its operating system knows it; nothing in a browser. */
export async function installedVersion() {
  if (!zvHelper.isNativeShellPresent()) return undefined
  const { App } = await import('@capacitor/app')
  const { version, build } = await App.getInfo()
  return { version, build }
}

/**
 * Tells the document what the shell, which sends it "pause" and "resume", doesn't say: that its user has "gone", and on iOS
 * that the app is "active" again.
 */
export async function forwardLifecycle() {
  if (!zvHelper.isNativeShellPresent()) return
  const { App } = await import('@capacitor/app')
  const tell = (name: string) => document.dispatchEvent(new Event(name))
  await App.addListener('appStateChange', ({ isActive }) => {
    // Android tells of it as well, but before it resumes the app: nothing on screen would count as seen.
    if (Config.OS.isIOS && isActive) tell('active')
    // There "pause" can be a mere question of the system over the app; iOS has this event for those.
    if (Config.OS.isAndroid && !isActive) tell('gone')
  })
  if (Config.OS.isIOS) document.addEventListener('pause', () => tell('gone'))
}

/** The store of the device shell, which outlives the web view's own ones. */
export const nativeStore: NativeStore = {
  get: async (key) => (await preferences(({ Preferences }) => Preferences.get({ key }))).value,
  set: (key, value) => preferences(({ Preferences }) => Preferences.set({ key, value })),
  remove: (key) => preferences(({ Preferences }) => Preferences.remove({ key })),
}
