import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { UserService } from '@/shell/session/UserService'
import { ImageInMemoryCacheService } from './ImageInMemoryCacheService'

const FIRST_RETRY = 5000
/** The wait grows to some hours: a timer can't wait for many more, and would end at once. */
const MOST_DOUBLINGS = 12

/** Calls back when the picture is needed. The returned function ends the wait. */
type Wait = (callback: () => void) => () => void

/**
 * Loads a picture of our back end, again and again as long as the line or the server is down. `show` gets the picture; without
 * one it hears whether the server has answered, and none will come. The returned function ends it.
 */
export function loadSteadily(
  address: string,
  show: (image: string | undefined, isMissing: boolean) => void,
  wait?: Wait,
) {
  const [hadUser, session] = [UserService.signedIn(), UserService.getSession()]
  let isOver = false
  let stopRetry: (() => void) | undefined
  async function load(failures = 0) {
    // Seen while its user signs out: asking now would be taken for an expired session.
    if (hadUser && session !== UserService.getSession()) return
    try {
      const image = await ImageInMemoryCacheService.cacheInMemory(address)
      if (!isOver) show(image, !image)
    } catch (error) {
      if (isOver) return
      const isMissing = isRefused(error)
      show(undefined, isMissing)
      if (!isMissing) stopRetry = onceBack(failures, () => void load(failures + 1))
    }
  }
  const mustWait = wait && !ImageInMemoryCacheService.isInMemoryCache(address)
  const stopWaiting = mustWait ? wait(() => void load()) : void load()
  return () => {
    isOver = true
    stopRetry?.()
    stopWaiting?.()
  }
}

/** The server won't give the picture later either. */
function isRefused(error: unknown) {
  const status = ServerErrorService.getStatusCode((error as Error).cause) ?? 0
  return status >= 400 && status < 500
}

/** Calls back when the line is there again, or the server may be: each time the wait is twice as long. */
function onceBack(failures: number, callback: () => void) {
  const goOn = () => {
    stop()
    callback()
  }
  const timer = setTimeout(goOn, FIRST_RETRY * 2 ** Math.min(failures, MOST_DOUBLINGS))
  window.addEventListener('online', goOn)
  function stop() {
    clearTimeout(timer)
    window.removeEventListener('online', goOn)
  }
  return stop
}
