import { t } from '@/shell/languages/texts'
import { getWebBaseUrl } from '@/ui/utilities/ownLinks'
import { plainTextOf } from '../composer/draftText'

const ALPHABET = 'abcdefghijklmnopqrstuvwxyz'

function numberOf(list: HTMLOListElement, index: number) {
  const type = list.style.listStyleType
  if (/roman|greek/.test(type)) return ''
  const number = list.start + index
  const sign = (/latin|alpha/.test(type) && ALPHABET[number - 1]) || String(number)
  return `${type.startsWith('upper') ? sign.toUpperCase() : sign}. `
}

/** The box of a point is drawn, and stands in its first line. */
function signOf(point: Element) {
  const box = point.querySelector(':scope > label > input')
  if (!box) return '- '
  return box.hasAttribute('checked') ? '☑ ' : '☐ '
}

/** Writes the signs and numbers of lists into the text: they are only drawn, and others refer to "point 3" and "b". */
function writeSigns(body: HTMLElement) {
  for (const list of body.querySelectorAll<HTMLElement>('ol, ul')) {
    for (const [index, point] of [...list.children].entries())
      point.prepend(list instanceof HTMLOListElement ? numberOf(list, index) : signOf(point))
  }
}

/** Writes where a link leads, unless its words say so. */
function writeAddresses(body: HTMLElement) {
  for (const link of body.querySelectorAll('a')) {
    const href = (link.getAttribute('href') ?? '').replace(/^#(?=\/)/, getWebBaseUrl())
    const address = href.replace(/^(?:https?:\/\/|mailto:)|\/$/gi, '')
    if (address !== href && !link.textContent.includes(address)) link.append(` (${href.replace(/^mailto:/i, '')})`)
  }
}

/** What stands in a message, without its markup; its lines stay lines, and a comment is named as such. */
export function copiedText(html: string) {
  const comment = ` ${t('messages.label.with_comment')} `
  const marked = (html ?? '')
    .replace(/<blockquote\b[^<>]*>/gi, `$&${comment}`)
    .replace(/<\/t[dh]>(?=\s*<t[dh]\b)/gi, '$&\t')
  const complete = (body: HTMLElement) => {
    writeSigns(body)
    writeAddresses(body)
  }
  return plainTextOf(marked, complete).trim().replaceAll('\u00a0', ' ')
}
