/*
 * Brings a document to the point where another app can show it, fetching its file first when the
 * document has no url yet. At most two attempts are made: the first answers true only when the
 * file was not found on the device, and it has removed the url by then, so the second has to
 * download again. State is kept on the document itself, in its url and flags.
 */
import { FILE_NOT_FOUND, deviceFiles, type DeviceFileError } from '@/device/files'
import { fileOpener } from '@/device/fileOpener'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { setFlags } from './documentFlags'
import type { DocumentMetadata } from './DocumentMetadata'
import { getRefId } from './documentReference'
import { readAgain } from './readAgain'
import { ZvFileCacheService } from './ZvFileCacheService'
import { ZvFileSystemService } from './ZvFileSystemService'

/** Downloads a document if need be, and opens it in another app. */
export async function openFileInDevice(document: DocumentMetadata, forPublicArea = false) {
  // The device may have emptied its cache folder: the file is fetched once more then.
  const isGone = await tryToOpen(document, forPublicArea, false)
  if (isGone) await tryToOpen(document, forPublicArea, true)
}

/** True when the file should be on the device and isn't any more. */
async function tryToOpen(document: DocumentMetadata, forPublicArea: boolean, isLastTry: boolean) {
  // A download that gives false ends the attempt without asking for another: one may be running
  // already, it may have failed, or the session may have changed meanwhile.
  if (!document.url && !(await download(document, forPublicArea))) return false
  const { url = '', mimeType = '' } = document
  let path: string
  try {
    path = await ZvFileSystemService.shareablePath((await deviceFiles.folders()).cache + url)
  } catch (error) {
    setFlags(document, 'failed')
    if ((error as DeviceFileError).code === FILE_NOT_FOUND && !isLastTry) {
      ZvFileCacheService.forget(url)
      // With the url left in place the next attempt would skip the download and look for the same
      // lost file.
      delete document.url
      return true
    }
    zvRemoteLogger.error(`DocumentCacheService: error opening file ${url}`, error)
    NotificationFactory.unexpectedError()
    return false
  }
  setFlags(document, 'done')
  try {
    // A refusal leads to one more call with a third argument of true; a message follows if that
    // fails too.
    await fileOpener.open(path, mimeType).catch(() => fileOpener.open(path, mimeType, true))
    await readAgain(document)
  } catch {
    NotificationFactory.unexpectedError()
  }
  return false
}

async function download(document: DocumentMetadata, forPublicArea: boolean) {
  if (document.downloadInProgress) return false
  const isOver = watchSession()
  setFlags(document, 'start')
  try {
    const { galleryId, filename = '', type = '' } = document
    const getPath = ZvFileCacheService.downloadOrGetDocumentUrlInLocalFileSystem
    document.url = await getPath(getRefId(document), galleryId, filename, type, forPublicArea)
    return forPublicArea || !isOver() // somebody else may hold the phone by now
  } catch (error) {
    const isMissing = ServerErrorService.notFound(error)
    if (!isMissing) zvRemoteLogger.error('DocumentCacheService: Error downloading file', error)
    setFlags(document, isMissing ? 'gone' : 'failed')
    return false
  }
}
