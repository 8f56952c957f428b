import { toRaw } from 'vue'
import { DocumentDataService } from '@/document/data/DocumentDataService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'

/** All messages that lack a file ask at the same time. */
const requests = new Map<Id, Promise<DocumentMetadata[]>>()

const isComplete = (document?: DocumentMetadata) => Boolean(document && !document.documentIsNotLoadedYet)

/** A copy of the file's record; nothing when the cache doesn't have it. */
function find(groupId: Id, galleryId: Id): DocumentMetadata | undefined {
  const documents = toRaw(toRaw(ZvDocumentCacheService.getCachedDocumentMap())[groupId])
  const document = documents?.find((record) => toRaw(record).galleryId === galleryId)
  return isComplete(document) ? { ...toRaw(document)! } : undefined
}

/** The files of a group as the server has them now. The document cache only looks after the group on screen. */
function load(groupId: Id): Promise<DocumentMetadata[]> {
  const running = requests.get(groupId)
  if (running) return running
  const request = sameSession(DocumentDataService.findGroupGalleryMetadata(groupId))
    .then((documents) => {
      if (!documents) throw new Error('MessagesCacheService: No list of documents in the answer')
      return documents
        .filter(({ markedAsTrash }) => !markedAsTrash)
        .map((document) => toRaw(ZvDocumentCacheService.enrichDocumentData(document)))
    })
    .finally(() => requests.delete(groupId))
  requests.set(groupId, request)
  return request
}

/** The files of chats, for their messages. */
export const messageDocuments = { find, load }
