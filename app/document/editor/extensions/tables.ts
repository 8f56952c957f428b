import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { allowedStyles } from '@/ui/html/allowedStyles'

const styleOf = (element: Element | null) => allowedStyles(element?.getAttribute('style') ?? '') || null
const style = { default: null, parseHTML: styleOf }

/** Cells carry their colours, borders and places as they were written. */
const cell = {
  colspan: { default: 1, parseHTML: (element: HTMLTableCellElement) => element.colSpan },
  rowspan: { default: 1, parseHTML: (element: HTMLTableCellElement) => element.rowSpan },
  // The table tools ask for it. Widths stand in the style.
  colwidth: { default: null, rendered: false },
  style,
}

const BoxedTable = Table.extend({
  addNodeView: () => null as never,
  addAttributes: () => ({
    style: {
      default: null,
      parseHTML: (element) => styleOf(element.matches('table') ? element : element.querySelector('table')),
    },
    boxStyle: {
      default: null,
      rendered: false,
      parseHTML: (element) => (element.matches('figure') ? styleOf(element) : null),
    },
  }),
  parseHTML: () => [{ tag: 'figure.table', contentElement: 'table' }, { tag: 'table' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    'figure',
    { class: 'table', style: node.attrs.boxStyle },
    ['table', HTMLAttributes, ['tbody', 0]],
  ],
})

export const tables = [
  BoxedTable,
  TableRow,
  TableCell.extend({ addAttributes: () => cell }),
  TableHeader.extend({ addAttributes: () => cell }),
]
