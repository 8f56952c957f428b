import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { fromRight } from '@/shell/languages/isolated'

/** Safari draws the cursor on the side of the direction that a paragraph has, whatever that of its words is. */
const TEXT = { dir: 'auto', style: 'unicode-bidi: plaintext' }
/** Lists, quotes and notes have a direction already, which they find in texts that have none. */
const OUTER = { class: 'zv-from-right' }

function findBlocks(text: Node) {
  const found: Decoration[] = []
  text.descendants((block, position) => {
    if (!fromRight.test(block.textContent)) return false
    const isOuter = Boolean(block.attrs.dir || block.attrs.note)
    if (!isOuter && !block.isTextblock) return true
    found.push(Decoration.node(position, position + block.nodeSize, isOuter ? OUTER : TEXT))
    return false
  })
  return DecorationSet.create(text, found)
}

/** Shows Hebrew and Arabic in Safari as it will be read. */
export const OwnDirection = Extension.create({
  name: 'ownDirection',
  addProseMirrorPlugins() {
    const plugin: Plugin<DecorationSet> = new Plugin({
      state: {
        init: (_, { doc }) => findBlocks(doc),
        apply: ({ doc, docChanged }, found) => (docChanged ? findBlocks(doc) : found),
      },
      props: { decorations: (state) => plugin.getState(state) },
    })
    return [plugin]
  },
})
