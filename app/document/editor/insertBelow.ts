import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'

/** Puts pictures or players below the line with the cursor, or at a position; what is typed next stands behind them. */
export function insertBelow(editor: Editor, nodes: Node[], position = editor.state.selection.to) {
  const { doc, schema, tr } = editor.state
  const place = doc.resolve(position)
  const isBesideBlocks = !place.parent.isTextblock
  // The new blocks take the place of an empty line, but nothing stands before the title.
  const isEmptyLine = () =>
    !place.parent.content.size && place.node(-1).canReplaceWith(place.index(-1), place.index(-1), nodes[0]!.type)
  const start = isBesideBlocks ? position : isEmptyLine() ? place.before() : place.after()
  // A line follows the last block, so that the cursor can go on below.
  const isLast = !doc.resolve(start).nodeAfter?.isTextblock
  tr.insert(start, isLast ? [...nodes, schema.nodes.paragraph!.create()] : nodes)
  const end = nodes.reduce((total, { nodeSize }) => total + nodeSize, start)
  tr.setSelection(TextSelection.near(tr.doc.resolve(end + 1)))
  editor.view.dispatch(tr.scrollIntoView())
  editor.view.focus()
}
