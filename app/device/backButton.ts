import { zvRemoteLogger } from '@/shell/remoteLogger'
import { withPlugin } from './plugin'

interface AppPlugin {
  addListener(event: 'backButton', listener: () => void): Promise<unknown>
  minimizeApp(): Promise<void>
}

/** Asks at each press of the device's back button; whoever can't go back any more leaves the app, which stays open. */
async function follow(goBack: () => boolean) {
  const leave = () => withPlugin<AppPlugin, void>('App', (plugin) => plugin.minimizeApp())
  await withPlugin<AppPlugin, unknown>('App', (plugin) =>
    plugin.addListener('backButton', () => {
      if (goBack()) return
      leave().catch((error) => zvRemoteLogger.error('backButton: Error leaving the app', error))
    }),
  )
}

export const backButton = { follow }
