import type { DocumentMetadata } from './DocumentMetadata'
import { documentLoading } from './documentLoading'
import { documentLookup } from './documentLookup'
import { documentStore } from './documentStore'

/** Loads the record of a document that was opened: the server knows better who has read it. */
export async function readAgain(document: DocumentMetadata) {
  const { type, firstLevelKey, channelId, groupId, galleryId } = document
  if (type === '') return documentLoading.refreshAllDocuments(true).catch(() => undefined) // reported there
  if (type !== 'article' && type !== 'event') return
  const loaded =
    type === 'article'
      ? await documentLookup.findMetadataForArticleDocument((firstLevelKey || channelId)!, galleryId)
      : await documentLookup.findMetadataForEventDocument((firstLevelKey || groupId)!, galleryId)
  if (typeof loaded === 'string' || loaded.loadingDocumentError) return // what is shown still holds
  Object.assign(document, loaded)
  documentStore.changed()
}
