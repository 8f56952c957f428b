import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { withoutCredentials } from '@/ui/html/withoutCredentials'
import { insertBelow } from './insertBelow'
import { pictureUploads } from './pictureUploads'
import { canStorePictures, ZvEditorUploadAdapter, type PictureOwner } from './ZvEditorUploadAdapter'

function findPictures(text: Node, source: string) {
  const positions: number[] = []
  text.descendants((node, position) => void (node.attrs.src === source && positions.push(position)))
  return positions
}

/** Puts pictures from this device into an editor's text and stores them. `stored` is called for each that has arrived. */
export function usePictures(editor: Editor, owner: PictureOwner, stored: () => void) {
  const running = new Map<string, ZvEditorUploadAdapter>()
  const own: string[] = []

  /** The address under which the editor shows the file at once. */
  function add(file: File) {
    const source = pictureUploads.add(file)
    const adapter = new ZvEditorUploadAdapter(file, { ...owner })
    own.push(source)
    running.set(source, adapter)
    void store(source, adapter)
    return source
  }

  async function store(source: string, adapter: ZvEditorUploadAdapter) {
    try {
      const address = (await adapter.upload()).default
      pictureUploads.finish(source, withoutCredentials(address))
    } catch {
      remove(source)
    }
    running.delete(source)
    if (editor.isDestroyed) return
    for (const image of editor.view.dom.querySelectorAll(`img[src="${source}"]`)) image.classList.remove('zv-uploading')
    stored()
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
    canAdd: () => canStorePictures(owner),
    /** Several pictures, each on its own, below the line with the cursor or where they were dropped. */
    insert(files: File[], position?: number) {
      const { figure } = editor.schema.nodes
      insertBelow(
        editor,
        files.map((file) => figure!.create({ src: add(file) })),
        position,
      )
    },
    /** Gives up the uploads of pictures that were deleted in the meantime. */
    abortDeleted() {
      for (const [source, adapter] of running) {
        if (!findPictures(editor.state.doc, source).length) adapter.abort()
      }
    },
    forget: () => own.forEach(pictureUploads.forget),
  }
}
