import { toRaw } from 'vue'
import { DocumentDataService } from '@/document/data/DocumentDataService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { singleFlight } from '@/shell/singleFlight'

const isComplete = (document?: DocumentMetadata) => Boolean(document && !document.documentIsNotLoadedYet)

/** A copy of the file's record; nothing when the cache doesn't have it. */
function find(groupId: Id, galleryId: Id): DocumentMetadata | undefined {
  const documents = toRaw(toRaw(ZvDocumentCacheService.getCachedDocumentMap())[groupId])
  const document = documents?.find((record) => toRaw(record).galleryId === galleryId)
  return isComplete(document) ? { ...toRaw(document)! } : undefined
}

/** The files of a group as the server has them now: all messages that lack one ask at once. The document cache only looks after the group on screen. */
const loads = singleFlight(async (_isOver, groupId: Id): Promise<DocumentMetadata[]> => {
  const documents = await sameSession(DocumentDataService.findGroupGalleryMetadata(groupId))
  if (!documents) throw new Error('MessagesCacheService: No list of documents in the answer')
  return documents
    .filter(({ markedAsTrash }) => !markedAsTrash)
    .map((document) => toRaw(ZvDocumentCacheService.enrichDocumentData(document)))
})

/** The files of chats, for their messages. */
export const messageDocuments = { find, load: loads.join }
