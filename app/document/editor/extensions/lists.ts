import { commands, InputRule, wrappingInputRule, type Editor } from '@tiptap/core'
import { BulletList, ListItem, OrderedList, TaskItem } from '@tiptap/extension-list'
import type { ResolvedPos } from '@tiptap/pm/model'
import { dropEmptyPoint, partMarkedLines, wholeLists } from './wholeLists'

/** What old markup says with a letter. */
const TYPES: Record<string, string> = {
  a: 'lower-latin',
  A: 'upper-latin',
  i: 'lower-roman',
  I: 'upper-roman',
}

const listStyle = {
  default: null,
  parseHTML: (element: HTMLElement) => element.style.listStyleType || TYPES[element.getAttribute('type') ?? ''] || null,
  renderHTML: (attributes: { listStyle?: string }) =>
    attributes.listStyle ? { style: `list-style-type: ${attributes.listStyle}` } : {},
}

const isInPoint = (place: ResolvedPos, point = 'listItem') => place.depth >= 3 && place.node(-1).type.name === point

/** Where a point begins, its sign stands already: there "1. Mai" is a date. */
function beginList(options: Parameters<typeof wrappingInputRule>[0]) {
  const { find, handler } = wrappingInputRule(options)
  return new InputRule({
    find,
    handler(typed) {
      const place = typed.state.doc.resolve(typed.range.from)
      return isInPoint(place) && !place.index(-1) ? null : handler(typed)
    },
  })
}

export const Bullets = BulletList.extend({
  addAttributes: () => ({ listStyle }),
  /** "+ 2 guests" is a sum, and keeps its sign. */
  addInputRules() {
    return [beginList({ find: /^\s*[-*][^\S\n]$/, type: this.type })]
  },
})

export const Numbers = OrderedList.extend({
  addAttributes: () => ({
    listStyle,
    start: { default: 1, parseHTML: (element) => (element as HTMLOListElement).start },
    reversed: {
      default: false,
      parseHTML: (element) => element.hasAttribute('reversed'),
      renderHTML: ({ reversed }) => (reversed ? { reversed: '' } : {}),
    },
  }),
  /** "24. Dezember" is a date. As the number of a point the day would be missing in previews, copies and the search. */
  addInputRules() {
    return [beginList({ find: /^1\.[^\S\n]$/, type: this.type, joinPredicate: () => false })]
  },
})

/** A dash, a star or a number with which a line begins. */
const SIGN = /^\s*(?:[-*]|(\d+)\.)\s$/

/** The number of the point around a place, or of one so many further on. Only numbered lists have one. */
function numberOf(place: ResolvedPos, further: number) {
  const { start } = place.node(-2).attrs
  return start === undefined ? undefined : String(start + place.index(-2) + further)
}

/** Where Enter sends, people go on with a list on a new line and type its next sign or number themselves. */
const nextPoint = new InputRule({
  find: /(?<=\n)(?:[-*]|(\d+)\.)[^\S\n]$/,
  handler({ state, range, match: [, typed], chain }) {
    const place = state.doc.resolve(range.from)
    const isEmpty = place.parentOffset === 1 // left for others to fill in: it keeps its line
    if (!isInPoint(place) || place.nodeBefore?.type.name !== 'hardBreak' || (isEmpty && !place.index(-2))) return
    if (typed === numberOf(place, 1))
      chain()
        .deleteRange({ from: range.from - Number(!isEmpty), to: range.to })
        .splitListItem('listItem')
        .run()
  },
})

/** Shift+Tab takes an indent back. From a point that has none it leads to the tools, as from any other line. */
const outdent =
  (item: string) =>
  ({ editor }: { editor: Editor }) => {
    const { $from } = editor.state.selection
    const around = Array.from({ length: $from.depth }, (_, depth) => $from.node(depth + 1).type.name)
    return around.filter((name) => name.endsWith('Item')).length > 1 && editor.commands.liftListItem(item)
  }

/** Where Enter has begun the next point, people type its sign or number all the same. It stands there already. */
const repeatedSign = (point: string, find: RegExp) =>
  new InputRule({
    find,
    handler({ state, range, match: [, typed] }) {
      const place = state.doc.resolve(range.from)
      if (!isInPoint(place, point) || place.index(-1) > 0) return
      if (typed === numberOf(place, 0)) state.tr.delete(range.from, range.to)
    },
  })

/** An agenda: a dash in place of the next number begins a list below the last point, and that number ends it. */
const subPoints = new InputRule({
  find: SIGN,
  handler({ state, range, match: [, typed], chain }) {
    const place = state.doc.resolve(range.from)
    if (!isInPoint(place) || place.index(-1) > 0 || !place.index(-2)) return
    if (numberOf(place, 0)) {
      if (!typed) chain().deleteRange(range).wrapInList('bulletList').run()
    } else if (typed && place.depth >= 5 && typed === numberOf(state.doc.resolve(place.start(-2)), 1)) {
      chain().deleteRange(range).liftListItem('listItem').run()
    }
  },
})

/**
 * In a list for others to fill in, a number stands alone: Enter leaves it as it was typed, and a sub-point empty, or one
 * that others follow: these would begin at 1 again.
 */
function keepSign({ editor }: { editor: Editor }) {
  const place = () => editor.state.selection.$from
  if (!isInPoint(place())) return false
  const isEmpty = !place().parent.content.size
  const isLast = place().index(-2) === place().node(-2).childCount - 1
  if (isEmpty && (!isLast || place().node(-3).type.name.endsWith('Item')))
    return editor.can().undoInputRule() && editor.commands.command(({ tr }) => Boolean(tr.split(tr.selection.from, 2)))
  if (isEmpty) editor.commands.undoInputRule()
  const sign = isInPoint(place()) && SIGN.exec(`${place().parent.textContent.trimEnd()} `)
  if (!sign || !isLast || sign[1] !== numberOf(place(), 0)) return false
  return editor.chain().liftListItem('listItem').splitBlock().run()
}

/** A point can begin with anything, a picture for example. */
export const Point = ListItem.extend({
  content: 'block+',
  addInputRules: () => [nextPoint, repeatedSign('listItem', SIGN), subPoints],
  addCommands: () => ({
    toggleList:
      (...list) =>
      ({ chain }) =>
        chain()
          .command(partMarkedLines)
          .command(commands.toggleList(...list))
          .run(),
  }),
  addProseMirrorPlugins: () => wholeLists,
  addKeyboardShortcuts() {
    const keys = this.parent!()
    const Enter = (props: { editor: Editor }) => keepSign(props) || keys.Enter!(props)
    return { ...keys, Enter, Backspace: dropEmptyPoint, 'Shift-Tab': outdent(this.name) }
  },
})
export const Task = TaskItem.extend({
  content: 'block+',
  addInputRules() {
    return [repeatedSign('taskItem', /^\[ ?\]\s$/), ...this.parent!()]
  },
  addKeyboardShortcuts() {
    return { ...this.parent!(), Backspace: dropEmptyPoint, 'Shift-Tab': outdent(this.name) }
  },
}).configure({
  nested: true,
  a11y: { checkboxLabel: ({ textContent }) => textContent }, // else it is named in English
})
