import type { Editor } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { reportFailure } from '@/ui/modal/reportFailure'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import { documentUrl, getChannelDocumentUrl, getFormDocumentUrl } from '../data/documentUrls'
import { MimeTypeService } from '../data/MimeTypeService'
import { prepareForText } from '../upload/preparePicture'
import { UploadDocumentService } from '../upload/UploadDocumentService'
import { tellNoPicture } from '../upload/uploadFailures'
import { insertBelow } from './insertBelow'
import { pictureUploads } from './pictureUploads'
import type { RichTextEditorSettings } from './RichTextEditorSettings'

/** Whose pictures they will be. */
type PictureOwner = Pick<RichTextEditorSettings, 'embeddedType' | 'channelId' | 'formRefIdAsJson' | 'takeOtherFiles'>

/** Stores a picture that was put into a text, and gives its address. */
async function store(
  picture: File | Promise<File>,
  { embeddedType, channelId = '', formRefIdAsJson = {} }: PictureOwner,
) {
  const isChannel = embeddedType === 'embedded-type-channel'
  const file = await prepareForText(await picture)
  const { done } = isChannel
    ? UploadDocumentService.addChannelDocumentOnBrowser(channelId, file, false)
    : UploadDocumentService.addFormDocumentOnBrowser(formRefIdAsJson, file)
  const document = await done
  if (!document) throw new Error('The upload was cancelled')
  const { galleryId } = document
  return isChannel ? getChannelDocumentUrl(channelId, galleryId) : getFormDocumentUrl(formRefIdAsJson, galleryId)
}

/** What every reader sees. HEIC photos, TIFF scans and SVG drawings, which can carry scripts, call themselves images too. */
const canBeShown = ({ type }: File) => /^image\/(jpeg|png|gif|webp|avif|bmp)$/.test(type)

function findPictures(text: Node, source: string) {
  const positions: number[] = []
  text.descendants((node, position) => void (node.attrs.src === source && positions.push(position)))
  return positions
}

/** A stored picture that belongs to another channel or form: only the readers there can load it, while it is there. */
function isOfOtherOwner(source: string, { embeddedType, channelId, formRefIdAsJson }: PictureOwner) {
  const [kind, id] =
    embeddedType === 'embedded-type-channel' ? ['channel', channelId] : ['template', formRefIdAsJson?.templateId]
  return Boolean(id) && source.startsWith(BaseUrl.document) && !source.startsWith(documentUrl(kind, id, ''))
}

async function loadStored(source: string) {
  try {
    const { data } = await http.get<Blob>(source, { responseType: 'blob' })
    if (!data.type.startsWith('image/')) throw new Error('No picture')
    return pictureFile(data)
  } catch (error) {
    reportFailure(error, 'RichTextEditor: Error loading a copied picture', { tell: true })
    throw error
  }
}

/** For pictures that come without a name. */
export const pictureFile = (picture: Blob) =>
  new File([picture], `image.${picture.type.replace(/^image\/|\+.*/g, '')}`, { type: picture.type })

interface Listener {
  /** A picture has an address now, or has gone. */
  settled(): void
  /** Whether the text shows pictures that are still on their way. */
  uploading(isRunning: boolean): void
}

/** Puts pictures from this device into an editor's text and stores them. */
export function usePictures(editor: Editor, owner: PictureOwner, tell: Listener) {
  /** The addresses under which the text shows them meanwhile. */
  const running = new Set<string>()
  const own: string[] = []
  let isUploading = false
  const endWarning = askBeforeReload(() => isUploading)

  /** Nobody waits for a picture that was deleted. It travels on all the same: undoing brings it back. */
  function look() {
    const isNow = [...running].some((source) => findPictures(editor.state.doc, source).length > 0)
    if (isNow === isUploading) return
    isUploading = isNow
    tell.uploading(isNow)
  }

  /** The address under which the editor shows the picture at once. */
  function add(picture: File | string) {
    const source = pictureUploads.add(picture)
    own.push(source)
    void bring(source, typeof picture === 'string' ? loadStored(picture) : picture, pictureUploads.finish)
    return source
  }

  /** Pictures that were copied from a text elsewhere in the app are stored once more, for this text's readers. */
  function adopt({ content }: Slice) {
    if (!owner.embeddedType) return
    content.descendants(({ attrs: { src: source } }) => {
      if (!source || running.has(source) || !isOfOtherOwner(source, owner)) return
      void bring(source, loadStored(source), replace)
    })
  }

  function replace(source: string, address: string) {
    if (editor.isDestroyed) return
    const { tr, doc } = editor.state
    for (const position of findPictures(doc, source)) tr.setNodeAttribute(position, 'src', address)
    editor.view.dispatch(tr.setMeta('addToHistory', false))
  }

  async function bring(source: string, file: File | Promise<File>, arrived: typeof replace) {
    running.add(source)
    try {
      arrived(source, await store(file, owner))
    } catch (error) {
      remove(source)
      reportFailure(error, 'RichTextEditor: Error storing a picture')
    }
    running.delete(source)
    if (editor.isDestroyed) return
    for (const image of editor.view.dom.querySelectorAll(`img[src="${source}"]`)) image.classList.remove('zv-uploading')
    tell.settled()
    look()
  }

  function remove(source: string) {
    if (editor.isDestroyed) return
    const { tr, doc } = editor.state
    for (const position of findPictures(doc, source).toReversed()) {
      tr.delete(position, position + doc.nodeAt(position)!.nodeSize)
    }
    editor.view.dispatch(tr.setMeta('addToHistory', false))
  }

  return {
    add,
    adopt,
    canAdd: () => Boolean(owner.embeddedType),
    /** Several pictures, each on its own, below the line with the cursor or where they were dropped. */
    insert(files: File[], position?: number) {
      for (const file of files.filter((other) => !canBeShown(other)))
        if (owner.takeOtherFiles && MimeTypeService.getFileCategory(file.name) !== 'image') owner.takeOtherFiles([file])
        else tellNoPicture(file)
      const figures = files.filter(canBeShown).map((file) => editor.schema.nodes.figure!.create({ src: add(file) }))
      if (figures.length) insertBelow(editor, figures, position)
    },
    look,
    forget() {
      running.clear()
      look()
      endWarning()
      own.forEach(pictureUploads.forget)
    },
  }
}
