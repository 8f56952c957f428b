import type { TextKey } from '@/shell/languages/texts'
import {
  computed,
  onActivated,
  onBeforeUnmount,
  onDeactivated,
  onMounted,
  shallowRef,
  toRaw,
  watch,
  type Ref,
} from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { softKeyboard } from '@/ui/keyboard/softKeyboard'
import { waitsForDialog } from '@/ui/modal/layers'
import { ZvKeyboardMessagesService } from '@/ui/keyboard/ZvKeyboardMessagesService'
import { useViewEvents } from '@/shell/useViewEvents'
import type { Id } from '@/shell/records'
import type { EditedText } from '@/document/editor/RichTextEditorSettings'
import { RichTextEditorService } from '@/document/editor/RichTextEditorService'
import { droppedFiles } from '@/document/upload/droppedFiles'
import { asChosen } from '@/document/upload/BrowserUploadService'
import * as keptFiles from '@/document/upload/keptFiles'
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage } from '../data/CachedMessage'
import * as attachments from './attachments'
import { hasContent, messageOf, plainTextOf } from './draftText'
import { hasKeys } from './hasKeys'
import * as messageDrafts from './messageDrafts'
import type { MessageDraft } from './messageDrafts'

export interface MessageComposerProps {
  /** The group or article whose draft is written. */
  uniqueKey: Id
  /** The user may not write here. */
  createMessageDeactivated?: boolean
  /** The message that the user wants to answer. */
  quoteMessage?: CachedMessage
  placeholderTranslationKey?: TextKey
  /** People come here to write: the cursor is in the text whenever another one opens. */
  setFocusOnStart?: boolean
  /** Of a chat, which also takes important messages and recordings. */
  groupWrapper?: GroupWrapper
  /** Of an article. */
  channelId?: Id
}
export interface MessageComposerEvents {
  /** The owner sends it and calls back; the draft stays until then. */
  sendMessage: [
    content: string,
    quote: CachedMessage | undefined,
    files: DocumentMetadata[],
    taken: () => void,
    writtenIn: GroupWrapper | undefined,
    cmId: string | undefined,
  ]
  /** The recording is on its way already. */
  sendRecording: []
  writeImportantMessage: []
  removeQuoteMessage: []
}
type Emit = <Name extends keyof MessageComposerEvents>(name: Name, ...values: MessageComposerEvents[Name]) => void

interface Elements {
  root: Readonly<Ref<HTMLElement | null>>
  editor: Readonly<Ref<{ flush(): Promise<void> } | null>>
}

/** The sheet on which "Quote" was chosen gives the focus back to where it was when it has left, in milliseconds. */
const SHEET_LEAVES = 300
/** Whether there is anything to send. */
const isWhole = ({ messageContent, addedDocuments }: MessageDraft) =>
  hasContent(messageContent) || addedDocuments.length > 0

/** Up to this length the user may not know yet how to begin a new line. */
const SHORT = 40

