import {
  Extension,
  InputRule,
  Mark,
  markInputRule,
  markPasteRule,
  mergeAttributes,
  Node,
  textblockTypeInputRule,
  type Editor,
} from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { DOMSerializer, type Node as Block } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection, type EditorState } from '@tiptap/pm/state'
import { StarterKit } from '@tiptap/starter-kit'
import { tellColors } from '@/ui/html/chosenColors'
import { withTrueTargets } from './addresses'

const BLOCKS = ['paragraph', 'heading']
export const NOTES = ['notice', 'notice-warning'] as const

/**
 * Notes are paragraphs with a class of their own; every block can stand further to the right. Lists, quotes and notes have
 * their signs on the side where their words begin, which is found out anew wherever a text shows.
 */
export const BlockLook = Extension.create({
  name: 'blockLook',
  addGlobalAttributes: () => [
    {
      types: ['paragraph'],
      attributes: {
        note: {
          default: null,
          parseHTML: (element) => NOTES.findLast((note) => element.classList.contains(note)) ?? null,
          renderHTML: ({ note }) => (note ? { class: note, dir: 'auto' } : {}),
        },
      },
    },
    {
      types: ['bulletList', 'orderedList', 'taskList', 'blockquote'],
      attributes: { dir: { default: 'auto', parseHTML: () => 'auto' } },
    },
    {
      types: BLOCKS,
      attributes: {
        indent: {
          default: null,
          parseHTML: (element) => element.style.marginLeft || null,
          renderHTML: ({ indent }) => (indent ? { style: `margin-left: ${indent}` } : {}),
        },
      },
    },
  ],
  addKeyboardShortcuts() {
    return {
      /** An empty line ends a note. */
      Enter: ({ editor }) => {
        const { parent } = editor.state.selection.$from
        if (!parent.attrs.note || parent.content.size) return false
        return editor.commands.updateAttributes('paragraph', { note: null })
      },
    }
  },
})

/** One, two or three hash signs start a heading of that place among the `offered` levels. Texts can hold all of them. */
export const heading = (offered: number[]) =>
  Node.create({
    name: 'heading',
    group: 'block',
    content: 'inline*',
    defining: true,
    addAttributes: () => ({ level: { default: 2, rendered: false } }),
    parseHTML: () => [2, 3, 4].map((level) => ({ tag: `h${level}`, attrs: { level } })),
    renderHTML: ({ node, HTMLAttributes }) => [`h${node.attrs.level}`, HTMLAttributes, 0],
    addKeyboardShortcuts() {
      const toggle = (level: number) => () => this.editor.commands.toggleNode('heading', 'paragraph', { level })
      return Object.fromEntries(offered.map((level) => [`Mod-Alt-${level}`, toggle(level)]))
    },
    addInputRules() {
      return offered.map((level, index) =>
        textblockTypeInputRule({
          find: new RegExp(`^#{${index + 1}}\\s$`),
          type: this.type,
          getAttributes: { level },
        }),
      )
    },
  })

/** Shows chosen colours as they look in the finished text. What is stored stays as it was chosen. */
export const ColorsInPlace = Extension.create({
  name: 'colorsInPlace',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        markViews: {
          textStyle(mark) {
            const { dom, contentDOM } = DOMSerializer.renderSpec(document, mark.type.spec.toDOM!(mark, true))
            tellColors(dom as HTMLElement)
            // Programs that darken pages mark each colour, and would do so again and again if that drew it anew.
            const ignoreMutation = ({ type }: { type: string }) => type === 'attributes'
            return { dom: dom as HTMLElement, contentDOM, ignoreMutation }
          },
        },
      },
    }),
  ],
})

const otherOf = { subscript: 'superscript', superscript: 'subscript' }
const scriptMark = (name: 'subscript' | 'superscript', tag: string, align: string) =>
  Mark.create({
    name,
    excludes: otherOf[name],
    parseHTML: () => [{ tag }, { style: `vertical-align=${align}` }],
    renderHTML: ({ HTMLAttributes }) => [tag, HTMLAttributes, 0],
  })
export const Subscript = scriptMark('subscript', 'sub', 'sub')
export const Superscript = scriptMark('superscript', 'sup', 'super')

