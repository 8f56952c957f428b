import { toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { keptFiles } from '@/document/upload/keptFiles'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { UploadService } from '@/document/upload/UploadService'
import type { Id } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { singleFlight } from '@/shell/singleFlight'
import type { CachedMessage, MessageDocument } from './CachedMessage'
import { tellIfClosed } from './mayWrite'
import { filesToSend, isUnconfirmed } from './messageRules'
import { live } from './messageStore'
import { ownMessages } from './ownMessages'
import { unsentMessages } from './unsentMessages'

/** Files go beside the texts, which would wait for minutes. The group is the one in which the message was written. */
export const { join: upload } = singleFlight(async (isOver, message: CachedMessage, groupId: Id) => {
  const path = ['group', groupId, 'user', message.userId, 'cm', String(message.cmId), 'document']
  const url = BaseUrl.message + path.map(encodeURIComponent).join('/')
  const record = toRaw(message.messageDocumentMetaData) as MessageDocument
  try {
    const options = { hideError: true }
    const file = ownMessages.fileOf(message)
    if (file) await UploadService.uploadDocumentOnBrowser(url, file, record, options)
    else await UploadService.uploadDocumentOnDevice(url, record.url!, record, options)
  } catch (error) {
    return fail(message, groupId, error, isOver)
  }
  if (isOver() || !isUnconfirmed(message)) return
  // The server's id comes with the echo, after a restart with the next load.
  unsentMessages.remove(message)
  ownMessages.enter(message, 'SENT')
  ownMessages.tellSent(groupId, message)
})

function fail(message: CachedMessage, groupId: Id, error: unknown, isOver: () => boolean) {
  if (ServerErrorService.endsSession(error)) return ownMessages.endedSession(message)
  if (isOver() || !isUnconfirmed(message)) return
  zvRemoteLogger.error('MessagesCacheService: Error uploading the file of a message', error)
  ownMessages.fail(message, error)
  void tellIfClosed(error, groupId)
}

/** Uploads what was attached to a text without a line; the text names the files by the ids that they get from the server. */
export const { join: uploadAttached } = singleFlight(async (isOver, message: CachedMessage, groupId: Id) => {
  try {
    for (const record of filesToSend(message)) {
      const file = await keptFiles.read(record)
      await UploadDocumentService.addGroupMessageDocumentOnBrowser(groupId, file, undefined, record).done
      if (isOver() || !isUnconfirmed(message)) return
      Object.assign(live(message), embeddedIds(message.addedDocuments!))
      unsentMessages.changed(message)
    }
  } catch (error) {
    fail(message, groupId, error, isOver)
  }
})

/** How a message names its files. */
export function embeddedIds(files: DocumentMetadata[]) {
  const idsOf = (isImage: boolean) =>
    files.flatMap((file) => (Boolean(file.isImage) === isImage && file.galleryId ? file.galleryId : []))
  return { imageEmbeddedGalleryIds: idsOf(true), documentEmbeddedGalleryIds: idsOf(false) }
}

/** False when the file of the message is gone, since the page was reloaded: it can only be deleted. */
export const canBeSentAgain = (message: CachedMessage) =>
  message.messageType === 'TEXT' || Boolean(ownMessages.fileOf(message) ?? message.messageDocumentMetaData?.url)
