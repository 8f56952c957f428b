import { t } from '@/shell/languages/texts'
import { dressLink } from './links'
import { onTap } from './onTap'
import { outsideMedia } from './outsideMedia'
import { VIDEO_PAGE } from './sanitize'

/** In pixels. The place of a smaller picture would be larger than the picture: there the words stand among others. */
const ROOM_FOR_WORDS = 200

type Medium = HTMLImageElement | HTMLIFrameElement

const addressOf = (medium: Medium) => medium.getAttribute('src')!
const hostOf = (medium: Medium) => new URL(addressOf(medium), location.href).host
const isPicture = (medium: Medium): medium is HTMLImageElement => medium.localName === 'img'

/** Puts something in the place of what other hosts have: a button that shows it, or else a link. */
export function holdMedia(content: ParentNode, canShow = false) {
  const isHeld = canShow ? outsideMedia.mustWait : outsideMedia.isOutside
  const held = [...content.querySelectorAll<Medium>('img[src], iframe[src]')].filter((each) => isHeld(addressOf(each)))
  const places = held.map((medium) => ({ medium, place: canShow ? createButton(medium) : linkTo(medium) }))
  for (const { medium, place } of places) {
    medium.replaceWith(place)
    if (place instanceof HTMLAnchorElement) dressLink(place)
    if (!canShow) continue
    onTap(place, (event) => {
      // The text around it can be a link, or open the post.
      event.preventDefault()
      event.stopPropagation()
      // Its host learns no more by the others that it has.
      for (const other of places) if (hostOf(other.medium) === hostOf(medium)) show(other.medium, other.place)
    })
  }
}

/** For places where nobody can show it. In a link that leads elsewhere only the name remains. */
export function linkTo(medium: Medium) {
  const page = medium.getAttribute(VIDEO_PAGE) ?? addressOf(medium)
  const link = document.createElement(medium.closest('a') ? 'span' : 'a')
  link.textContent = isPicture(medium) ? medium.alt.trim() || t('common.label.image') : page
  if (link instanceof HTMLAnchorElement) link.href = page
  return link
}

/** As large as the picture will be, where its writer has said that. */
function createButton(medium: Medium) {
  const button = document.createElement('span')
  button.className = 'zv-outside'
  button.style.cssText = medium.style.cssText
  const [width, height] = [medium.getAttribute('width'), medium.getAttribute('height')].map(Number)
  if (width && height) {
    button.style.width ||= `${width}px`
    button.style.aspectRatio ||= `${width} / ${height}`
    button.classList.toggle('is-small', width < ROOM_FOR_WORDS)
  }
  const name = isPicture(medium) && medium.alt.trim()
  const label = document.createElement('b')
  label.textContent = t(isPicture(medium) ? 'common.button.show_picture' : 'common.button.show_player')
  button.append(...(name ? [line(name)] : []), label, line(t('common.hint.outside_media', { host: hostOf(medium) })))
  return button
}

function line(text: string) {
  const element = document.createElement('span')
  element.textContent = text
  return element
}

/** The button stays until the picture is there, so that the text below moves once at most. */
function show(medium: Medium, button: HTMLElement) {
  outsideMedia.want(addressOf(medium))
  const shown = document.importNode(medium)
  const put = () => {
    const hasKeyboard = button === document.activeElement
    button.replaceWith(shown)
    if (!hasKeyboard) return
    shown.tabIndex = -1
    shown.focus({ preventScroll: true })
  }
  if (!isPicture(shown)) return put()
  const label = button.querySelector('b')!
  label.textContent = t('common.text.loading')
  shown.addEventListener('load', put, { once: true })
  // The host can be out of reach for the moment.
  shown.addEventListener('error', () => (label.textContent = t('common.button.show_picture')), { once: true })
}
