import type { Directive } from 'vue'
import { isOpenable, normaliseUrl } from '../open-url/addresses'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'

type LinkDirective = Directive<HTMLAnchorElement, string | undefined>

function linkThatOpens(open: (url: string) => unknown): LinkDirective {
  const setAddress: LinkDirective = (element, { value }) => {
    if (value && isOpenable(value)) element.href = value
    else element.removeAttribute('href')
  }
  return {
    mounted(element, ...binding) {
      setAddress(element, ...binding)
      element.addEventListener('click', (event) => {
        event.preventDefault()
        const address = element.getAttribute('href')
        if (address) open(address)
      })
    },
    updated: setAddress,
  }
}

/** A link that opens outside the app. */
export const vZvBrowserHref = linkThatOpens((url) => ZvOpenUrlService.openUrl(normaliseUrl(url)))
/** A link that opens over the app, where the device can. */
export const vZvInAppBrowserHref = linkThatOpens((url) => ZvOpenUrlService.openUrlInAppBrowser(url))
