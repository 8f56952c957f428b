import { zvHelper } from '@/shell/config'

interface BrowserPlugin {
  open(options: { url: string; toolbarColor?: string }): Promise<void>
  addListener(event: 'browserFinished', listener: () => void): Promise<{ remove(): Promise<void> }>
}

let plugin: BrowserPlugin | undefined

/** Shows an address in the system's browser view over the app. Resolves when the user has closed it; fails when it can't open. */
async function show(url: string, toolbarColor?: string) {
  const { registerPlugin } = await import('@capacitor/core')
  plugin ??= registerPlugin<BrowserPlugin>('Browser')
  let close = () => {}
  const closed = new Promise<void>((resolve) => (close = resolve))
  const listener = await plugin.addListener('browserFinished', close)
  try {
    await plugin.open({ url, toolbarColor })
    await closed
  } finally {
    await listener.remove()
  }
}

/** False when the native app was built without the view, and in every browser. */
async function isAvailable() {
  return zvHelper.isNativeShellPresent() && (await import('@capacitor/core')).Capacitor.isPluginAvailable('Browser')
}

export const browserView = { isAvailable, show }
