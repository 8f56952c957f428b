/*
 * Keeps the href of a link in step with the bound value, and hands its clicks to ZvOpenUrlService
 * instead of letting the browser follow them.
 */
import type { Directive } from 'vue'
import { isOpenable, normaliseUrl } from '../open-url/addresses'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'

function setAddress(element: HTMLAnchorElement, { value }: { value?: string }) {
  if (value && isOpenable(value)) element.href = value
  else element.removeAttribute('href')
}

/** A link that opens outside the app. */
export const vZvBrowserHref: Directive<HTMLAnchorElement, string | undefined> = {
  mounted(element, binding) {
    setAddress(element, binding)
    element.addEventListener('click', (event) => {
      event.preventDefault()
      // Read at the click, so one listener serves later values too; without an href nothing opens.
      const address = element.getAttribute('href')
      if (address) ZvOpenUrlService.openUrl(normaliseUrl(address))
    })
  },
  updated: setAddress,
}
