import { ref, watch, type Ref } from 'vue'
import { isBackendUrl } from '@/shell/config'
import { fileAddress } from '@/device/fileAddress'
import { loadSteadily } from './loadSteadily'
import { whenSeen } from './whenSeen'

const withoutQuery = (address: string | undefined) => address?.split('?')[0]

/**
 * What an image element can load for an address: pictures of our back end as a data URL from the cache, files that the
 * device keeps by the address that its pages can load, all others as they are, so that no other host gets our headers. Nothing while it loads and when there is no picture. With an
 * element the download waits until the element is seen. `isMissing`: the server has answered, and none will come.
 */
export function useImage(address: () => string | undefined, element?: Readonly<Ref<Element | null>>) {
  const url = ref<string>()
  const isMissing = ref(false)

  function show(image: string | undefined, isNone: boolean) {
    url.value = image
    isMissing.value = isNone
  }
  watch(
    address,
    (wanted, before, onCleanup) => {
      isMissing.value = false
      // A new picture of the same record replaces the old one when it is there; another record's must go at once.
      if (withoutQuery(wanted) !== withoutQuery(before)) url.value = undefined
      if (!wanted || !isBackendUrl(wanted)) url.value = fileAddress.completeUrl(wanted) || undefined
      else onCleanup(loadSteadily(wanted, show, element && ((load) => onceSeen(element, load))))
    },
    { immediate: true },
  )
  return { url, isMissing }
}

/** The element may not be on the page yet. */
function onceSeen(element: Readonly<Ref<Element | null>>, callback: () => void) {
  const wait = (place: Element | null, _before: unknown, onCleanup: (stop: () => void) => void) => {
    if (place) onCleanup(whenSeen(place, callback))
  }
  return watch(element, wait, { immediate: true, flush: 'post' })
}
