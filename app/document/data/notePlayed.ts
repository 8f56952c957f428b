import { fileAddress } from '@/device/fileAddress'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { setFlags } from './documentFlags'
import type { DocumentMetadata } from './DocumentMetadata'
import { getRefId } from './documentReference'
import { getDocumentUrl } from './documentUrls'
import { readAgain } from './readAgain'

/**
 * Lets a film or sound count as opened that is played here: the server takes what the player loads for a preview. Another player asks
 * for the file itself, of which it loads only the beginning.
 */
export function notePlayed(document: DocumentMetadata) {
  const { galleryId, type = '', currentUserRead } = document
  if (currentUserRead || !galleryId || !UserService.signedIn()) return
  const address = getDocumentUrl(getRefId(document), galleryId, type, true, true)
  if (!address) return
  const hasLeft = watchSession()
  const opener = window.document.createElement('video')
  opener.preload = 'metadata'
  opener.src = fileAddress.completeUrl(address)
  const noteOpened = () => {
    opener.removeAttribute('src')
    if (hasLeft()) return
    setFlags(document, 'done')
    void readAgain(document)
  }
  opener.addEventListener('loadedmetadata', noteOpened, { once: true })
}
