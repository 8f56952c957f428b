/** Keeps the store as the server has it. */
import type { AppEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { GroupReference } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { attachProfiles } from './documentDisplay'
import { DocumentDataService } from './DocumentDataService'
import type { ServerDocument } from './DocumentMetadata'
import * as documentStore from './documentStore'
import * as groupDocuments from './groupDocuments'

const { tellRefreshed } = groupDocuments
/** Documents that somebody looks at: they are kept although their group isn't open. */
const wanted = new Set<Id>()

/** Loads what has changed in all groups. */
const changeLoads = singleFlight(async (isOver) => {
  const hadGroups = Object.keys(documentStore.map()).length > 0
  documentStore.setLoadingState(hadGroups ? 'documents_refreshing' : 'documents_loading')
  try {
    const result = await DocumentDataService.loadDocumentsSinceLastUpdate(documentStore.state().lastUpdate)
    if (isOver()) return
    const { lastUpdate, documentMetadata: documents } = result
    if (!documents) {
      const answer = JSON.stringify(result, undefined, 2)
      throw new Error(`DocumentCacheService: documentMetadata is not set in server response, result: ${answer}`)
    }
    documentStore.setLoadingState('documents_loaded')
    documentStore.setLastUpdate(lastUpdate)
    documents.forEach(take)
    if (documents.length) tellRefreshed([...new Set(documents.map(({ groupId }) => groupId!))])
  } catch (error) {
    if (isOver()) return
    documentStore.setLoadingState(hadGroups ? 'documents_error_refreshing' : 'documents_error_loading')
    reportFailure(error, 'DocumentCacheService, _refreshAllDocuments: Error refreshing documents')
    throw error
  }
})

/** The whole list of the group on screen. Both kinds of load share one state, so this one waits for the end of the other. */
const listLoads = singleFlight(async (isOver, groupId: Id) => {
  await changeLoads.settled()
  const isOpen = () => groupId === documentStore.activeGroupId()
  if (isOver() || !isOpen()) return
  documentStore.setLoadingState('documents_refreshing')
  try {
    if ((await groupDocuments.loadList(groupId)) || isOver()) return
    zvRemoteLogger.error('DocumentCacheService: No result from server')
    if (isOpen()) documentStore.setLoadingState('documents_error_refreshing')
  } catch (error) {
    if (isOver()) return
    if (isOpen()) documentStore.setLoadingState('documents_error_refreshing')
    reportFailure(error, 'DocumentCacheService: find metadata error')
    throw error
  }
})

export function refreshDocumentsForActiveGroup(): Promise<void> {
  const groupId = documentStore.activeGroupId()
  return groupId ? listLoads.join(groupId) : Promise.resolve()
}

/** Loads the list of the open group, unless the whole of it is there. */
export async function completeListOfActiveGroup() {
  if (!groupDocuments.isComplete(documentStore.activeGroupId())) await refreshDocumentsForActiveGroup()
}

/** Loads what has changed in all groups; `force` when a load that runs may have been answered too early. */
export function refreshAllDocuments(force = false, galleryIdToKeep?: Id): Promise<void> {
  if (!UserService.getUserId()) return Promise.resolve()
  if (galleryIdToKeep) wanted.add(galleryIdToKeep)
  if (force) return changeLoads.joinNext()
  return listLoads.isRunning(documentStore.activeGroupId()) ? refreshDocumentsForActiveGroup() : changeLoads.join()
}

/** Keeps a document only if it is needed now: the lists of other groups load when these are opened. */
function take(document: ServerDocument) {
  const { galleryId, markedAsTrash, active, important, currentUserRead } = document
  const groupId = document.groupId!
  if (markedAsTrash) return documentStore.remove(groupId, galleryId)
  const isWanted =
    (active && important && !currentUserRead) ||
    groupId === documentStore.activeGroupId() ||
    documentStore.find(groupId, galleryId) ||
    wanted.has(galleryId)
  if (isWanted) documentStore.merge(groupId, document)
}

/** Makes a group the one whose list is kept complete. Its stored list shows until the load that follows. */
export function changeGroup(groupWrapper: GroupReference | undefined, delay: number) {
  groupDocuments.groupChanged()
  const groupId = groupWrapper?.group.id
  documentStore.setActiveGroup(groupId)
  if (!groupId) return
  attachProfiles(documentStore.listOf(groupId))
  documentStore.setLoadingState('documents_first_loading')
  const load = () => void completeListOfActiveGroup().catch(() => undefined)
  ZvUpdateService.callWithDelayGroupSpecific('document_refresh_documents', groupId, delay, load)
}

/** A badge has told of a document. A load that runs may have been answered before, so another one follows it. */
export async function documentAnnounced({ groupId, galleryId }: AppEvents['badges:documents:new']) {
  const list = documentStore.listOf(groupId)
  if (documentStore.find(groupId, galleryId)) return
  if (groupId === documentStore.activeGroupId()) {
    const filenameWithoutExtension = t('common.text.loading')
    list.push({ galleryId, filenameWithoutExtension, documentIsNotLoadedYet: true })
  }
  await listLoads.settled(documentStore.activeGroupId())
  await refreshAllDocuments(true).catch(() => undefined)
}

export function reset() {
  listLoads.forget()
  changeLoads.forget()
  wanted.clear()
  groupDocuments.reset()
  documentStore.reset()
}

/** Forgets everything; loads it anew while somebody is signed in. */
export function clearCacheForAllGroups() {
  reset()
  documentStore.takeActiveGroup()
  if (UserService.signedIn()) refreshAllDocuments().catch(() => undefined)
}

export function clearCacheForGroup(groupWrapper: GroupReference) {
  const { id } = groupWrapper.group
  documentStore.forgetGroup(id)
  tellRefreshed([id, ...Object.keys(documentStore.map())]) // the list of groups is new
  changeGroup(groupWrapper, 0)
}

export function removeDocumentFromCache(groupId: Id, galleryId: Id) {
  documentStore.remove(groupId, galleryId)
  groupDocuments.tellChanged(groupId)
}
