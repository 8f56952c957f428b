import type { Command, Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { outsideMedia } from '@/ui/html/outsideMedia'
import type { EditorTextKey } from '../editorTexts'
import { isAllowed, playerOf } from '../extensions/media'
import { insertBelow } from '../insertBelow'

/** An address without a protocol is one of the web, or somebody's mail. */
function complete(address: string) {
  if (/^([a-z][a-z+.-]*:(?!\d)|\/|#)/i.test(address)) return address
  return /^[^\s/@]+@[^\s/@]+$/.test(address) ? `mailto:${address}` : `https://${address}`
}

/** What is typed next stands behind the link: it neither replaces its words nor belongs to them. */
const leaveLink: Command = ({ tr, state }) => {
  tr.setSelection(TextSelection.create(tr.doc, tr.selection.to)).removeStoredMark(state.schema.marks.link!)
  return true
}

/** Links what is selected, or the link at the cursor; without either the address itself becomes the text. */
export function setLink(editor: Editor, address: string): undefined {
  const chain = editor.chain().focus()
  if (editor.isActive('figure')) chain.updateAttributes('figure', { href: address ? complete(address) : null }).run()
  else if (!address) chain.extendMarkRange('link').unsetLink().run()
  else if (editor.state.selection.empty && !editor.isActive('link')) {
    const marks = [{ type: 'link', attrs: { href: complete(address) } }]
    const blank = { type: 'text', text: ' ' }
    // Keyboards of phones put the blank behind a word only before the next one.
    const isBehindWord = /[\p{L}\p{N}\p{M}.,:;!?]$/u.test(editor.state.selection.$from.nodeBefore?.text ?? '')
    chain.insertContent([...(isBehindWord ? [blank] : []), { type: 'text', text: address, marks }, blank]).run()
  } else
    chain
      .extendMarkRange('link')
      .setLink({ href: complete(address) })
      .command(leaveLink)
      .run()
}

export function insertMedia(editor: Editor, url: string): EditorTextKey | undefined {
  const player = playerOf(url)
  if (!player || !isAllowed(player)) return 'There is no player for this address.'
  outsideMedia.want(player)
  insertBelow(editor, [editor.schema.nodes.media!.create({ url, player })])
  return undefined
}
