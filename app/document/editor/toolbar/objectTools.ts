/*
 * Builds the tools and menu entries for pictures, tables and their cells. A picture has two forms,
 * the node `picture` within a line and the node `figure` with a place and a caption of its own, so
 * the picture functions first find out which one they have. Tools and choices are made from the
 * editor's state at that moment: what they mark as active or disabled holds only until the next
 * change, and the lists must then be built anew. Widths, borders and colours are kept in style
 * strings, which `withStyle` edits one property at a time.
 */
import {
  mdiArrowExpandHorizontal,
  mdiBorderAll,
  mdiBorderNone,
  mdiFormatFloatLeft,
  mdiFormatFloatRight,
  mdiFormatHorizontalAlignCenter,
  mdiFormatHorizontalAlignLeft,
  mdiFormatHorizontalAlignRight,
  mdiFormatWrapInline,
  mdiSubtitlesOutline,
  mdiTableColumnPlusAfter,
  mdiTableColumnPlusBefore,
  mdiTableColumnRemove,
  mdiTableHeadersEye,
  mdiTableMergeCells,
  mdiTableRemove,
  mdiTableRowPlusAfter,
  mdiTableRowPlusBefore,
  mdiTableRowRemove,
  mdiTableSplitCell,
} from '@quasar/extras/mdi-v7'
import type { Editor } from '@tiptap/vue-3'
import { editorText, type EditorTextKey } from '../editorTexts'
import type { Choice } from './ChoiceMenu.vue'

/** Finds the picture, table or other object that the cursor is in. */
const objectTypes = ['figure', 'picture', 'link', 'codeBlock', 'table', 'media'] as const
export type ObjectType = (typeof objectTypes)[number]
/**
 * The order decides when several fit: a picture inside a table gives `picture`, a cursor in the
 * text of a cell gives `table`.
 */
export const activeObject = (editor: Editor): ObjectType | undefined =>
  objectTypes.find((type) => editor.isActive(type))

export interface ObjectTool {
  icon?: string
  text?: string
  label: EditorTextKey
  isActive?: boolean
  run(): void
}

/** One value of a style; nothing removes it. */
function withStyle(style: string | null, name: string, value: string | null) {
  // The old value goes before the new one is added: `height: 90px; width: 50%` with `width` and
  // `25%` gives `height: 90px; width: 25%`. When nothing is left the result is null rather than an
  // empty string.
  const rest = (style ?? '').split(';').filter((part) => part.trim() && part.split(':')[0]!.trim() !== name)
  return [...rest, ...(value ? [`${name}: ${value}`] : [])].map((part) => part.trim()).join('; ') || null
}

/**
 * A figure keeps its width in `boxStyle`, a picture in `style`. The height goes with every change,
 * as a fixed one would distort the picture at its new width; null takes the width away too.
 */
function setWidth(editor: Editor, width: string | null) {
  const type = editor.isActive('figure') ? 'figure' : 'picture'
  const name = type === 'figure' ? 'boxStyle' : 'style'
  const style = editor.getAttributes(type)[name]
  editor
    .chain()
    .focus()
    .updateAttributes(type, { [name]: withStyle(withStyle(style, 'height', null), 'width', width) })
    .run()
}

/**
 * The first value is stored as `place`; null is the centred figure.
 */
const PLACES = [
  ['align-left', mdiFormatFloatLeft, 'Text around it, picture left'],
  ['align-right', mdiFormatFloatRight, 'Text around it, picture right'],
  ['block-align-left', mdiFormatHorizontalAlignLeft, 'On its own, to the left'],
  [null, mdiFormatHorizontalAlignCenter, 'On its own, centred'],
  ['block-align-right', mdiFormatHorizontalAlignRight, 'On its own, to the right'],
] as const
const SIZES = [
  ['25%', 'A quarter of the width'],
  ['50%', 'Half the width'],
  [null, 'Original size'],
] as const

/** Pictures change between a line and a place of their own. The caption of one that joins a line becomes text. */
function setPlace(editor: Editor, place: string | null) {
  const { state } = editor
  if (editor.isActive('figure')) return editor.chain().focus().updateAttributes('figure', { place }).run()
  const { src, alt, class: name, style } = editor.getAttributes('picture')
  const { $from, from, to } = state.selection
  const figure = {
    type: 'figure',
    attrs: { src, alt, class: name?.replace('image_resized', '').trim() || null, boxStyle: style, place },
  }
  // A picture that is all its paragraph holds takes the paragraph along, as an empty one could
  // stay behind otherwise. With a selection from 5 to 6 and a parent content of size 1 the range
  // becomes 4 to 7.
  const isAlone = $from.parent.content.size === to - from
  const range = isAlone ? { from: $from.before(), to: $from.after() } : { from, to }
  return editor.chain().focus().insertContentAt(range, figure).run()
}

function putIntoLine(editor: Editor) {
  const { $from, from, to } = editor.state.selection
  // With the cursor in the caption the figure lies around it; otherwise the figure itself is
  // selected and starts at `from`.
  const isInside = $from.parent.type.name === 'figure'
  const range = isInside ? { from: $from.before(), to: $from.after() } : { from, to }
  const figure = editor.state.doc.nodeAt(range.from)!
  const { src, alt, boxStyle, href } = figure.attrs
  const marks = href ? [{ type: 'link', attrs: { href } }] : []
  const picture = { type: 'picture', attrs: { src, alt, style: boxStyle, class: boxStyle && 'image_resized' }, marks }
  // The content of a figure without a caption gives null as JSON.
  const caption = figure.content.toJSON() ?? []
  editor
    .chain()
    .focus()
    .insertContentAt(range, { type: 'paragraph', content: [picture, ...caption] })
    .run()
}

