import { zvHelper } from '@/shell/config'
import { pluginsOf } from './plugin'

/** Shows an address in the system's browser view over the app. Resolves when the user has closed it; fails when it can't open. */
const show = (url: string, toolbarColor?: string) =>
  pluginsOf(() => import('@capacitor/browser'))(async ({ Browser }) => {
    let close = () => {}
    const closed = new Promise<void>((resolve) => (close = resolve))
    const listener = await Browser.addListener('browserFinished', close)
    try {
      await Browser.open({ url, toolbarColor })
      await closed
    } finally {
      await listener.remove()
    }
  })

/** False when the native app was built without the view, and in every browser. */
async function isAvailable() {
  return zvHelper.isNativeShellPresent() && (await import('@capacitor/core')).Capacitor.isPluginAvailable('Browser')
}

export const browserView = { isAvailable, show }
