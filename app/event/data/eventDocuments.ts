import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { Id } from '@/shell/records'
import type { EditedEvent } from './Event'

interface WithDocuments {
  event: EditedEvent
  eventDocuments?: DocumentMetadata[]
}

/**
 * Fills in the records of the attached documents, for whoever shows them. Those that the document cache holds are there at
 * once; one that can't be loaded gets a placeholder, and the next call tries again.
 */
export async function refreshDocumentInfos(wrapper: WithDocuments) {
  const { groupId, documentGalleryIds = [] } = wrapper.event
  const { findDocument, findMetadata } = ZvDocumentCacheService
  const held = documentGalleryIds.flatMap((id) => findDocument(groupId, id) ?? [])
  show(wrapper, held)
  const missing = documentGalleryIds.filter((id) => !held.some(({ galleryId }) => galleryId === id))
  const load = (galleryId: Id) => findMetadata({ type: 'event', groupId, galleryId })
  if (missing.length) show(wrapper, await Promise.all(missing.map(load)))
}

/**
 * Others can have come or gone meanwhile, and what is shown still holds when it can't be loaded again. A file without an id
 * is still on its way to the server.
 */
function show(wrapper: WithDocuments, documents: DocumentMetadata[]) {
  const { eventDocuments: shown = [], event } = wrapper
  const known = new Map(shown.map((document) => [document.galleryId, document]))
  for (const document of documents)
    if (!document.loadingDocumentError || !known.has(document.galleryId)) known.set(document.galleryId, document)
  const current = (event.documentGalleryIds ?? []).flatMap((id) => known.get(id) ?? [])
  wrapper.eventDocuments = [...current, ...shown.filter(({ galleryId }) => !galleryId)]
}
