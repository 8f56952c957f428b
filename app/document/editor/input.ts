import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { EditorProps, EditorView } from '@tiptap/pm/view'
import { Config } from '@/shell/config'
import { http } from '@/shell/http/http'
import { linkTo } from '@/ui/html/holdMedia'
import { outsideMedia } from '@/ui/html/outsideMedia'
import { isComposing } from '@/ui/keyboard/isComposing'
import { shortened } from '@/ui/utilities/shortened'
import { MimeTypeService } from '../data/MimeTypeService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import { droppedFiles } from '../upload/droppedFiles'
import { tellMissingPicture } from '../upload/uploadFailures'
import { endList } from './extensions/wholeLists'
import { cleanPastedHtml, isImageAddress, plainTextSlice, withOuterBlanks } from './paste'
import { pictureFile, type usePictures } from './pictures'
import type { EmitEditorEvent, RichTextEditorSettings } from './RichTextEditorSettings'

interface Tools {
  settings: RichTextEditorSettings
  emit: EmitEditorEvent
  editor(): Editor
  pictures(): ReturnType<typeof usePictures>
  send(): void
}

/** How long the return key of an iPhone can take for its new line, in milliseconds. */
const CORRECTED = 250

/** Office programs add a picture of what was copied to its text. Then the text counts. */
const hasText = (data: DataTransfer) => {
  if (data.getData('text/plain').trim()) return true
  const { body } = new DOMParser().parseFromString(data.getData('text/html'), 'text/html')
  return Boolean(body.textContent.trim())
}

/** What its writer knows a picture by: its description, or else its file. */
const nameOf = ({ alt }: HTMLImageElement, source: string) =>
  shortened(alt.trim(), 80) || /^(?:file|cid):(?:.*[\\/])?([^\\/@]+)/i.exec(source)?.[1]

