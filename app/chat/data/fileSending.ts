import { toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import * as attachedFiles from '@/document/upload/attachedFiles'
import * as keptFiles from '@/document/upload/keptFiles'
import { UploadService } from '@/document/upload/UploadService'
import { UnfitFile } from '@/document/upload/uploadFailures'
import type { Id } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import type { CachedMessage, MessageDocument } from './CachedMessage'
import { filesToSend, isUnconfirmed } from './messageRules'
import * as messageStore from './messageStore'
import { live } from './messageStore'
import * as ownMessages from './ownMessages'
import { unsentMessages } from './unsentMessages'

const stops = new WeakMap<CachedMessage, AbortController>()

/** Nothing of the message travels on: its writer has thought better of it. */
export function stopFiles(message: CachedMessage) {
  stops.get(message)?.abort()
  message.addedDocuments?.forEach(attachedFiles.cancel)
}

/** Sends a message that is a file itself. The group is the one in which it was written. */
export async function uploadMessage(message: CachedMessage, groupId: Id, isOver: () => boolean) {
  const path = ['group', groupId, 'user', message.userId, 'cm', String(message.cmId), 'document']
  const url = BaseUrl.message + path.map(encodeURIComponent).join('/')
  const record = toRaw(message.messageDocumentMetaData) as MessageDocument
  const stop = new AbortController()
  stops.set(message, stop)
  const options = { hideError: true, signal: stop.signal }
  const file = await fileOf(message)
  if (!file) throw new UnfitFile('The file of the message is gone')
  await UploadService.uploadDocument(url, file, record, options)
  if (isOver() || !isUnconfirmed(message)) return
  // The server's id comes with the echo, after a restart with the next load.
  unsentMessages.remove(message)
  ownMessages.enter(message, 'SENT')
  ownMessages.tellSent(groupId, message)
}

/**
 * Sees to it that the server has what was attached to a text; the text names the files by the ids that they get there. Most
 * are on their way already, since they were chosen.
 */
export async function uploadAttached(message: CachedMessage, groupId: Id, isOver: () => boolean) {
  for (const file of filesToSend(message)) {
    const isWanted = file.galleryId || (await attachedFiles.upload(file, { groupId }))
    if (isOver() || !isUnconfirmed(message) || message.state?.state === 'deleting') return
    const record = live(message)
    // Its writer was still asked about the file, and has cancelled that.
    if (!isWanted) record.addedDocuments = record.addedDocuments!.filter((other) => toRaw(other) !== toRaw(file))
    if (!message.content && !record.addedDocuments!.length) {
      unsentMessages.remove(message)
      return messageStore.removeMessage(groupId, message.id)
    }
    Object.assign(record, embeddedIds(record.addedDocuments!))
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

/** False when this device has lost a file of the message: it can only be deleted. */
export async function canBeSentAgain(message: CachedMessage) {
  if (message.messageType !== 'TEXT') return Boolean(await fileOf(message))
  const missing = filesToSend(message).filter(({ galleryId }) => !galleryId)
  return (await Promise.all(missing.map(({ keptAs }) => keptFiles.find(keptAs!)))).every(Boolean)
}
