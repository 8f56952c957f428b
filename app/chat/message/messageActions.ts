import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { Id } from '@/shell/records'
import { RichTextEditorService } from '@/document/editor/RichTextEditorService'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { plainTextOf } from '../composer/draftText'
import { hasKeys } from '../composer/hasKeys'
import type { CachedMessage } from '../data/CachedMessage'
import { isWaiting, needsUpload, waitsForLine } from '../data/messageRules'
import { MessageActionSheetService } from './MessageActionSheetService'

const ALPHABET = 'abcdefghijklmnopqrstuvwxyz'

/** Writes the numbers of lists into the text: they are only drawn, and others refer to "point 3" and "b". */
function writeNumbers(body: HTMLElement) {
  for (const list of body.querySelectorAll('ol')) {
    const type = list.style.listStyleType
    if (/roman|greek/.test(type)) continue
    const letters = /latin|alpha/.test(type) ? ALPHABET : ''
    for (const [index, point] of [...list.children].entries()) {
      const number = list.start + index
      const sign = letters[number - 1] ?? String(number)
      point.prepend(`${type.startsWith('upper') ? sign.toUpperCase() : sign}. `)
    }
  }
}

/** What stands in a message, without its markup; its lines stay lines, and a comment is named as such. */
export function plainText(html: string) {
  const comment = ` ${t('common.label.with')} ${t('common.label.comment')}: `
  const marked = (html ?? '')
    .replace(/<blockquote\b[^<>]*>/gi, `$&${comment}`)
    .replace(/<\/t[dh]>(?=\s*<t[dh]\b)/gi, '$&\t')
  return plainTextOf(marked, writeNumbers).trim()
}

function isPlaying({ id }: CachedMessage) {
  const medium = document.getElementById(id)
  return medium instanceof HTMLMediaElement && !medium.paused && !medium.ended
}

/** At a desk a click on a document means the file itself. */
function openFile(groupId: Id, { messageType, messageDocumentMetaData: file }: CachedMessage) {
  if (messageType !== 'DOCUMENT' || !file?.galleryId) return
  const isPdf = file.mimeType === 'application/pdf'
  void ZvDocumentCacheService[isPdf ? 'openFileInBrowser' : 'saveFileInBrowser'](groupId, file as DocumentMetadata)
}

const isFileGone = ({ documentMetaDataAlreadyDeleted, messageDocumentMetaData }: CachedMessage) =>
  documentMetaDataAlreadyDeleted || messageDocumentMetaData?.fileAlreadyDeleted

/** Offers what can be done with a message. There is no event when the message itself was held or its file tapped. */
export function showMessageActionSheet(
  group: GroupWrapper,
  message: CachedMessage,
  onQuote?: () => void,
  event?: Event,
) {
  const { messageType, state } = message
  // What is there in a moment can't be held back. What waits for its files can, as what has failed.
  const isStillHere = state?.key === -1 || waitsForLine(message) || (isWaiting(message) && needsUpload(message))
  if (isPlaying(message) || (state?.key === 1 && !isStillHere)) return
  // A tablet is as wide as a desk's screen, but has no mouse that shows the button.
  if (!event && ZvScreenDimensionsService.getScreenDimensions().isDesktop && hasKeys())
    return openFile(group.group.id, message)
  RichTextEditorService.areaOutsideEditorClicked(event)

  const sheets = MessageActionSheetService
  if (messageType === 'TEXT') {
    const text = plainText(message.content) // pictures alone leave nothing to copy
    sheets.showTextMessageActionSheet(group, message, text, Boolean(text), onQuote, event)
  } else if (messageType === 'IMAGE') sheets.showImageMessageActionSheet(group, message, onQuote, event)
  else if (messageType === 'VOICE')
    sheets.showTextMessageActionSheet(group, message, t('common.label.voicemessage'), false, onQuote, event)
  else if (messageType !== 'DOCUMENT')
    zvRemoteLogger.error(`MessageController: Unknown message type ${String(messageType)}`)
  else if (isStillHere || isFileGone(message)) {
    const name = isStillHere && message.messageDocumentMetaData?.filename
    const text = name || t('messages.label.deleted_document')
    sheets.showTextMessageActionSheet(group, message, text, false, undefined, event)
  } else sheets.showDocumentMessageActionSheet(group, message, onQuote, event)
}