async function download(address: string) {
  const url = /^https?:/i.test(address) ? address : `https://${address}`
  const { data } = await http.get<Blob>(url, { responseType: 'blob' })
  const { filename, mimeType } = MimeTypeService.lookupFileInfo(address)
  if (!data.size || !/^(image\/.*|application\/octet-stream|)$/.test(data.type)) throw new Error('No picture')
  return new File([data], filename.replace(/[?#].*/s, ''), { type: mimeType })
}

/** What happens to keys, to what is pasted and to what is dropped, before the editor itself sees it. */
export function createInput({ settings, emit, editor, pictures, send }: Tools): EditorProps {
  const isDelegated = () => settings.delegateFileDropAndClipboardInput

  async function takePictureFrom(address: string) {
    try {
      emit('fileDropAndClipboardInput', [await download(address)])
    } catch {
      if (!editor().isDestroyed) editor().view.dispatch(editor().state.tr.insertText(address))
    }
  }

  /** True when there were files. */
  function takeFiles(data: DataTransfer | null, position?: number) {
    if (!data?.files.length) return false
    void droppedFiles(data).then((files) => {
      if (isDelegated()) emit('fileDropAndClipboardInput', files)
      else if (pictures().canAdd()) pictures().insert(files, position)
    })
    return true
  }

  /** What is on its way into the text, without its markup. */
  let words = ''
  /** Undoing takes it back, and nothing that was typed just before. */
  function bringWords(view: EditorView, data: DataTransfer | null) {
    words = data?.getData('text/plain') ?? ''
    view.dispatch(closeHistory(view.state.tr))
  }

  /** Asked before the markup is read, as for a drop: that of a picture names a file, too, which nobody misses. */
  function takesPaste(view: EditorView, data: DataTransfer | null) {
    bringWords(view, data)
    if (!data || !view.editable) return false
    const text = data.getData('text/plain').trim()
    if (isDelegated() && isImageAddress(text)) {
      void takePictureFrom(text)
      return true
    }
    return data.files.length > 0 && !hasText(data) && takeFiles(data)
  }

  /** Where the browser is in a text that has come without a key: Safari tells of each line by itself. */
  let line: 'first' | 'next' | undefined
  const endText = () => void (line = undefined)
  /** When the return key was pressed, which can correct the last word first. */
  let returned = -Infinity
  function keyPressed({ key, timeStamp }: KeyboardEvent) {
    endText()
    if (key === 'Enter') returned = timeStamp
  }

  /** What the editor takes itself. Safari would write the next lines into a page that has been drawn anew, and lose them. */
  function linesOf({ inputType, data, timeStamp }: InputEvent) {
    if (line && timeStamp > returned + CORRECTED && /^insert(Paragraph|LineBreak)$/.test(inputType)) {
      line = 'next'
      return '\n'
    }
    if (inputType !== 'insertText') return undefined
    if (line === 'next') return data
    line = 'first'
    setTimeout(endText)
    return /\S\s*\n|\n\s*\S/.test(data ?? '') ? data : undefined
  }

  /** The clipboard of a phone's keyboard pastes as if it typed, also several lines at once. */
  function takeLines(view: EditorView, event: InputEvent) {
    const lines = linesOf(event)
    if (!lines) return false
    event.preventDefault()
    return view.pasteText(lines)
  }

  function takesDrop(view: EditorView, { dataTransfer, clientX: left, clientY: top }: DragEvent) {
    bringWords(view, dataTransfer)
    return view.editable && takeFiles(dataTransfer, view.posAtCoords({ left, top })?.pos)
  }

  function handleKeyDown(_view: EditorView, event: KeyboardEvent) {
    if (event.key !== 'Enter' || isComposing(event)) return false
    if (!settings.disableEnter || !Config.IsBuildTargetBrowser) return false
    const isSend = settings.showToolbar ? event.ctrlKey || event.metaKey : !event.shiftKey
    if (isSend) send()
    return isSend || (!settings.showToolbar && endList(editor()))
  }

  /** Only readers of posts can show pictures of other hosts, one by one: elsewhere their writer gets the link that all others will see. */
  function keepAddress(image: HTMLImageElement, source: string) {
    if (!outsideMedia.isOutside(source)) return source
    if (settings.embeddedType !== 'embedded-type-channel') return void image.replaceWith(linkTo(image))
    tellMissingPicture(nameOf(image, source))
    return source
  }

  /** Pictures that lie in the pasted markup itself are uploaded; those that nobody else can see go, and their writer is told. */
  function keepImage(image: HTMLImageElement) {
    const source = image.getAttribute('src') ?? ''
    if (/^https?:/i.test(source)) return keepAddress(image, source)
    if (source.startsWith(`blob:${origin}/`) && pictures().canAdd()) return pictures().add(source)
    const [, type, content] = /^data:(image\/[\w+.-]+);base64,(.+)$/s.exec(source) ?? []
    // Nobody misses what held the place of a picture to come, nor a website's little signs. A QR code is as short as these.
    if (content && content.length < (pictures().canAdd() ? 200 : 2000)) return undefined
    if (!type || !content || type.endsWith('+xml') || !pictures().canAdd()) {
      tellMissingPicture(nameOf(image, source))
      return undefined
    }
    return pictures().add(pictureFile(ZvFileSystemService.convertBase64ToBlob(content, type)))
  }

  return {
    handleKeyDown,
    handleDOMEvents: {
      dragover: (_view, event) => void (isDelegated() && event.preventDefault()),
      keydown: (_view, event) => keyPressed(event),
      paste: (view, event) => takesPaste(view, event.clipboardData) && event.preventDefault(),
      drop: (view, event) => takesDrop(view, event) && event.preventDefault(),
      beforeinput: takeLines,
    },
    transformPastedHTML: (html) => cleanPastedHtml(html, keepImage),
    transformPasted(slice, _view, isPlain) {
      pictures().adopt(slice)
      return isPlain ? slice : withOuterBlanks(slice, words)
    },
    clipboardTextParser: plainTextSlice,
    /** A line for each paragraph and point, as they look here. */
    clipboardTextSerializer: ({ content }) =>
      content.textBetween(0, content.size, '\n', (node) => node.type.spec.toText?.({ node }) ?? ''),
  }
}
