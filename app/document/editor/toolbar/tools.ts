/*
 * Describes the toolbar: what the plain tools do, in which groups the tools stand, and which
 * choices the menus for headings, alignment and fonts offer. The entries of `tools` are made once
 * and get the editor with each call, so several editors can share them. The choices are made for
 * one editor and mark what is active at that moment, so they must be built anew after a change.
 * What `toolbarOf` gives depends on the settings, the kind of build and the device. Chained
 * commands start with `focus()`, which brings the cursor back to the text after a click on a tool.
 */
import {
  mdiCodeBlockTags,
  mdiCodeTags,
  mdiFormatAlignCenter,
  mdiFormatAlignJustify,
  mdiFormatAlignLeft,
  mdiFormatAlignRight,
  mdiFormatBold,
  mdiFormatClear,
  mdiFormatIndentDecrease,
  mdiFormatIndentIncrease,
  mdiFormatItalic,
  mdiFormatListChecks,
  mdiFormatQuoteClose,
  mdiFormatStrikethrough,
  mdiFormatSubscript,
  mdiFormatSuperscript,
  mdiFormatUnderline,
  mdiMinus,
  mdiRedo,
  mdiUndo,
} from '@quasar/extras/mdi-v7'
import type { Editor } from '@tiptap/core'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { headingLevels } from '../createEditor'
import { editorText, type EditorTextKey } from '../editorTexts'
import { canShowMedia } from '../extensions/media'
import { NOTES } from '../extensions/text'
import type { RichTextEditorSettings } from '../RichTextEditorSettings'
import type { Choice } from './ChoiceMenu.vue'

/**
 * `isActive` and `isPossible` are left out where a tool has nothing to tell, as with the
 * horizontal line, so a caller has to reckon with their absence.
 */
export interface Tool {
  icon: string
  label: EditorTextKey
  isActive?(editor: Editor): boolean
  isPossible?(editor: Editor): boolean
  run(editor: Editor): void
}

/**
 * The name is that of the mark in the schema, which can differ from the tool's: `strikethrough`
 * toggles `strike`.
 */
const mark = (icon: string, label: EditorTextKey, name: string): Tool => ({
  icon,
  label,
  isActive: (editor) => editor.isActive(name),
  run: (editor) => editor.chain().focus().toggleMark(name).run(),
})

const INDENT = 40

/** Points of a list move into the one above; other blocks move to the side. */
function indent(editor: Editor, direction: 1 | -1) {
  // In a list this ends here, even when the point can't move any further; the width below is for
  // blocks outside.
  for (const item of ['listItem', 'taskItem']) {
    if (editor.isActive(item))
      return editor.chain().focus()[direction > 0 ? 'sinkListItem' : 'liftListItem'](item).run()
  }
  const { state, view } = editor
  const { tr } = state
  // A selection of table cells has several ranges, one for each cell.
  for (const { $from, $to } of state.selection.ranges) {
    // Blocks without the attribute are passed over, but those within them are still visited, as
    // only false would stop the descent. Setting attributes moves nothing, so positions from the
    // old document stay right in `tr`.
    state.doc.nodesBetween($from.pos, $to.pos, (node, position) => {
      if (!('indent' in node.attrs)) return
      // No indent counts as 0, and it never falls below that: `40px` becomes `80px` or, moved
      // back, 0, which is stored as null.
      const width = Math.max(0, (Number.parseFloat(node.attrs.indent) || 0) + direction * INDENT)
      tr.setNodeAttribute(position, 'indent', width ? `${width}px` : null)
    })
  }
  // The blocks change in one transaction, so one undo takes them back together.
  view.dispatch(tr)
  return view.focus()
}

/** The looks of the text go. Links stay links. */
const removeFormat = (editor: Editor) => {
  const chain = editor.chain().focus()
  // The names come from the schema, so a mark that is added there is removed here as well.
  for (const name of Object.keys(editor.schema.marks)) if (name !== 'link') chain.unsetMark(name)
  chain.run()
}

/** The tools that need no menu, by their names in the toolbars. */
export const tools = {
  bold: mark(mdiFormatBold, 'Bold', 'bold'),
  italic: mark(mdiFormatItalic, 'Italic', 'italic'),
  underline: mark(mdiFormatUnderline, 'Underline', 'underline'),
  strikethrough: mark(mdiFormatStrikethrough, 'Strikethrough', 'strike'),
  superscript: mark(mdiFormatSuperscript, 'Superscript', 'superscript'),
  subscript: mark(mdiFormatSubscript, 'Subscript', 'subscript'),
  code: mark(mdiCodeTags, 'Code', 'code'),
  blockQuote: {
    icon: mdiFormatQuoteClose,
    label: 'Block quote',
    isActive: (editor) => editor.isActive('blockquote'),
    run: (editor) => editor.chain().focus().toggleBlockquote().run(),
  },
  todoList: {
    icon: mdiFormatListChecks,
    label: 'To-do list',
    isActive: (editor) => editor.isActive('taskList'),
    run: (editor) => editor.chain().focus().toggleTaskList().run(),
  },
  codeBlock: {
    icon: mdiCodeBlockTags,
    label: 'Code block',
    isActive: (editor) => editor.isActive('codeBlock'),
    run: (editor) => editor.chain().focus().toggleCodeBlock({ language: 'plaintext' }).run(),
  },
  horizontalLine: {
    icon: mdiMinus,
    label: 'Horizontal line',
    run: (editor) => editor.chain().focus().setHorizontalRule().run(),
  },
  outdent: { icon: mdiFormatIndentDecrease, label: 'Decrease indent', run: (editor) => indent(editor, -1) },
  indent: { icon: mdiFormatIndentIncrease, label: 'Increase indent', run: (editor) => indent(editor, 1) },
  undo: {
    icon: mdiUndo,
    label: 'Undo',
    isPossible: (editor) => editor.can().undo(),
    run: (editor) => editor.chain().focus().undo().run(),
  },
  redo: {
    icon: mdiRedo,
    label: 'Redo',
    isPossible: (editor) => editor.can().redo(),
    run: (editor) => editor.chain().focus().redo().run(),
  },
  removeFormat: { icon: mdiFormatClear, label: 'Remove format', run: removeFormat },
} satisfies Record<string, Tool>

