import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { pluginsOf } from './plugin'

async function setOnDevice(count: number) {
  try {
    await pluginsOf(() => import('@capawesome/capacitor-badge'))(async ({ Badge }) => {
      // iOS asks the user at the first number: nobody should be asked for a 0.
      if (count || (await Badge.checkPermissions()).display === 'granted') await Badge.set({ count })
    })
  } catch (error) {
    zvRemoteLogger.info(`appBadge: The icon can't show the number ${count}: ${String(error)}`)
  }
}

/** Shows the number on the app's icon, where the device or browser can; 0 removes it. */
function set(count: number) {
  if (!Config.IsBuildTargetBrowser) return void setOnDevice(count)
  if (!('setAppBadge' in navigator)) return
  navigator.setAppBadge(count).catch(() => undefined) // refused while the app isn't installed
}

export const appBadge = { set }
