import { Config, ENV, zvHelper } from '../config'
import { appEvents } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { zvPlatformReady } from '../update/zvPlatformReady'
import { upperLayers } from '../upperLayers'

async function hideSplashScreen() {
  if (!zvHelper.isNativeShellPresent()) return
  await zvPlatformReady()
  upperLayers.hideSplashScreen()
}

function reportFailedStart() {
  const frame = '!'.repeat(60)
  const text = 'The application configuration did not complete. There must be a hidden failure.'
  zvRemoteLogger.error(`${frame}\n${text}\n${frame}`)
  if (ENV.name !== 'development') return
  upperLayers.showError('Please update or install the app again.', 'Something is wrong with the installed app.')
}

/** The dashboard calls this when it opens. */
function onAppStartLoggedIn() {
  void hideSplashScreen()
}

/**
 * Every signed-out start screen calls this each time it opens. It also ends a sign-out: "user:signout" empties the
 * caches, and only then can somebody sign in again.
 */
function onAppStartLoggedOut() {
  void hideSplashScreen()
  Config.successfullyCompleted?.catch(reportFailedStart)
  upperLayers.clearViewCache()
  appEvents.send('user:signout')
}

export const StartService = { onAppStartLoggedIn, onAppStartLoggedOut }
