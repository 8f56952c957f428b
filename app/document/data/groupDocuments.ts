/** The documents of one group at a time. */
import { reactive, toRaw } from 'vue'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { singleFlight } from '@/shell/singleFlight'
import { DocumentDataService } from './DocumentDataService'
import type { DocumentMetadata, ServerDocument } from './DocumentMetadata'
import * as documentStore from './documentStore'

/** The group whose whole list has come since it was opened. Until then the store may hold a few of its documents only. */
let completeGroupId: Id | undefined

export const tellRefreshed = (groupIds: Id[]) =>
  appEvents.send(
    'documents:refreshed',
    groupIds.map((groupId) => ({ groupId, documents: documentStore.map()[groupId] })),
  )

/**
 * Tells that documents of a group have changed: other lists load their records anew, and the group shows whether
 * anything has to be read.
 */
export function tellChanged(groupId: Id) {
  tellRefreshed([groupId])
  appEvents.send('update:document-changed', undefined)
}

/** Loads the whole list of a group. False when the server has answered without one. */
const lists = singleFlight(async (isOver, groupId: Id) => {
  const before = new Set(documentStore.map()[groupId]?.map(({ galleryId }) => galleryId))
  const documents = await DocumentDataService.findGroupGalleryMetadata(groupId)
  if (isOver() || !documents) return false
  const present = documents.filter(({ markedAsTrash }) => !markedAsTrash)
  documentStore.replaceList(groupId, present, before)
  if (groupId === documentStore.activeGroupId()) {
    completeGroupId = groupId
    documentStore.setLoadingState('documents_loaded') // whoever has asked, such as a message in the chat
  }
  tellRefreshed([groupId])
  return true
})

/** The live record of a document, if it is there: the one object that all changes reach. */
export function find(groupId: Id, galleryId: Id): DocumentMetadata | undefined {
  const documents = toRaw(toRaw(documentStore.map())[groupId])
  const document = toRaw(documents?.find((record) => toRaw(record).galleryId === galleryId))
  return document && !document.documentIsNotLoadedYet ? reactive(document) : undefined
}

/** The same for whoever knows that it exists, such as a message that has just come. Nothing when it was deleted. */
export async function load(groupId: Id, galleryId: Id): Promise<DocumentMetadata | undefined> {
  // A load that runs may have been answered before the document was there.
  if (lists.isRunning(groupId)) await sameSession(lists.join(groupId))
  if (!find(groupId, galleryId) && !(await sameSession(lists.join(groupId))))
    throw new Error('DocumentCacheService: No list of documents in the answer')
  return find(groupId, galleryId)
}

/** A message has brought documents into the group: its list has them at once, not only with the next change from the server. */
export function add(groupId: Id, documents: DocumentMetadata[]) {
  for (const document of documents)
    if (!documentStore.find(groupId, document.galleryId)) documentStore.merge(groupId, document as ServerDocument)
}

export const loadList = lists.join
export const isComplete = (groupId?: Id) => completeGroupId === groupId
/** Another group is open now. */
export const groupChanged = () => void (completeGroupId = undefined)

export function reset() {
  lists.forget()
  completeGroupId = undefined
}
