import { zvHelper } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'

/** Takes away the picture that the native app shows while the page loads. */
function hide() {
  if (!zvHelper.isNativeShellPresent()) return
  import('@capacitor/splash-screen')
    .then(({ SplashScreen }) => SplashScreen.hide())
    .catch((error) => zvRemoteLogger.error('splashScreen: Error hiding it', error))
}

export const splashScreen = { hide }
