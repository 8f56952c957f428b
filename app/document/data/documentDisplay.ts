/*
 * Completes document records in place. `enrichDocument` works at once and sets `uploadByUserId`,
 * which `attachProfiles` needs, so it has to run first. Profiles arrive later, one lookup per
 * record, and nobody waits for them.
 */
import { reactive } from 'vue'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { DocumentMetadata } from './DocumentMetadata'
import { getRefId } from './documentReference'
import { getDocumentUrl } from './documentUrls'
import { MimeTypeService } from './MimeTypeService'

/** Adds what the screens show to a record from the server. */
export function enrichDocument(document: DocumentMetadata, forPublicArea = false): DocumentMetadata {
  const { filename = '', galleryId, type = '' } = document
  const { filenameWithoutExtension, category, fileType, isImage } = MimeTypeService.lookupFileInfo(filename, filename)
  document.uploadByUserId = document.userId || document.uploadBy
  Object.assign(document, { filenameWithoutExtension, category, fileType })
  const address = (isStreaming: boolean, isLarge: boolean) =>
    getDocumentUrl(getRefId(document), galleryId, type, isStreaming, isLarge, forPublicArea)
  // Sound and video get a streaming address only, pictures a normal and a large one, other files
  // none.
  if (category === 'video' || category === 'audio') document.streamingDocumentUrl = address(true, false)
  else if (isImage) {
    document.isImage = true
    document.imageUrl = address(false, false)
    document.imageUrlLarge = address(false, true)
  }
  return document
}

/** The uploaders' names and pictures follow when they are there. */
export function attachProfiles(documents: DocumentMetadata[]) {
  // Records that have a profile are skipped; one whose lookup failed is tried again on the next
  // call.
  for (const document of documents) if (document.uploadByUserId && !document.smallProfile) void attachProfile(document)
}

async function attachProfile(document: DocumentMetadata) {
  const user = await UserCacheService.getUser(document.uploadByUserId!).catch(() => undefined) // logged there
  // Writing through `reactive` lets screens notice the late profile even if the caller passed a
  // plain record.
  if (user && typeof user !== 'string') reactive(document).smallProfile = user.smallProfile
}
