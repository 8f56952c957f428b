import { Config } from '@/shell/config'
import { rootEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'

const PLATFORM_TIMEOUT = 10_000

/**
 * Ends start-up once: when the platform is ready, or after a while without it, so that a missing device service never
 * keeps the app from opening.
 */
export function completeStart() {
  let released = false
  const release = () => {
    released = true
    rootEvents.send('zv-startup-completed')
  }

  Config.successfullyCompleted = new Promise<true>((resolve, reject) => {
    const watchdog = setTimeout(() => {
      zvRemoteLogger.error('AppConfig, lastEntryToEnsureConfigIsComplete: Config not completed successfully!')
      reject(new Error('Timeout, appConfig: Config not completed successfully!'))
      release()
    }, PLATFORM_TIMEOUT)
    void zvPlatformReady().then(() => {
      if (released) return
      clearTimeout(watchdog)
      resolve(true)
      setTimeout(release)
    })
  })
  // The signed-out start screens report the failure; here it only must not count as unhandled.
  Config.successfullyCompleted.catch(() => undefined)
}
