import { TouchHold, type TouchHoldValue } from 'quasar'
import type { DirectiveBinding, ObjectDirective } from 'vue'
import { LinkActionSheetService } from '../modal/LinkActionSheetService'
import { normaliseUrl } from '../open-url/addresses'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'

type Held = Parameters<NonNullable<TouchHoldValue>>[0]

/** The framework's hold gesture, for an element that no template knows. */
function onHold(element: HTMLElement, held: () => void) {
  const value = ({ evt }: Held) => {
    // Elements around the link see by `cancelBubble` that this hold isn't theirs.
    evt?.stopPropagation()
    if (element.isConnected) held()
  }
  const binding = { value, modifiers: { mouse: true } } as unknown as DirectiveBinding
  ;(TouchHold as ObjectDirective).beforeMount!(element, binding, null as never, null)
}

/** Web and mail links open outside the app and offer more when held. All other links work by themselves. */
export function zvHrefReplacer(link: HTMLAnchorElement) {
  const href = link.getAttribute('href') ?? ''
  const isMail = /^mailto:/i.test(href)
  if (!isMail && !/^https?:\/\//i.test(href)) return

  const { showEmailActionSheet, showUrlActionSheet } = LinkActionSheetService
  link.addEventListener('click', (event) => {
    event.preventDefault()
    if (isMail) ZvOpenUrlService.openUrl(normaliseUrl(href))
    else void ZvOpenUrlService.openUrlInAppBrowser(href)
  })
  onHold(link, () => (isMail ? showEmailActionSheet : showUrlActionSheet)(normaliseUrl(href)))
}
