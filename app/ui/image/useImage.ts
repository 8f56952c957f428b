import { ref, watch, type Ref } from 'vue'
import { isBackendUrl } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { UserService } from '@/shell/session/UserService'
import { fileAddress } from '@/device/fileAddress'
import { ImageInMemoryCacheService } from './ImageInMemoryCacheService'
import { whenSeen } from './whenSeen'

const FIRST_RETRY = 5000
/** The wait grows to some hours: a timer can't wait for many more, and would end at once. */
const MOST_DOUBLINGS = 12

const withoutQuery = (address: string | undefined) => address?.split('?')[0]

/**
 * What an image element can load for an address: pictures of our back end as a data URL from the cache, files that the
 * device keeps by the address that its pages can load, all others as they are, so that no other host gets our headers. Nothing while it loads and when there is no picture. With an
 * element the download waits until the element is seen. `isMissing`: the server has answered, and none will come.
 */
export function useImage(address: () => string | undefined, element?: Readonly<Ref<Element | null>>) {
  const url = ref<string>()
  const isMissing = ref(false)

  watch(
    address,
    (wanted, before, onCleanup) => {
      isMissing.value = false
      // A new picture of the same record replaces the old one when it is there; another record's must go at once.
      if (withoutQuery(wanted) !== withoutQuery(before)) url.value = undefined
      if (!wanted || !isBackendUrl(wanted)) {
        url.value = fileAddress.completeUrl(wanted) || undefined
        return
      }
      let isCurrent = true
      const [hadUser, session] = [UserService.signedIn(), UserService.getSession()]
      let stopRetry: (() => void) | undefined
      const load = async (failures = 0) => {
        // Seen while its user signs out: asking now would be taken for an expired session.
        if (hadUser && session !== UserService.getSession()) return
        try {
          const image = await ImageInMemoryCacheService.cacheInMemory(wanted)
          if (!isCurrent) return
          url.value = image
          isMissing.value = !image
        } catch (error) {
          if (!isCurrent) return
          url.value = undefined
          isMissing.value = isRefused(error)
          if (!isMissing.value) stopRetry = onceBack(failures, () => void load(failures + 1))
        }
      }
      const stopWaiting = element && !ImageInMemoryCacheService.isInMemoryCache(wanted) && onceSeen(element, load)
      if (!stopWaiting) void load()
      onCleanup(() => {
        isCurrent = false
        stopRetry?.()
        if (stopWaiting) stopWaiting()
      })
    },
    { immediate: true },
  )
  return { url, isMissing }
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

/** The element may not be on the page yet. */
function onceSeen(element: Readonly<Ref<Element | null>>, callback: () => void) {
  const wait = (place: Element | null, _before: unknown, onCleanup: (stop: () => void) => void) => {
    if (place) onCleanup(whenSeen(place, callback))
  }
  return watch(element, wait, { immediate: true, flush: 'post' })
}
