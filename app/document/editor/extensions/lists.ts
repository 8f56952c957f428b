import { wrappingInputRule } from '@tiptap/core'
import { BulletList, ListItem, OrderedList, TaskItem } from '@tiptap/extension-list'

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

export const Bullets = BulletList.extend({ addAttributes: () => ({ listStyle }) })

export const Numbers = OrderedList.extend({
  addAttributes: () => ({
    listStyle,
    start: {
      default: 1,
      parseHTML: (element) => (element.hasAttribute('start') ? (element as HTMLOListElement).start : 1),
    },
    reversed: {
      default: false,
      parseHTML: (element) => element.hasAttribute('reversed'),
      renderHTML: ({ reversed }) => (reversed ? { reversed: '' } : {}),
    },
  }),
  /** "24. Dezember" is a date. As the number of a point the day would be missing in previews, copies and the search. */
  addInputRules() {
    return [wrappingInputRule({ find: /^1\.\s$/, type: this.type, joinPredicate: () => false })]
  },
})

/** A point can begin with anything, a picture for example. */
export const Point = ListItem.extend({ content: 'block+' })
export const Task = TaskItem.extend({ content: 'block+' }).configure({
  nested: true,
  a11y: { checkboxLabel: ({ textContent }) => textContent }, // else it is named in English
})
