/** The texts that a translator has replaced, with the element that shows them now and their own words. */
const translations = new WeakMap<Text, { shown: ChildNode; words: string }>()
const originals = new WeakMap<Node, Text>()

const observer = new MutationObserver((changes) => {
  for (const { target, addedNodes, removedNodes, previousSibling, nextSibling, oldValue } of changes) {
    if (oldValue === '') end(target as Text)
    for (const node of removedNodes) {
      const text = originals.get(node) ?? node
      if (!(text instanceof Text)) continue
      if (translations.has(text)) follow(text, addedNodes[0])
      else if (!text.parentNode) {
        const shown = [...addedNodes, previousSibling, nextSibling].find((other) => other?.nodeName === 'FONT')
        if (shown?.parentNode && !originals.has(shown)) keep(text, shown as ChildNode)
      }
    }
  }
})

function link(text: Text, shown: ChildNode, words: string) {
  translations.set(text, { shown, words })
  originals.set(shown, text)
}

/** Puts a text back, empty, before the element that has taken its place. */
function keep(text: Text, shown: ChildNode) {
  link(text, shown, text.data)
  text.data = ''
  shown.before(text)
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
 * Browsers' translators put elements of their own in the place of the page's texts. What the app changes, moves or removes
 * then would be the text that has gone: the page would go on showing old numbers, names and messages.
 */
export const translatedTexts = {
  start: () => observer.observe(document, { childList: true, subtree: true }),
}
