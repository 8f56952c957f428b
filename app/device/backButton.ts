import { zvRemoteLogger } from '@/shell/remoteLogger'
import { pluginsOf } from './plugin'

/** Asks at each press of the device's back button; whoever can't go back any more leaves the app, which stays open. */
const follow = (goBack: () => boolean) =>
  pluginsOf(() => import('@capacitor/app'))(({ App }) =>
    App.addListener('backButton', () => {
      if (goBack()) return
      App.minimizeApp().catch((error) => zvRemoteLogger.error('backButton: Error leaving the app', error))
    }),
  )

export const backButton = { follow }