/** Words of code can be links, or bold. */
export const Code = Mark.create({
  name: 'code',
  excludes: 'code',
  code: true,
  exitable: true,
  parseHTML: () => [{ tag: 'code' }],
  renderHTML: ({ HTMLAttributes }) => ['code', HTMLAttributes, 0],
  addKeyboardShortcuts() {
    return { 'Mod-e': () => this.editor.commands.toggleMark(this.name) }
  },
  addInputRules() {
    // Within a word the sign stands for an apostrophe.
    return [markInputRule({ find: /(?<![\p{L}\p{N}`])`([^`]+)`$/u, type: this.type })]
  },
})

/** Only signs that stand close around words count: "2 * 3 * 4" and "5 ** 2 ** 3" keep theirs. */
const withCloseSigns = (typed: RegExp[], pasted: RegExp[]) => (mark: Mark) =>
  mark.extend({
    addInputRules() {
      return typed.map((find) => markInputRule({ find, type: this.type }))
    },
    addPasteRules() {
      return pasted.map((find) => markPasteRule({ find, type: this.type }))
    },
  })

/** What is pasted keeps its underscores and single stars: "_old_plan.pdf". A star for all things stays, too: "*, count(*)". */
const italic = withCloseSigns([/(?<!\S)\*(?![\s,.)])([^*]+)(?<!\s)\*$/, /(?<!\S)_(?!\s)([^_]+)(?<!\s)_$/], [])
/** Two underscores belong to names and to gaps that are left for a date: "__init__.py", "__.__.2027". */
const bold = withCloseSigns([/(?<!\S)\*\*(?!\s)([^*]+)(?<!\s)\*\*$/], [/(?<!\S)\*\*(?!\s)([^*]+)(?<!\s)\*\*/g])

/** A word that goes on after its closing underscore is a name, "_old_plan.pdf": it gets its signs back. */
const backToUnderscores = (editor: Editor) =>
  new Plugin({
    props: {
      handleTextInput({ state, composing }, from, to, text) {
        const hasClosed = state.plugins.some((rules) => rules.spec.isInputRules && rules.getState(state)?.text === '_')
        if (!hasClosed || composing || from !== to || !/^[\p{L}\p{N}(]$/u.test(text)) return false
        editor.commands.undoInputRule()
        editor.view.dispatch(editor.state.tr.insertText(text).scrollIntoView())
        return true
      },
    },
  })

const isLine = (node: Block | null) => node?.type.name === 'paragraph'
const aboveEnd = ({ doc }: EditorState) => doc.maybeChild(doc.childCount - 2)

/** Below a list or table waits a line to write on. It goes when people get one of their own above it, as by Enter. */
const spareLine = new Plugin({
  appendTransaction(changes, before, now) {
    if (changes.some(isHistoryTransaction)) return null // the steps before it know the text with this line
    const { doc, selection, tr } = now
    const isSpare = isLine(aboveEnd(now)) && !isLine(aboveEnd(before)) && isLine(doc.lastChild)
    const start = doc.content.size - 2
    return isSpare && !doc.lastChild!.content.size && selection.to < start ? tr.delete(start, start + 2) : null
  },
})

export const Basics = StarterKit.extend({
  addExtensions() {
    const changes: Record<string, (mark: Mark) => Mark> = { bold, italic, link: withTrueTargets }
    return this.parent!().map((part) => changes[part.name]?.(part as Mark) ?? part)
  },
  addProseMirrorPlugins() {
    return [backToUnderscores(this.editor), spareLine]
  },
})

/** The address behind a mention only has to be one; nothing ever opens it. */
const mentionAddress = (id: string) =>
  id.startsWith('@') ? `mailto:${id.slice(1)}@mention.invalid` : `https://mention.invalid/social/${id.slice(1)}`

export const Mention = Node.create({
  name: 'mention',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => ({ id: { default: '' }, label: { default: '' } }),
  parseHTML: () => [
    {
      tag: 'a.mention[data-mention][href]',
      priority: 1100, // before links
      getAttrs: (element) => ({ id: element.dataset.mention, label: element.textContent }),
    },
  ],
  renderHTML: ({ node: { attrs } }) => [
    'a',
    { class: 'mention', 'data-mention': attrs.id, href: mentionAddress(attrs.id) },
    attrs.label,
  ],
  renderText: ({ node }) => node.attrs.label,
})

const EMOTICONS: [emoji: string, ...typed: string[]][] = [
  ['🙂', ':)', ':-)'],
  ['😉', ';)', ';-)'],
  ['😃', ':D', ':-D'],
  ['😟', ':(', ':-('],
  ['😮', ':o', ':-o', ':O', ':-O'],
  ['😛', ':P', ':-P', ':p', ':-p'],
  ['❤️', '<3'],
  ['👍', ':+1:'],
  ['🎉', ':tada:'],
]
const escaped = (text: string) => text.replace(/[()+]/g, '\\$&')
/** Finds the signs of a face where they are one: "Question:Do you come?" holds none. */
const find = (typed: string) => new RegExp(`${/^:\w$/.test(typed) ? '(?<![\\p{L}\\p{N}])' : ''}${escaped(typed)}$`, 'u')

type Made = { from: number; typed: string } | undefined
/** The emoji that was made last: where it stands, and of which signs. */
const lastMade = new PluginKey<Made>('lastEmoticon')

const toEmoji = (typed: string, emoji: string) =>
  new InputRule({
    find: find(typed),
    handler: ({ state, range: { from, to } }) =>
      void state.tr.insertText(emoji, from, to).setMeta(lastMade, { from, typed }),
  })

/**
 * Takes an emoji back when what follows shows that its signs began a number or a word: "<30 m/s", "<3.5 t", "Note:(see
 * plan)".
 */
const backToSigns = (editor: Editor, emoji: string) =>
  new InputRule({
    find: new RegExp(`${emoji}(?:[\\p{L}\\p{N}%°]+|[.,]\\d+)$`, 'u'),
    undoable: false,
    handler({ state, range: { from } }) {
      const made = lastMade.getState(editor.state)
      if (made?.from === from && /[\w(]$/.test(made.typed)) state.tr.insertText(made.typed, from, from + emoji.length)
    },
  })

export const Emoticons = Extension.create({
  name: 'emoticons',
  addInputRules() {
    return EMOTICONS.flatMap(([emoji, ...all]) => [
      ...all.map((typed) => toEmoji(typed, emoji)),
      backToSigns(this.editor, emoji),
    ])
  },
  addProseMirrorPlugins: () => [
    new Plugin<Made>({
      key: lastMade,
      state: {
        init: () => undefined,
        apply(tr, made) {
          const place = made && tr.mapping.mapResult(made.from)
          return tr.getMeta(lastMade) ?? (place && !place.deleted ? { ...made, from: place.pos } : undefined)
        },
      },
    }),
  ],
})

/** The whole text; with a title its first block is one. */
export const documentNode = (hasTitle: boolean) =>
  Node.create({ name: 'doc', topNode: true, content: hasTitle ? 'title block+' : 'block+' })

export const Title = Node.create({
  name: 'title',
  content: 'text*',
  marks: '',
  defining: true,
  parseHTML: () => [{ tag: 'h1', priority: 100 }],
  renderHTML: ({ HTMLAttributes }) => ['h1', mergeAttributes(HTMLAttributes, { class: 'zv-text-title' }), 0],
  /** Tab leads from the title into the text, and so does Enter where an empty line waits already. */
  addKeyboardShortcuts() {
    const goOn = (canSplit: boolean) => () => {
      const { state, view } = this.editor
      const { $from, empty } = state.selection
      const [title, next] = state.doc.children
      const isDone = empty && $from.parentOffset === $from.parent.content.size
      const hasLine = next?.type.name === 'paragraph' && !next.content.size
      if ($from.parent !== title || (canSplit && !(isDone && hasLine))) return false
      // Behind a picture: letters would replace it, or become its caption.
      const start = state.doc.children.findIndex(({ type, isAtom }) => !isAtom && !/title|figure/.test(type.name))
      const text = TextSelection.findFrom(state.doc.resolve($from.posAtIndex(start, 0)), 1, true)
      if (!text) return false
      view.dispatch(state.tr.setSelection(text).scrollIntoView())
      return true
    }
    return { Enter: goOn(true), Tab: goOn(false) }
  },
  /** Typing over the whole text begins with a new title. */
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput(view, from, to, text) {
          const start = Math.max(from, 1)
          const title = view.state.doc.firstChild!
          if (start > title.content.size + 1 || to <= title.content.size + 1) return false
          const tr = view.state.tr.delete(start, to).insertText(text, start)
          view.dispatch(tr.setSelection(TextSelection.create(tr.doc, start + text.length)))
          return true
        },
      },
    }),
  ],
})
