import type { TextKey } from '@/shell/languages/texts'
import type { FormDocumentRef } from '../data/DocumentMetadata'
import type { EmbeddedType } from './imageMarks'

export interface RichTextEditorSettings {
  /** The text in its stored form. */
  content?: string
  /** A later `content` replaces the text. An empty one always empties it. */
  doOverrideData?: boolean
  /** What is being edited, for example the language. A change makes the editor take `content` again. */
  contextId?: string | number
  showToolbar?: boolean
  reducedToolbar?: boolean
  /** The choice of headings in the reduced toolbar. */
  reducedToolbarAddHeader?: boolean
  /** Fills its screen; else it is one of several fields. */
  fullScreenEditor?: boolean
  /** A small one, which scrolls by itself. */
  withoutBorders?: boolean
  setFocusOnStart?: boolean
  /** The button that opens the emoji picker for this editor. */
  emojiButtonElementId?: string
  placeholderTextTranslationKey?: TextKey
  /** For screen readers, in place of the placeholder. */
  label?: string
  /** The first line is a title, which is told apart from the text. */
  showTitleInEditor?: boolean
  hideHeading1?: boolean
  /** Files that are dropped or pasted go to `fileDropAndClipboardInput`. */
  delegateFileDropAndClipboardInput?: boolean
  /** Takes the files that are no pictures. Without it their user is told, as of pictures that a text can't show. */
  takeOtherFiles?: (files: File[]) => void
  /** Browser: Enter sends; with the toolbar shown, together with Ctrl or Cmd. */
  disableEnter?: boolean
  embeddedType?: EmbeddedType
  channelId?: string
  formRefIdAsJson?: FormDocumentRef
}

export interface EditedText {
  optionalTitle?: string
  content: string
  embeddedGalleryIds: string[]
  /** The `contextId` under which the text was written. */
  contextId?: string | number
}

export interface RichTextEditorEvents {
  /** At every change, at once. */
  contentDirty: []
  contentChanged: [text: EditedText]
  /** True when a picture of the text is on its way, false when the text has been told with all that have arrived. */
  uploading: [isRunning: boolean]
  editorIsReady: []
  fileDropAndClipboardInput: [files: File[]]
  /** After the text has been told. */
  enterPressed: []
}

export type EmitEditorEvent = <Name extends keyof RichTextEditorEvents>(
  name: Name,
  ...values: RichTextEditorEvents[Name]
) => void
