import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { RichTextEditorService } from '@/document/editor/RichTextEditorService'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { hasKeys } from '../composer/hasKeys'
import type { CachedMessage } from '../data/CachedMessage'
import { isWaiting, needsUpload, waitsForLine } from '../data/messageRules'
import { copiedText } from './copiedText'
import { MessageActionSheetService } from './MessageActionSheetService'

function isPlaying({ id }: CachedMessage) {
  const medium = document.getElementById(id)
  return medium instanceof HTMLMediaElement && !medium.paused && !medium.ended
}

/** At a desk a click on a document means the file itself. */
function openFile({ messageType, messageDocumentMetaData: file }: CachedMessage) {
  if (messageType !== 'DOCUMENT' || !file?.galleryId) return
  const isPdf = file.mimeType === 'application/pdf'
  void ZvDocumentCacheService[isPdf ? 'openFileInBrowser' : 'saveFileInBrowser'](file as DocumentMetadata)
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
  if (!event && ZvScreenDimensionsService.getScreenDimensions().isDesktop && hasKeys()) return openFile(message)
  RichTextEditorService.areaOutsideEditorClicked(event)

  const sheets = MessageActionSheetService
  if (messageType === 'TEXT') {
    const text = copiedText(message.content) // pictures alone leave nothing to copy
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
