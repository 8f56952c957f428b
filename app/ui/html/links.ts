import { find } from 'linkifyjs'
import { BASE_CONFIG, Config } from '@/shell/config'
import { phoneLink } from '../open-url/addresses'
import { isInternalAppLink } from '../utilities/ownLinks'
import { MARK } from './ownElements'
import { textNodes } from './textNodes'

const LINK_CLASS = 'link-linkified zv-href-replacer'

/** No address is longer; finding links takes long in words without end. */
const LONGEST_ADDRESS = 4000

export const OUTER =
  'blockquote,div,figure,figcaption,h1,h2,h3,h4,h5,h6,hr,li,ol,p,pre,table,caption,colgroup,tbody,td,tfoot,th,thead,tr,ul'

const pageAddress = () =>
  Config.IsBuildTargetBrowser ? location.href : `https://${BASE_CONFIG.settings.webappHostname}/`

/** The route that an address opens in this app; nothing for the rest of the world. */
function ownRoute(url: URL) {
  const isPage = url.pathname === '/' || url.pathname === new URL(pageAddress()).pathname
  return isPage && isInternalAppLink(url.href) ? url.hash || '#/' : undefined
}

/** Gives a link the target that its address asks for, whatever its writer chose. */
export function dressLink(link: HTMLAnchorElement) {
  const href = link.getAttribute('href')?.trim()
  if (!href || !URL.canParse(href, pageAddress())) return link.removeAttribute('href')
  // Footnotes and tables of contents of pasted texts name a place that isn't there, and no screen either.
  if (/^#(?!!?\/)/.test(href)) return link.removeAttribute('href')
  const url = new URL(href, pageAddress())
  const route = ownRoute(url)
  const isWeb = /^https?:$/.test(url.protocol)
  if (!isWeb && !/^(mailto|tel|sms|geo):$/.test(url.protocol)) return link.removeAttribute('href')

  link.setAttribute('href', route ?? (isWeb && !/^https?:\/\//i.test(href) ? url.href : href))
  link.classList.add(...LINK_CLASS.split(' '))
  if (route) link.target = '_self'
  else if (isWeb || url.protocol === 'mailto:') link.target = '_blank'
  if (link.target === '_blank') link.rel = 'noopener noreferrer'
}

function createLink(text: string, href: string, className = '') {
  const link = document.createElement('a')
  Object.assign(link, { href, className, textContent: text })
  dressLink(link)
  return link
}

/**
 * Typographic quotation marks and emojis stand around an address, never in it, and in "Done.It works" a blank is missing. The
 * text keeps its length.
 */
export const withoutOrnaments = (text: string) =>
  text
    .replace(/[„“”«»‹›]|\p{Extended_Pictographic}/gu, (sign) => ' '.repeat(sign.length))
    .replace(/(^|[\s("'])([\p{L}\d-]+)\.(?=\p{Lu}\p{Ll}+(?![\p{L}\d/:-]|[.?#]\S|\S*@))/gu, '$1$2 ')

interface Piece {
  text: string
  /** Where it leads, if it is an address. */
  href?: string
}

/** A text cut at its addresses. */
export function cutAtAddresses(line: string): Piece[] {
  const pieces: Piece[] = []
  let end = 0
  for (const { 0: word, index } of line.matchAll(/\S+/g)) {
    if (word.length > LONGEST_ADDRESS || !/\.[\p{L}\d]|:\/\//u.test(word)) continue
    for (const found of find(withoutOrnaments(word), undefined, { defaultProtocol: 'https' })) {
      if (!/^(https?|mailto):/i.test(found.href)) continue
      if (end < index + found.start) pieces.push({ text: line.slice(end, index + found.start) })
      pieces.push({ text: found.value, href: found.href })
      end = index + found.end
    }
  }
  if (end < line.length) pieces.push({ text: line.slice(end) })
  return pieces
}

/** A phone number is no part of a word, an account or a longer number. */
const START = String.raw`(?<![\p{L}\d+/#_]|\p{L}-|\d[\s.,:-]|\d\s[A-Z]{4}\s)`
const END = String.raw`(?<![\s(][1-9])(?!\d|[.:,/-]\d)`
/** After seven digits in one piece the next ones are something else, as in "0171 3334455 8 Uhr", but for an extension. */
const digit = (signs = '') => String.raw`(?:(?<![1-9]\d{6}(?!-\d))[\s()/${signs}–-]{1,3}\d|\d)`
const ABROAD = String.raw`(?:\+[1-9]|00[2-9])${digit('.')}{8,12}`
/** Of those in one piece only mobile phones and free calls: others are mostly orders and memberships. */
const AT_HOME = String.raw`\(?0(?!\d{8}(?!\d)|(?!1[5-7]|[67]|800)\d{8})[1-9]\d${digit()}{6,9}`
const PHONE = new RegExp(`${START}(${ABROAD}|${AT_HOME})${END}`, 'u')

/** Phones call a number that is tapped. On a PC its parts keep their order, which Arabic around them would turn. */
const withPhones = (text: string) =>
  text.split(PHONE).map((part, index) => {
    if (index % 2 === 0) return part
    if (Config.isMobileOrTablet) return createLink(part, phoneLink(part), 'zv-phone')
    return Object.assign(document.createElement('bdi'), { textContent: part })
  })

/** A plain text as elements: its addresses are links, its lines stay lines. */
export function linkedText(text: string, keepLineBreaks = false) {
  const content = document.createDocumentFragment()
  const lines = keepLineBreaks ? [text] : text.split(/\r\n?|\n/)
  lines.forEach((line, index) => {
    if (index > 0) content.append(document.createElement('br'))
    content.append(
      ...cutAtAddresses(line).flatMap(({ text, href }) => (href ? createLink(text, href) : withPhones(text))),
    )
  })
  return content
}

/** White space between two paragraphs or rows only lays out the source. */
export const isSourceLayout = ({ data, previousSibling, nextSibling }: Text) =>
  !/\S/.test(data) && [previousSibling, nextSibling].some((node) => node instanceof Element && node.matches(OUTER))

/** Finds the addresses in sanitised markup, outside links and the app's own controls, and puts its links right. */
export function linkContent(content: DocumentFragment) {
  for (const link of content.querySelectorAll('a')) dressLink(link)
  for (const text of textNodes(content)) {
    if (!/[.:\n\r]|\d{3}/.test(text.data) || isSourceLayout(text) || text.parentElement?.closest(`a,[${MARK}]`))
      continue
    text.replaceWith(linkedText(text.data, Boolean(text.parentElement?.closest('pre'))))
  }
}