/**
 * The names listed one by one have no entry in `tools`, so whoever draws the bar has to handle
 * them apart.
 */
type ToolName =
  | keyof typeof tools
  | 'heading'
  | 'link'
  | 'uploadImage'
  | 'mediaEmbed'
  | 'insertTable'
  | 'emojis'
  | 'bulletedList'
  | 'numberedList'
  | 'alignment'
  | 'fontBackgroundColor'
  | 'fontColor'
  | 'fontFamily'

/** The toolbar in its groups. */
export function toolbarOf({ reducedToolbar, reducedToolbarAddHeader }: RichTextEditorSettings): ToolName[][] {
  const isBrowser = Config.IsBuildTargetBrowser
  const only = (isOffered: boolean | undefined, ...names: ToolName[]) => (isOffered ? names : [])
  // In the full bar phones and tablets get neither media nor tables; in the reduced one, links and
  // media are for the browser build only.
  const groups: ToolName[][] = reducedToolbar
    ? [
        only(reducedToolbarAddHeader, 'heading'),
        ['bold', 'italic', 'blockQuote'],
        [...only(isBrowser, 'link', 'mediaEmbed'), 'bulletedList', 'numberedList', 'code', 'codeBlock'],
      ]
    : [
        ['heading'],
        ['bold', 'italic', 'underline', 'blockQuote'],
        [
          'link',
          'uploadImage',
          ...only(!Config.isMobileOrTablet, 'mediaEmbed', 'insertTable'),
          ...only(isBrowser, 'emojis'),
        ],
        ['bulletedList', 'numberedList', 'todoList'],
        ['alignment', 'outdent', 'indent'],
        ['fontBackgroundColor', 'fontColor', 'strikethrough', 'fontFamily', 'superscript', 'subscript'],
        ['horizontalLine', 'code', 'codeBlock'],
        ['undo', 'redo'],
        ['removeFormat'],
      ]
  const withoutMedia = (group: ToolName[]) => group.filter((name) => name !== 'mediaEmbed')
  // Groups can end up empty, such as the first of the reduced bar without headings, and are left
  // out.
  return (canShowMedia() ? groups : groups.map(withoutMedia)).filter((group) => group.length)
}

export function headingChoices(editor: Editor, settings: RichTextEditorSettings): Choice[] {
  // `setParagraph` comes first, since the attributes of a paragraph can't be set on a heading. A
  // null note turns a note back into a plain paragraph.
  const paragraph = (note: string | null) => () =>
    editor.chain().focus().setParagraph().updateAttributes('paragraph', { note }).run()
  const offered = headingLevels(settings)
  // A heading that was pasted can be larger than those that are offered.
  const levels = ([2, 3, 4] as const).filter(
    (level) => offered.includes(level) || editor.isActive('heading', { level }),
  )
  // The numbers in the labels are one lower than the levels stored: level 2 is called Heading 1.
  return [
    {
      label: editorText('Paragraph'),
      isActive: editor.isActive('paragraph', { note: null }),
      run: paragraph(null),
    },
    ...levels.map((level) => ({
      label: editorText(`Heading ${(level - 1) as 1 | 2 | 3}`),
      look: `zv-look-h${level}`,
      isActive: editor.isActive('heading', { level }),
      run: () => editor.chain().focus().setNode('heading', { level }).run(),
    })),
    ...NOTES.map((note) => ({
      label: t(`rich-text-editor.label.${note}`),
      look: `zv-look-${note}`,
      isActive: editor.isActive('paragraph', { note }),
      run: paragraph(note),
    })),
  ]
}

const ALIGNMENTS = [
  ['left', mdiFormatAlignLeft, 'Align left'],
  ['center', mdiFormatAlignCenter, 'Align centre'],
  ['right', mdiFormatAlignRight, 'Align right'],
  ['justify', mdiFormatAlignJustify, 'Justify'],
] as const

export const alignmentChoices = (editor: Editor): Choice[] =>
  ALIGNMENTS.map(([textAlign, icon, label]) => ({
    icon,
    label: editorText(label),
    isActive: editor.isActive({ textAlign }),
    run: () => {
      const chain = editor.chain().focus()
      // Left is how texts stand anyway.
      if (textAlign === 'left') chain.unsetTextAlign().run()
      else chain.setTextAlign(textAlign).run()
    },
  }))

/**
 * The first name is the label. The whole string is what is set and compared, so text with only
 * `Arial` marks no entry.
 */
const FONTS = [
  'Arial, Helvetica, sans-serif',
  'Courier New, Courier, monospace',
  'Georgia, serif',
  'Lucida Sans Unicode, Lucida Grande, sans-serif',
  'Tahoma, Geneva, sans-serif',
  'Times New Roman, Times, serif',
  'Trebuchet MS, Helvetica, sans-serif',
  'Verdana, Geneva, sans-serif',
]

export const fontChoices = (editor: Editor): Choice[] => [
  { label: editorText('Default'), run: () => editor.chain().focus().unsetFontFamily().run() },
  ...FONTS.map((fontFamily) => ({
    label: fontFamily.split(',')[0]!,
    look: { fontFamily },
    isActive: editor.isActive('textStyle', { fontFamily }),
    run: () => editor.chain().focus().setFontFamily(fontFamily).run(),
  })),
]
