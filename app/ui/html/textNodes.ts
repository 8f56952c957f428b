/**
 * Gathers the text nodes under `content`, in document order, into a fixed list.
 */
export function textNodes(content: Node) {
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}
