import { fromRight } from '@/shell/languages/isolated'
import { OUTER } from './links'

/**
 * In texts that are written from the right, lists, quotes and notes have their signs there too. Each point of a list reads in
 * the direction of its own script: it would take that of the whole list, and words of another one would change places.
 */
export function giveOwnSides(content: DocumentFragment) {
  if (!fromRight.test(content.textContent)) return
  for (const block of content.querySelectorAll<HTMLElement>('ul, ol, blockquote, .notice, .notice-warning'))
    block.dir ||= 'auto'
  for (const point of content.querySelectorAll('li:not(:has(> label))')) {
    const words = document.createElement('span') // the direction of the list doesn't count what a `bdi` holds
    words.style.unicodeBidi = 'plaintext'
    const nodes = [...point.childNodes]
    const end = nodes.findIndex((node) => node instanceof Element && node.matches(OUTER))
    words.append(...nodes.slice(0, end < 0 ? nodes.length : end))
    point.prepend(words)
  }
}
