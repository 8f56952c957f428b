/*
 * Keeps tables together with what surrounds their rows: a figure, styles, column widths and a
 * caption. Reading moves the widths from the colgroup into the cells of the first row, and the
 * caption into an attribute of the table. One function turns both back into elements, for the
 * stored text and for the editor's view. Two paste steps then place the cursor, one for cells put
 * into a table, one for a table that arrived whole.
 */
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { DOMSerializer, type DOMOutputSpec, type Node } from '@tiptap/pm/model'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import { CellSelection, handlePaste } from '@tiptap/pm/tables'
import { allowedStyles } from '@/ui/html/allowedStyles'
import { holdMedia } from '@/ui/html/holdMedia'
import { sanitize } from '@/ui/html/sanitize'

const styleOf = (element: Element | null) => allowedStyles(element?.getAttribute('style') ?? '') || null
const style = { default: null, parseHTML: styleOf }

type Widths = (string | 0)[]

/** The widths that a table gives its columns, where it does. */
function columnWidths(table: HTMLTableElement | null): Widths {
  const columns = table?.querySelectorAll<HTMLTableColElement>(':scope > colgroup > col') ?? []
  return [...columns].flatMap((column) => {
    const width = column.style.width || column.getAttribute('width') || 0
    // A col with a span of 2 gives its width twice, and one without a width gives 0, so that an
    // index here is a column number.
    return Array.from({ length: column.span }, () => width)
  })
}

/** The column widths of a cell in the first row; the table tools give the cells below the same. */
function widthsOfCell(cell: HTMLTableCellElement): Widths | null {
  const table = cell.closest('table')
  if (cell.parentElement !== table?.rows[0]) return null
  const before = [...cell.parentElement!.children].slice(0, cell.cellIndex) as HTMLTableCellElement[]
  // Cells before this one may span several columns: after a single one with a colSpan of 2, this
  // cell starts at 2 and, being 1 wide, takes slice(2, 3).
  const start = before.reduce((sum, { colSpan }) => sum + colSpan, 0)
  const widths = columnWidths(table).slice(start, start + cell.colSpan)
  // The list needs one entry for each column of the cell, so a colgroup that ends too early gives
  // null.
  return widths.some(Boolean) && widths.length === cell.colSpan ? widths : null
}

/** Cells carry their colours, borders and places as they were written. */
const cell = {
  colspan: { default: 1, parseHTML: (element: HTMLTableCellElement) => element.colSpan },
  rowspan: { default: 1, parseHTML: (element: HTMLTableCellElement) => element.rowSpan },
  colwidth: { default: null, rendered: false, parseHTML: widthsOfCell },
  style,
}

function writtenColumns({ firstChild }: Node): DOMOutputSpec[] {
  const widths: Widths = []
  // A cell without widths adds a 0 for each column it spans: one that spans 2, then one with 30%,
  // give 0, 0, 30% and three col elements.
  firstChild?.forEach(({ attrs }) => widths.push(...(attrs.colwidth ?? Array.from({ length: attrs.colspan }, () => 0))))
  if (!widths.some(Boolean)) return []
  const columns = widths.map((width) => ['col', { style: width ? allowedStyles(`width: ${width}`) + ';' : null }])
  return [['colgroup', ...columns]]
}

function writtenCaption({ attrs }: Node, isShown: boolean): DOMOutputSpec[] {
  if (!attrs.caption) return []
  const content = sanitize(attrs.caption)
  // Only the caption drawn in the editor goes through holdMedia; the one in the stored text does
  // not.
  if (isShown) holdMedia(content)
  const caption = content.ownerDocument.createElement('figcaption')
  caption.append(content)
  return [caption]
}

const written = (table: Node, isShown = false): DOMOutputSpec => {
  const { boxStyle, style: own } = table.attrs
  const rows = ['table', { style: own }, ...writtenColumns(table), ['tbody', 0]]
  return ['figure', { class: 'table', style: boxStyle }, rows, ...writtenCaption(table, isShown)]
}

/** Cells that were pasted into a table stay selected: what is typed next would take their place. */
const writeOnInCells = () =>
  new Plugin({
    props: {
      handlePaste(view, event, slice) {
        if (!handlePaste(view, event, slice)) return false
        const { doc, selection, tr } = view.state
        if (!(selection instanceof CellSelection)) return true
        const { pos, nodeAfter } = selection.$headCell
        // The last position inside the cell: one at 10 with a size of 8 gives 17, and the search
        // runs backwards from there to its last text.
        const end = doc.resolve(pos + nodeAfter!.nodeSize - 1)
        view.dispatch(tr.setSelection(TextSelection.near(end, -1)).scrollIntoView())
        return true
      },
    },
  })

const BoxedTable = Table.extend({
  addProseMirrorPlugins() {
    return [writeOnInCells(), ...(this.parent?.() ?? [])]
  },
  /** What is typed next stands below a pasted table: at the end of a text it would go into the last cell. */
  onTransaction({ editor, transaction }) {
    if (transaction.getMeta('uiEvent') !== 'paste') return
    let end = 0
    // The last step's final changed range ends where the pasted content ends, in positions of the
    // document after that step.
    transaction.mapping.maps.at(-1)?.forEach((_from, _to, _newFrom, newTo) => (end = newTo))
    const { tr, doc, schema } = editor.state
    const { nodeBefore, nodeAfter } = doc.resolve(Math.min(end, doc.content.size))
    if (nodeBefore?.type.name !== 'table') return
    if (!nodeAfter?.isTextblock) tr.insert(end, schema.nodes.paragraph!.create())
    // One past the table's end lies inside the line below it. This dispatch runs onTransaction
    // again, which stops at once because the new transaction has no paste mark.
    editor.view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(end + 1))).scrollIntoView())
  },
  addAttributes: () => ({
    style: {
      default: null,
      parseHTML: (element) => styleOf(element.matches('table') ? element : element.querySelector('table')),
    },
    boxStyle: {
      default: null,
      parseHTML: (element) => (element.matches('figure') ? styleOf(element) : null),
    },
    /** The caption is markup, which stays as it was written. */
    caption: {
      default: null,
      parseHTML: (element) =>
        element.querySelector(':scope > figcaption, :scope > caption, :scope > table > caption')?.innerHTML || null,
    },
  }),
  // A caption inside the table is ignored as content, since the attribute holds it already and its
  // words would otherwise be read twice.
  parseHTML: () => [
    { tag: 'figure.table', contentElement: 'table' },
    { tag: 'table' },
    { tag: 'table > caption', ignore: true },
  ],
  renderHTML: ({ node }) => written(node),
  /** The table is drawn anew when something around the rows has changed. */
  addNodeView:
    () =>
    ({ node }) => {
      const { dom, contentDOM } = DOMSerializer.renderSpec(document, written(node, true))
      // The widths belong to the cells of the first row, not to the table's own attributes, so
      // they are compared as well. Typing in a cell changes neither, and the view stays.
      const frameOf = (table: Node) => JSON.stringify([table.attrs, writtenColumns(table)])
      const frame = frameOf(node)
      const caption = (dom as Element).querySelector<HTMLElement>(':scope > figcaption')
      if (caption) caption.contentEditable = 'false'
      return { dom, contentDOM, update: (next) => next.type === node.type && frameOf(next) === frame }
    },
})

export const tables = [
  BoxedTable,
  TableRow,
  TableCell.extend({ addAttributes: () => cell }),
  TableHeader.extend({ addAttributes: () => cell }),
]
