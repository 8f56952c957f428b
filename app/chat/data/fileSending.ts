import { toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { keptFiles } from '@/document/upload/keptFiles'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { UploadService } from '@/document/upload/UploadService'
import type { Id } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import type { CachedMessage, MessageDocument } from './CachedMessage'
import { filesToSend, isUnconfirmed } from './messageRules'
import { live } from './messageStore'
import { ownMessages } from './ownMessages'
import { unsentMessages } from './unsentMessages'

/** Sends a message that is a file itself. The group is the one in which it was written. */
export async function uploadMessage(message: CachedMessage, groupId: Id, isOver: () => boolean) {
  const path = ['group', groupId, 'user', message.userId, 'cm', String(message.cmId), 'document']
  const url = BaseUrl.message + path.map(encodeURIComponent).join('/')
  const record = toRaw(message.messageDocumentMetaData) as MessageDocument
  const options = { hideError: true }
  const file = await fileOf(message)
  if (typeof file === 'string') await UploadService.uploadDocumentOnDevice(url, file, record, options)
  else if (file) await UploadService.uploadDocumentOnBrowser(url, file, record, options)
  else throw new Error('The file of the message is gone')
  if (isOver() || !isUnconfirmed(message)) return
  // The server's id comes with the echo, after a restart with the next load.
  unsentMessages.remove(message)
  ownMessages.enter(message, 'SENT')
  ownMessages.tellSent(groupId, message)
}

/** Uploads what was attached to a text without a line; the text names the files by the ids that they get from the server. */
export async function uploadAttached(message: CachedMessage, groupId: Id, isOver: () => boolean) {
  for (const record of filesToSend(message)) {
    if (!record.galleryId) {
      const file = await keptFiles.read(record)
      await UploadDocumentService.addGroupMessageDocumentOnBrowser(groupId, file, undefined, record).done
    }
    if (isOver() || !isUnconfirmed(message)) return
    Object.assign(live(message), embeddedIds(message.addedDocuments!))
    unsentMessages.changed(message)
  }
}

/** How a message names its files. */
export function embeddedIds(files: DocumentMetadata[]) {
  const idsOf = (isImage: boolean) =>
    files.flatMap((file) => (Boolean(file.isImage) === isImage && file.galleryId ? file.galleryId : []))
  return { imageEmbeddedGalleryIds: idsOf(true), documentEmbeddedGalleryIds: idsOf(false) }
}

/** The file of a message that is one, or its path on the device. */
const fileOf = async ({ messageDocumentMetaData: { url, keptAs } = {} }: CachedMessage) =>
  url ?? (keptAs && (await keptFiles.find(keptAs)))

/** False when this device has lost the file of the message: it can only be deleted. */
export const canBeSentAgain = async (message: CachedMessage) =>
  message.messageType === 'TEXT' || Boolean(await fileOf(message))
