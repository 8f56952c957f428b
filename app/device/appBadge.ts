import { Config } from '@/shell/config'

/** Shows the number on the icon of the installed web app, where the browser can; 0 removes it. */
function set(count: number) {
  if (!Config.IsBuildTargetBrowser || !('setAppBadge' in navigator)) return
  navigator.setAppBadge(count).catch(() => undefined) // refused while the app isn't installed
}

export const appBadge = { set }
