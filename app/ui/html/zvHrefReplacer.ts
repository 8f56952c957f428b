import { onHold } from '../directives/zvHold'
import { LinkActionSheetService } from '../modal/LinkActionSheetService'
import { normaliseUrl } from '../open-url/addresses'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'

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
  onHold(link, (press) => {
    press.stopPropagation() // elements around the link see by `cancelBubble` that this hold isn't theirs
    void (isMail ? showEmailActionSheet : showUrlActionSheet)(normaliseUrl(href))
  })
}
