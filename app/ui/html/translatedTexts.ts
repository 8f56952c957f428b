/** The texts that a translator has replaced, with the node that shows them now and their own words. */
const translations = new WeakMap<Text, { shown: ChildNode; words: string }>()
const originals = new WeakMap<Node, Text>()
/** What the app itself has taken off the page. */
const removed = new WeakSet<Node>()

const observer = new MutationObserver((changes) => {
  const translated = new Set(changes.filter(isTranslators).map(({ target }) => target as Element))
  if (translated.size) restoreAll(translated, changes.toReversed())
  for (const { type, target, addedNodes, removedNodes, oldValue } of changes) {
    if (translated.has((type === 'characterData' ? target.parentNode : target) as Element)) continue
    if (oldValue === '') end(target as Text)
    for (const node of removedNodes) {
      const text = originals.get(node) ?? node
      if (text instanceof Text && translations.has(text)) follow(text, addedNodes[0])
    }
  }
  observer.takeRecords()
})

/** Has a translator taken away a text, or one of the empty nodes by which the app finds places in its page? */
function isTranslators({ target, removedNodes, addedNodes }: MutationRecord) {
  const [node] = removedNodes.length === 1 ? removedNodes : []
  if (!(node instanceof CharacterData) || node.parentNode || removed.has(node)) return false
  return (addedNodes[0]?.nodeName ?? 'FONT') === 'FONT' && !(target as HTMLElement).isContentEditable
}

/** Puts back what a translator has taken away: texts are empty, and stand before what shows them now. */
function restoreAll(elements: Set<Element>, newestFirst: MutationRecord[]) {
  const oldWords = new Map(newestFirst.map(({ target, oldValue }) => [target, oldValue]))
  for (const element of elements) restore(element, childrenBefore(element, newestFirst), oldWords)
}

function restore(element: Element, before: ChildNode[], oldWords: Map<Node, string | null>) {
  const shown: ChildNode[] = []
  for (const node of element.childNodes) {
    if (node instanceof Text && oldWords.has(node)) {
      // Firefox writes into the texts that it finds first, be they the right ones or not.
      const translation = new Text(node.data)
      node.replaceWith(translation)
      shown.push(translation)
    } else if ((node instanceof Text || node.nodeName === 'FONT') && !before.includes(node)) shown.push(node)
  }
  let last: ChildNode | undefined
  for (const node of before) {
    if (node instanceof CharacterData && !node.parentNode && !removed.has(node) && !originals.has(node)) {
      const words = translations.get(node as Text)?.words ?? oldWords.get(node) ?? node.data
      const translation = node instanceof Text && words && shown.shift()
      if (node instanceof Text && node.data) node.data = ''
      if (translation) keep(node, translation, words)
      else if (last) last.after(node)
      else element.prepend(node)
    }
    if (node.parentNode === element) last = translations.get(node as Text)?.shown ?? node
  }
}

/** What an element held before it was changed. */
function childrenBefore(element: Element, newestFirst: MutationRecord[]) {
  const children = [...element.childNodes]
  for (const { target, addedNodes, removedNodes, nextSibling } of newestFirst) {
    if (target !== element) continue
    const end = nextSibling ? children.indexOf(nextSibling as ChildNode) : children.length
    children.splice(end - addedNodes.length, addedNodes.length, ...(removedNodes as NodeListOf<ChildNode>))
  }
  return children
}

function link(text: Text, shown: ChildNode, words: string) {
  translations.set(text, { shown, words })
  originals.set(shown, text)
}

function keep(text: Text, shown: ChildNode, words: string) {
  link(text, shown, words)
  // Else each piece would read by itself: Arabic around a link or a bold word would change places.
  for (const font of [shown, shown.firstChild]) if (font instanceof HTMLElement) font.removeAttribute('dir')
  shown.before(text)
  // Also in screens that the app keeps beside the page.
  observer.observe(text, { characterDataOldValue: true })
  observer.observe(shown.parentNode!, { childList: true })
}

/** The app has changed or removed a text: its translation is no longer right. */
function end(text: Text) {
  const shown = translations.get(text)?.shown
  translations.delete(text)
  if (text.parentNode) shown?.replaceWith(text)
  else shown?.remove()
}

/** A text or its translation was moved, removed or replaced. */
function follow(text: Text, successor?: Node) {
  const { shown, words } = translations.get(text)!
  if (!text.parentNode) end(text)
  else if (shown.parentNode) {
    if (text.nextSibling !== shown) text.after(shown)
  } else if (successor?.parentNode && successor !== text) link(text, successor as ChildNode, words)
  else {
    translations.delete(text)
    text.data = words
  }
}

/**
 * Browsers' translators put nodes of their own in the place of the page's texts. What the app changes, moves or removes
 * then would be the text that has gone: the page would go on showing old numbers, names and messages, or fail.
 */
export const translatedTexts = {
  start() {
    const { removeChild } = Node.prototype
    Node.prototype.removeChild = function <T extends Node>(child: T) {
      removed.add(child)
      return removeChild.call(this, child) as T
    }
    observer.observe(document, { childList: true, subtree: true, characterDataOldValue: true })
  },
}
