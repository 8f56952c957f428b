import { appEvents, type AppEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { GroupReference } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { attachProfiles } from './documentDisplay'
import { DocumentDataService } from './DocumentDataService'
import type { ServerDocument } from './DocumentMetadata'
import { documentStore } from './documentStore'

/** The loads that run. */
let groupLoad: Promise<void> | undefined
let feedLoad: Promise<void> | undefined
/** The group whose whole list has come since it was opened. Until then the store may hold a few of its documents only. */
let completeGroupId: Id | undefined

const isLoading = () =>
  ['documents_loading', 'documents_refreshing'].includes(documentStore.state().documentLoadingState)

const tellRefreshed = (groupIds: Id[]) =>
  appEvents.send(
    'documents:refreshed',
    groupIds.map((groupId) => ({ groupId, documents: documentStore.map()[groupId] })),
  )

function report(error: unknown, message: string) {
  if (!ServerErrorService.handleError(error, true)) zvRemoteLogger.error(message, error)
}

/** Loads the whole list of the group on screen. While the changes of all groups load, it waits for their end. */
function refreshDocumentsForActiveGroup(): Promise<void> {
  const groupId = documentStore.activeGroupId()
  if (!groupId) return Promise.resolve()
  documentStore.listOf(groupId)
  if (isLoading() && groupLoad) return groupLoad
  const waiting = isLoading() && feedLoad?.catch(() => undefined)
  const load = waiting
    ? waiting.then(() => (groupId === documentStore.activeGroupId() ? loadGroup(groupId) : undefined))
    : loadGroup(groupId)
  const end = () => {
    if (groupLoad === load) groupLoad = undefined
  }
  groupLoad = load
  load.then(end, end)
  return load
}

/** Doesn't load again what is there. */
async function completeListOfActiveGroup() {
  if (completeGroupId !== documentStore.activeGroupId()) await refreshDocumentsForActiveGroup()
}

async function loadGroup(groupId: Id) {
  const generation = documentStore.generation()
  documentStore.setLoadingState('documents_refreshing')
  try {
    const documents = await DocumentDataService.findGroupGalleryMetadata(groupId)
    if (generation !== documentStore.generation()) return
    if (!documents) {
      zvRemoteLogger.error('DocumentCacheService: No result from server')
      return documentStore.setLoadingState('documents_error_refreshing')
    }
    documentStore.setLoadingState('documents_loaded')
    documentStore.replaceList(
      groupId,
      documents.filter(({ markedAsTrash }) => !markedAsTrash),
    )
    if (groupId !== documentStore.activeGroupId()) return
    completeGroupId = groupId
    tellRefreshed([groupId])
  } catch (error) {
    if (generation !== documentStore.generation()) return
    documentStore.setLoadingState('documents_error_refreshing')
    report(error, 'DocumentCacheService: find metadata error')
    throw error
  }
}

/** Loads what has changed in all groups; `force` does so even beside a running load. */
function refreshAllDocuments(force = false, galleryIdToKeep?: Id): Promise<void> {
  if (!force && isLoading()) return feedLoad ?? groupLoad ?? Promise.resolve()
  if (!UserService.getUserId()) return Promise.resolve()
  const load = loadChanges(galleryIdToKeep)
  const end = () => {
    if (feedLoad === load) feedLoad = undefined
  }
  feedLoad = load
  load.then(end, end)
  return load
}

async function loadChanges(galleryIdToKeep: Id | undefined) {
  const generation = documentStore.generation()
  const hadGroups = Object.keys(documentStore.map()).length > 0
  documentStore.setLoadingState(hadGroups ? 'documents_refreshing' : 'documents_loading')
  try {
    const result = await DocumentDataService.loadDocumentsSinceLastUpdate(documentStore.state().lastUpdate)
    if (generation !== documentStore.generation()) return
    const { lastUpdate, documentMetadata: documents } = result
    if (!documents) {
      const answer = JSON.stringify(result, undefined, 2)
      throw new Error(`DocumentCacheService: documentMetadata is not set in server response, result: ${answer}`)
    }
    documentStore.setLoadingState('documents_loaded')
    documentStore.setLastUpdate(lastUpdate)
    for (const document of documents) take(document, galleryIdToKeep)
    if (documents.length) tellRefreshed([...new Set(documents.map(({ groupId }) => groupId!))])
  } catch (error) {
    if (generation !== documentStore.generation()) return
    documentStore.setLoadingState(hadGroups ? 'documents_error_refreshing' : 'documents_error_loading')
    report(error, 'DocumentCacheService, _refreshAllDocuments: Error refreshing documents')
    throw error
  }
}

/** Keeps only what is needed now: the lists of other groups load when these are opened. */
function take(document: ServerDocument, galleryIdToKeep: Id | undefined) {
  const { galleryId, markedAsTrash, active, important, currentUserRead } = document
  const groupId = document.groupId!
  if (markedAsTrash) return documentStore.remove(groupId, galleryId)
  const isWanted =
    (active && important && !currentUserRead) ||
    groupId === documentStore.activeGroupId() ||
    documentStore.find(groupId, galleryId) ||
    galleryId === galleryIdToKeep
  if (isWanted) documentStore.merge(groupId, document)
}

/** Makes a group the one whose list is kept complete. Its stored list shows until the load that follows. */
function changeGroup(groupWrapper: GroupReference | undefined, delay: number) {
  groupLoad = undefined
  completeGroupId = undefined
  const groupId = groupWrapper?.group.id
  documentStore.setActiveGroup(groupId)
  if (!groupId) return
  attachProfiles(documentStore.listOf(groupId))
  documentStore.setLoadingState('documents_first_loading')
  const load = () => void completeListOfActiveGroup().catch(() => undefined)
  ZvUpdateService.callWithDelayGroupSpecific('document_refresh_documents', groupId, delay, load)
}

/** A badge has told of a document. A load that runs may have been answered before, so another one follows it. */
async function documentAnnounced({ groupId, galleryId }: AppEvents['badges:documents:new']) {
  const list = documentStore.listOf(groupId)
  if (documentStore.find(groupId, galleryId)) return
  if (groupId === documentStore.activeGroupId()) {
    const filenameWithoutExtension = t('common.text.loading')
    list.push({ galleryId, filenameWithoutExtension, documentIsNotLoadedYet: true })
  }
  await Promise.allSettled([groupLoad, feedLoad])
  await refreshAllDocuments().catch(() => undefined)
}

function reset() {
  groupLoad = undefined
  feedLoad = undefined
  completeGroupId = undefined
  documentStore.reset()
}

/** Forgets everything; loads it anew while somebody is signed in. */
function clearCacheForAllGroups() {
  reset()
  documentStore.takeActiveGroup()
  if (UserService.signedIn()) refreshAllDocuments().catch(() => undefined)
}

function clearCacheForGroup(groupWrapper: GroupReference) {
  const { id } = groupWrapper.group
  documentStore.forgetGroup(id)
  tellRefreshed([id])
  changeGroup(groupWrapper, 0)
}

function removeDocumentFromCache(groupId: Id, galleryId: Id) {
  documentStore.remove(groupId, galleryId)
  tellRefreshed([groupId])
}

/** Keeps the store as the server has it. */
export const documentLoading = {
  refreshDocumentsForActiveGroup,
  completeListOfActiveGroup,
  refreshAllDocuments,
  changeGroup,
  documentAnnounced,
  reset,
  clearCacheForAllGroups,
  clearCacheForGroup,
  removeDocumentFromCache,
}
