import type { NativeStore } from '@/shell/upperLayers'
import { Config, zvHelper } from '@/shell/config'

// The plugins load only inside the native app; a browser never downloads them. A plugin answers to every name, "then"
// included, so it must never be what a promise resolves with: the modules are.
const appModule = () => import('@capacitor/app')
const preferencesModule = () => import('@capacitor/preferences')

/** The installed app as its operating system knows it; nothing in a browser. */
export async function installedVersion() {
  if (!zvHelper.isNativeShellPresent()) return undefined
  const { App } = await appModule()
  const { version, build } = await App.getInfo()
  return { version, build }
}

/**
 * Tells the document what the shell, which sends it "pause" and "resume", doesn't say: that its user has "gone", and on iOS
 * that the app is "active" again.
 */
export async function forwardLifecycle() {
  if (!zvHelper.isNativeShellPresent()) return
  const { App } = await appModule()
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
  get: async (key) => (await (await preferencesModule()).Preferences.get({ key })).value,
  set: async (key, value) => (await preferencesModule()).Preferences.set({ key, value }),
  remove: async (key) => (await preferencesModule()).Preferences.remove({ key }),
}
