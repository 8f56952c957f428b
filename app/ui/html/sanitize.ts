import DOMPurify from 'dompurify'
import { BASE_CONFIG } from '@/shell/config'
import { allowedClasses, allowedStyles } from './allowedStyles'
import { isOwnMark, MARK } from './ownElements'

/**
 * Browsers repeat an unclosed one of these in every paragraph that follows, so that a short text can grow to millions of
 * elements. Under a name that means nothing to them they stay where they are; so do drawings and formulas.
 */
const SPREADING = /<(\/?)(?=(?:b|big|code|em|font|i|math|nobr|s|small|strike|strong|svg|tt|u)(?:[\s/>]|$))/gi
const PREFIX = 'x-'
const MARKS = 'b code em i s small strike strong u'.split(' ').map((tag) => PREFIX + tag)

/** Where a video can be seen outside of a frame. */
export const VIDEO_PAGE = 'data-oembed-url'

/** What the text editor writes, and what it wrote in former years. */
const TAGS =
  'a blockquote br caption col colgroup del div figcaption figure h1 h2 h3 h4 h5 h6 hr iframe img input ins kbd label li ' +
  'mark ol p pre span sub sup table tbody td tfoot th thead tr ul'
const ATTRIBUTES =
  'alt checked class colspan data-checked data-mention data-type dir height href lang reversed rowspan span src start style ' +
  `title type value width ${VIDEO_PAGE} ${MARK}`

/** Addresses of the web, of mail and phone, and those within this app. */
const ADDRESSES = /^(?:(?:https?|mailto|tel|sms|geo):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i

const OPTIONS = {
  ALLOWED_TAGS: [...TAGS.split(' '), ...MARKS],
  ALLOWED_ATTR: ATTRIBUTES.split(' '),
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  ALLOWED_URI_REGEXP: ADDRESSES,
  RETURN_DOM_FRAGMENT: true as const,
}

/** Attributes that only some values may have. An empty answer removes them. */
const cleaned: Record<string, (value: string) => string> = {
  class: allowedClasses,
  style: allowedStyles,
  [MARK]: (value) => (isOwnMark(value) ? value : ''),
  [VIDEO_PAGE]: (value) => (/^https?:/i.test(value) ? value : ''),
}

let isPrepared = false

function prepare() {
  if (isPrepared) return
  isPrepared = true
  DOMPurify.addHook('uponSanitizeAttribute', (_element, attribute) => {
    const clean = cleaned[attribute.attrName]
    if (!clean) return
    attribute.attrValue = clean(attribute.attrValue)
    if (!attribute.attrValue) attribute.keepAttr = false
  })
}

/** Elements that need no end of their own. */
const UNCLOSED = /^(?:br|col|dd|dt|hr|img|input|li|p|td|th|tr)$/i

/** Browsers take seconds to read markup that is nested without end. No editor writes any. */
function isTooDeep(html: string) {
  let depth = 0
  for (const [, slash, name] of html.matchAll(/<(\/?)([a-z][a-z\d]*)/gi)) {
    if (UNCLOSED.test(name!)) continue
    depth = slash ? Math.max(0, depth - 1) : depth + 1
    if (depth > 400) return true
  }
  return false
}

function restoreName(element: Element) {
  const restored = document.createElement(element.localName.slice(PREFIX.length))
  for (const { name, value } of element.attributes) restored.setAttribute(name, value)
  while (element.firstChild) restored.append(element.firstChild)
  element.replaceWith(restored)
}

/** Anything but text in paragraphs. Most messages are nothing else, and are shown by the dozen. */
const MARKUP = /<(?!\/?p>|br>)/

/** Turns what somebody wrote into elements that can't run, load or cover anything. */
export function sanitize(html: string): DocumentFragment {
  if (!MARKUP.test(html)) return document.createRange().createContextualFragment(html)
  if (isTooDeep(html)) html = html.replace(/<[^<>]*>?/g, ' ')
  prepare()
  const content =
    DOMPurify.sanitize(html.replace(SPREADING, `<$1${PREFIX}`), OPTIONS) ?? document.createDocumentFragment()
  for (const element of content.querySelectorAll(MARKS.join())) restoreName(element)
  // A list of things to do shows its boxes; nothing in a text is an input.
  for (const box of content.querySelectorAll('input')) {
    box.type = 'checkbox'
    box.disabled = true
  }
  for (const frame of content.querySelectorAll('iframe')) tameFrame(frame)
  return content
}

/** Videos play in place when the build names their host. Otherwise a link remains. */
function tameFrame(frame: HTMLIFrameElement) {
  const url = URL.canParse(frame.src) ? new URL(frame.src) : undefined
  const page = frame.closest(`[${VIDEO_PAGE}]`)?.getAttribute(VIDEO_PAGE)
  if (!url || !BASE_CONFIG.page.videoHosts.includes(url.origin) || url.origin === location.origin) {
    const link = document.createElement('a')
    // Players seldom run on a page of their own.
    link.href = link.textContent = page ?? frame.src
    return frame.replaceWith(url ? link : '')
  }
  frame.removeAttribute('style')
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-popups allow-presentation')
  frame.allowFullscreen = true
  // The editor's own boxes around the frame only served its size, but for what they know of it.
  if (page) frame.setAttribute(VIDEO_PAGE, page)
  frame.closest('figure.media')?.replaceChildren(frame)
}
