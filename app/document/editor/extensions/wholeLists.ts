import type { Editor } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, TextSelection, type Selection, type Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'

const isInEmptyPoint = ({ $from, empty }: Selection) =>
  empty && !$from.parent.content.size && /^(?:list|task)Item$/.test($from.node(-1).type.name)

/**
 * On Android the editor lets the browser handle Enter, and looks what has changed. In an empty point that tears the list
 * around it out of its point, so there the editor's own rules come first: nothing is being composed in an empty line.
 */
const enterOnAndroid = new Plugin({
  props: {
    handleDOMEvents: {
      beforeinput(view, event) {
        if (event.inputType !== 'insertParagraph' || !/Android/.test(navigator.userAgent)) return false
        if (!isInEmptyPoint(view.state.selection)) return false
        const enter = new KeyboardEvent('keydown', { key: 'Enter' })
        if (!event.cancelable || !view.someProp('handleKeyDown', (handle) => handle(view, enter))) return false
        event.preventDefault()
        return true
      },
    },
  },
})

/** Backspace in an empty point between others. Taken out of its list it would part that, and take the points below along. */
export function dropEmptyPoint({ editor: { state, view } }: { editor: Editor }) {
  const { $from } = state.selection
  if (!isInEmptyPoint(state.selection) || $from.node(-1).childCount > 1) return false
  const place = $from.index(-2)
  if (!place || place === $from.node(-2).childCount - 1) return false
  const start = $from.before(-1)
  const tr = state.tr.delete(start, $from.after(-1))
  view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(start), -1)).scrollIntoView())
  return true
}

/** Where Enter sends, people end a list with an empty line. Else all that follows would stand in its last point. */
export function endList(editor: Editor) {
  const { $from, empty } = editor.state.selection
  const isEmptyLine = empty && $from.nodeBefore?.type.name === 'hardBreak' && !$from.nodeAfter
  if (!isEmptyLine || $from.node(-1).type.name !== 'listItem') return false
  const isLast = $from.index(-2) === $from.node(-2).childCount - 1 && $from.node(-1).lastChild === $from.parent
  const lineBreak = { from: $from.pos - Number($from.parentOffset > 1), to: $from.pos }
  if (!isLast || !editor.chain().deleteRange(lineBreak).splitListItem('listItem').run()) return false
  return editor.commands.liftListItem('listItem')
}

/** Whether two lists are one that was parted: a list that begins with a number of its own stays apart. */
function isSameList(one: Node | null, other: Node | null) {
  if (!one?.type.isInGroup('list') || one.type !== other?.type) return false
  const { listStyle, start } = one.attrs
  return listStyle === other.attrs.listStyle && [start, start + one.childCount].includes(other.attrs.start)
}

/** Two lists of one kind touch there. */
const isSeam = ({ nodeBefore, nodeAfter }: ResolvedPos) => isSameList(nodeBefore, nodeAfter)

/** A point that has left its list stands between two lists. When it is deleted they are one again, and count on. */
const joinAfterDeletion = new Plugin({
  appendTransaction(changes, before, { doc, selection: { $from }, tr }) {
    const isDeletion =
      doc.content.size < before.doc.content.size && !changes.some((change) => change.getMeta('history$'))
    if (!isDeletion) return null
    const ends = Array.from({ length: $from.depth }, (_, depth) => [$from.before(depth + 1), $from.after(depth + 1)])
    const seam = ends.flat().find((place) => isSeam(doc.resolve(place)))
    if (seam === undefined) return null
    const former = changes.reduceRight((place, { mapping }) => mapping.invert().map(place), seam)
    return isSeam(before.doc.resolve(former)) ? null : tr.join(seam)
  },
})

/** Marked lines become paragraphs, of which a list has a point for each: a pasted text has them all in one. */
export function partMarkedLines({ tr }: { tr: Transaction }) {
  // Whoever marks all doesn't mean the empty line below a list.
  const last = tr.doc.content.size - 2
  if (!tr.doc.lastChild!.content.size && tr.selection.from < last && tr.selection.to > last)
    tr.setSelection(TextSelection.between(tr.doc.resolve(tr.selection.from), tr.doc.resolve(last)))
  const { from, to, empty, $from, $to } = tr.selection
  if (empty || tr.selection instanceof CellSelection) return true
  const breaks: number[] = []
  tr.doc.nodesBetween($from.start(), $to.end(), ({ type }, place) => {
    if (type.name === 'hardBreak') breaks.push(place)
    return !type.name.endsWith('Item')
  })
  const start = breaks.findLast((place) => place < from) ?? 0
  const end = breaks.find((place) => place >= to) ?? to
  const marked = breaks.filter((place) => place >= start && place <= end)
  if (!marked.length) return true
  const before = tr.steps.length
  for (const place of marked.toReversed()) tr.delete(place, place + 1).split(place)
  const moved = tr.mapping.slice(before)
  tr.setSelection(TextSelection.between(tr.doc.resolve(moved.map(from)), tr.doc.resolve(moved.map(to, -1))))
  return true
}

/** Keep lists whole while people press Enter and delete. */
export const wholeLists = [enterOnAndroid, joinAfterDeletion]
