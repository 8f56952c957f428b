import { zvRemoteLogger } from '@/shell/remoteLogger'

interface SplashScreenPlugin {
  hide(): Promise<void>
}

let plugin: SplashScreenPlugin | undefined

/** Takes away the picture that the native app shows while the page loads. */
function hide() {
  import('@capacitor/core')
    .then(({ registerPlugin }) => (plugin ??= registerPlugin<SplashScreenPlugin>('SplashScreen')).hide())
    .catch((error) => zvRemoteLogger.error('splashScreen: Error hiding it', error))
}

export const splashScreen = { hide }