/** Goes to the caption, or removes the one that is there. */
function toggleCaption(editor: Editor) {
  const { $from, from } = editor.state.selection
  const start = $from.parent.type.name === 'figure' ? $from.before() : from
  const figure = editor.state.doc.nodeAt(start)!
  const chain = editor.chain().focus()
  // `start + 1` is the first position inside the figure: one at 10 with a caption of 5 letters is
  // emptied from 11 to 16 and stays itself.
  if (figure.content.size) chain.deleteRange({ from: start + 1, to: start + 1 + figure.content.size }).run()
  else chain.setTextSelection(start + 1).run()
}

export function pictureTools(editor: Editor): ObjectTool[] {
  const isFigure = editor.isActive('figure')
  const { place, boxStyle, style } = editor.getAttributes(isFigure ? 'figure' : 'picture')
  // Compared as text with the values in `SIZES`: `width: 50%` gives `50%`, no width gives null,
  // the original size, and a width such as `33%` marks none.
  const width = /width:\s*([^;]+)/.exec((isFigure ? boxStyle : style) ?? '')?.[1] ?? null
  return [
    ...PLACES.map(([value, icon, label]) => ({
      icon,
      label,
      isActive: isFigure && place === value,
      run: () => void setPlace(editor, value),
    })),
    {
      icon: mdiFormatWrapInline,
      label: 'In the line',
      isActive: !isFigure,
      run: () => isFigure && putIntoLine(editor),
    },
    ...SIZES.map(([value, label]) => ({
      text: value ?? '100%',
      label,
      isActive: width === value,
      run: () => setWidth(editor, value),
    })),
    ...(isFigure ? [{ icon: mdiSubtitlesOutline, label: 'Caption' as const, run: () => toggleCaption(editor) }] : []),
  ]
}

type Command =
  | 'addColumnBefore'
  | 'addColumnAfter'
  | 'deleteColumn'
  | 'toggleHeaderColumn'
  | 'addRowBefore'
  | 'addRowAfter'
  | 'deleteRow'
  | 'toggleHeaderRow'
  | 'mergeCells'
  | 'splitCell'
  | 'deleteTable'

/**
 * `can()` tries the command without changing the document, so one that would fail at the cursor is
 * disabled.
 */
const choice = (editor: Editor, icon: string, label: EditorTextKey, command: Command): Choice => ({
  icon,
  label: editorText(label),
  disabled: !editor.can()[command](),
  run: () => editor.chain().focus()[command]().run(),
})

export const columnChoices = (editor: Editor) => [
  choice(editor, mdiTableColumnPlusBefore, 'Insert column left', 'addColumnBefore'),
  choice(editor, mdiTableColumnPlusAfter, 'Insert column right', 'addColumnAfter'),
  choice(editor, mdiTableHeadersEye, 'Header column', 'toggleHeaderColumn'),
  choice(editor, mdiTableColumnRemove, 'Delete column', 'deleteColumn'),
]
export const rowChoices = (editor: Editor) => [
  choice(editor, mdiTableRowPlusBefore, 'Insert row above', 'addRowBefore'),
  choice(editor, mdiTableRowPlusAfter, 'Insert row below', 'addRowAfter'),
  choice(editor, mdiTableHeadersEye, 'Header row', 'toggleHeaderRow'),
  choice(editor, mdiTableRowRemove, 'Delete row', 'deleteRow'),
]
export const cellChoices = (editor: Editor) => [
  choice(editor, mdiTableMergeCells, 'Merge cells', 'mergeCells'),
  choice(editor, mdiTableSplitCell, 'Split cell', 'splitCell'),
]

/**
 * Header cells are nodes of their own type, so their style is asked for when no plain cell gives
 * one. The other properties stay, and null takes the colour away.
 */
export function setCellColor(editor: Editor, color: string | null) {
  const style = editor.getAttributes('tableCell').style ?? editor.getAttributes('tableHeader').style
  editor
    .chain()
    .focus()
    .setCellAttribute('style', withStyle(style, 'background-color', color))
    .run()
}

export function tableChoices(editor: Editor): Choice[] {
  const { style, boxStyle } = editor.getAttributes('table')
  // The values are worked out when the menu is built; the click only writes them.
  const set = (values: Record<string, string | null>) => () =>
    editor.chain().focus().updateAttributes('table', values).run()
  return [
    {
      icon: mdiArrowExpandHorizontal,
      label: editorText('Full width'),
      isActive: /width: 100%/.test(boxStyle ?? ''),
      run: set({ boxStyle: withStyle(boxStyle, 'width', '100%') }),
    },
    {
      icon: mdiFormatHorizontalAlignCenter,
      label: editorText('Width of the content'),
      isActive: !/width/.test(boxStyle ?? ''),
      run: set({ boxStyle: withStyle(boxStyle, 'width', null) }),
    },
    {
      icon: mdiBorderAll,
      label: editorText('With borders'),
      isActive: !/border-style: hidden/.test(style ?? ''),
      run: set({ style: withStyle(style, 'border-style', null) }),
    },
    {
      icon: mdiBorderNone,
      label: editorText('Without borders'),
      isActive: /border-style: hidden/.test(style ?? ''),
      run: set({ style: withStyle(style, 'border-style', 'hidden') }),
    },
    choice(editor, mdiTableRemove, 'Delete table', 'deleteTable'),
  ]
}

/** Pictures and players go as a whole; a click selects them. */
export function deleteObject(editor: Editor) {
  const chain = editor.chain().focus()
  // With the cursor in the caption there may be nothing selected, so the figure around it is
  // deleted by name.
  if (editor.state.selection.$from.parent.type.name === 'figure') chain.deleteNode('figure').run()
  else chain.deleteSelection().run()
}