export function useMessageComposerController(props: MessageComposerProps, emit: Emit, { root, editor }: Elements) {
  const draft = shallowRef(messageDrafts.draftOf(props.uniqueKey))
  const showToolbar = shallowRef(false)
  const noRichTextEditor = shallowRef(false)
  appEvents.use('rich-text-editor-not-initialized', () => (noRichTextEditor.value = true))

  function quote(message: CachedMessage | undefined) {
    draft.value.quoteMessage = message && toRaw(message)
    messageDrafts.save()
    if (message) setTimeout(RichTextEditorService.focusRichTextEditor, SHEET_LEAVES)
  }
  if (props.quoteMessage) quote(props.quoteMessage)
  watch(
    () => [props.uniqueKey, props.quoteMessage] as const,
    ([key, message], [lastKey]) => {
      if (key !== lastKey) {
        draft.value = messageDrafts.draftOf(key)
        showToolbar.value = false
        if (!message) return // the other chat keeps its own
      }
      quote(message)
    },
  )

  /** Puts the cursor behind the last word. After a change of chats the focus can be in the text, but the cursor at its start. */
  function takeCursor(isOther = false) {
    const text = root.value?.querySelector<HTMLElement>('[contenteditable=true], textarea')
    if (!text || (!isOther && text.contains(document.activeElement)) || waitsForDialog(text)) return
    text.focus({ preventScroll: true })
    if (text.isContentEditable) getSelection()?.selectAllChildren(text)
    if (text.isContentEditable) getSelection()?.collapseToEnd()
  }
  let openedLast: Id | undefined
  function opened() {
    if (!props.setFocusOnStart || !root.value?.isConnected) return // it changes chats before its screen is back
    takeCursor(openedLast !== props.uniqueKey)
    openedLast = props.uniqueKey
  }
  useViewEvents({ entered: opened })
  watch([() => props.uniqueKey, () => props.setFocusOnStart], opened, { flush: 'post' })

  /** The last words of a chat can come when another one is open already. */
  function textChanged({ content, contextId }: Pick<EditedText, 'content' | 'contextId'>) {
    messageDrafts.draftOf(String(contextId)).messageContent = content
    messageDrafts.save()
  }

  const canSend = computed(() => isWhole(draft.value))
  const isShort = computed(() => plainTextOf(draft.value.messageContent).length < SHORT)

  /**
   * Sends what the editor has told so far, with its files: those that aren't ready yet follow by themselves. After the end of
   * a session it stays a draft: nobody could be named as its writer.
   */
  function send(writing = draft.value, writtenIn = props.groupWrapper) {
    if (!isWhole(writing) || !UserService.signedIn()) return
    const sent = { ...writing, addedDocuments: [...writing.addedDocuments] }
    const content = messageOf(sent.messageContent)
    const { quoteMessage, addedDocuments, cmId } = sent
    emit('sendMessage', content, quoteMessage, addedDocuments, () => taken(writing, sent), writtenIn, cmId)
  }

  /** Empties the draft, except for what was written after its sending. */
  function taken(writing: MessageDraft, sent: MessageDraft) {
    if (writing === draft.value) showToolbar.value = false
    writing.addedDocuments = writing.addedDocuments.filter((file) => !sent.addedDocuments.includes(file))
    if (writing.messageContent === sent.messageContent) writing.messageContent = ''
    delete writing.cmId
    removeQuoteMessage(writing)
    if (sent.addedDocuments.length) void keptFiles.dropForgotten()
  }

  function removeQuoteMessage(quoting = draft.value) {
    delete quoting.quoteMessage
    messageDrafts.save()
    if (quoting === draft.value) emit('removeQuoteMessage')
  }

  async function createMessageEntry() {
    const [writing, writtenIn] = [draft.value, props.groupWrapper]
    await editor.value?.flush()
    if (writtenIn || writing === draft.value) send(writing, writtenIn) // a chat gets its words also when another one is open
  }

  /** Whatever is asked about the files gives the keyboard back to the text; not on phones, whose own would open. */
  const writeOn = () => void (hasKeys() && takeCursor())

  function addFiles(files: File[]) {
    if (!files.length || props.createMessageDeactivated) return
    writeOn()
    attachments.add(draft.value, props, asChosen(files))
  }
  async function showDocumentActionSheet(event: Event) {
    const [target, place] = [draft.value, { ...props }]
    writeOn()
    attachments.add(target, place, (await attachments.choose(place.uniqueKey, event)) ?? [])
  }

  /** Files may be dropped anywhere in the chat or dialog; elsewhere the browser would leave the app to show them. */
  let dropArea: HTMLElement | null | undefined
  const drag = (event: DragEvent) => void (event.dataTransfer?.types.includes('Files') && event.preventDefault())
  async function drop(event: DragEvent) {
    if (event.defaultPrevented || !event.dataTransfer?.files.length) return
    event.preventDefault()
    addFiles(await droppedFiles(event.dataTransfer))
  }
  onMounted(() => {
    dropArea = root.value!.closest<HTMLElement>('.zv-dialog') ?? root.value!.parentElement
    dropArea?.addEventListener('dragover', drag)
    dropArea?.addEventListener('drop', drop)
  })
  onBeforeUnmount(() => {
    dropArea?.removeEventListener('dragover', drag)
    dropArea?.removeEventListener('drop', drop)
  })

  /** The dialog around an article ends above the keyboard by itself; the chat below it keeps its place there. */
  const raise = () => void (props.groupWrapper && ZvKeyboardMessagesService.initMessagesKeyboard(root.value!))
  const lower = () => ZvKeyboardMessagesService.removeMessagesKeyboard(root.value!)
  onMounted(raise)
  onActivated(raise)
  onDeactivated(lower)
  onBeforeUnmount(lower)
  watch(
    () => softKeyboard.isOpen,
    (isOpen) => isOpen || (showToolbar.value = false),
  )

  return {
    draft,
    showToolbar,
    noRichTextEditor,
    canSend,
    isShort,
    opened,
    textChanged,
    send: () => send(),
    createMessageEntry,
    removeQuoteMessage: () => removeQuoteMessage(),
    removeAddedDocument: (document: DocumentMetadata) => attachments.withdraw(draft.value, props, document),
    addFiles,
    showDocumentActionSheet,
  }
}
