import { TaskList } from '@tiptap/extension-list'
import { TextAlign } from '@tiptap/extension-text-align'
import { TextStyleKit } from '@tiptap/extension-text-style'
import { EditorState, Selection } from '@tiptap/pm/state'
import { fixTables } from '@tiptap/pm/tables'
import { Editor, type EditorOptions } from '@tiptap/vue-3'
import { t } from '@/shell/languages/texts'
import { ForeignElements } from './extensions/foreignElements'
import { Figure, Picture } from './extensions/images'
import { Bullets, Numbers, Point, Task } from './extensions/lists'
import { Media } from './extensions/media'
import { OwnDirection } from './extensions/ownDirection'
import { placeholders } from './extensions/placeholders'
import { tables } from './extensions/tables'
import {
  Basics,
  BlockLook,
  Code,
  ColorsInPlace,
  documentNode,
  Emoticons,
  heading,
  Mention,
  Subscript,
  Superscript,
  Title,
} from './extensions/text'
import type { RichTextEditorSettings } from './RichTextEditorSettings'
import { readStored } from './storedForm'

/** The places of the headings in the choice, as the levels of their elements. */
export function headingLevels({ hideHeading1, reducedToolbar, reducedToolbarAddHeader }: RichTextEditorSettings) {
  if (reducedToolbar && !reducedToolbarAddHeader) return []
  return hideHeading1 ? [3, 4] : [2, 3, 4]
}

export function createEditor(
  settings: RichTextEditorSettings,
  content: string,
  options: Pick<EditorOptions, 'element' | 'editorProps'>,
) {
  const editor = new Editor({
    ...options,
    injectCSS: false,
    extensions: [
      Basics.configure({
        document: false,
        bulletList: false,
        orderedList: false,
        listItem: false,
        heading: false,
        code: false,
        trailingNode: { node: 'paragraph' }, // else a text with a title gets no line to write on below a table
        dropcursor: { color: 'var(--zv-primary-text)', width: 2 },
        link: {
          openOnClick: false,
          defaultProtocol: 'https',
          HTMLAttributes: { target: null, rel: null },
        },
      }),
      documentNode(Boolean(settings.showTitleInEditor)),
      ...(settings.showTitleInEditor ? [Title] : []),
      placeholders({
        text: () => (settings.placeholderTextTranslationKey ? t(settings.placeholderTextTranslationKey) : ''),
        title: () => t('channel.placeholder.post_heading'),
      }),
      TextStyleKit.configure({ lineHeight: false }),
      ColorsInPlace,
      TextAlign.configure({ types: ['heading', 'paragraph'] }),
      heading(headingLevels(settings)),
      BlockLook,
      OwnDirection,
      Code,
      Subscript,
      Superscript,
      Mention,
      Emoticons,
      Bullets,
      Numbers,
      Point,
      TaskList,
      Task,
      ...tables,
      Picture,
      Figure,
      Media,
      ForeignElements,
    ],
  })
  replaceText(editor, content)
  return editor
}

/**
 * Puts another text into the editor. Undoing can't bring back the former one. The cursor is behind the last word: an emoji or
 * a quote can be chosen before the text was touched.
 */
export function replaceText(editor: Editor, content: string) {
  const { schema, plugins } = editor.state
  const text = EditorState.create({ doc: readStored(content, schema) })
  // `fixTables` gives the cells below the first row the widths of their columns.
  editor.view.updateState(EditorState.create({ doc: fixTables(text)?.doc ?? text.doc, plugins }))
  const { tr, doc: shown } = editor.state
  const end = shown.textContent && Selection.findFrom(shown.resolve(shown.content.size), -1, true)
  editor.view.dispatch(end ? tr.setSelection(end) : tr) // sent in any case, so that the tools look again
}
