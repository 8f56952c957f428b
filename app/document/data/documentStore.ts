/** Holds the documents of groups and chats: one object for each, changed only here. */
import { reactive, ref } from 'vue'
import { UserService } from '@/shell/session/UserService'
import { isListOf, isMapOf, storedState } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import type { GroupReference } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { DocumentMetadata, ServerDocument } from './DocumentMetadata'
import { attachProfiles, enrichDocument } from './documentDisplay'

/** One state for both kinds of load: that of the active group's list, and that of the changes in all groups. */
type DocumentLoadingState =
  | 'documents_first_loading'
  | 'documents_loading'
  | 'documents_refreshing'
  | 'documents_loaded'
  | 'documents_error_loading'
  | 'documents_error_refreshing'

interface DocumentCacheState {
  /** The server's mark: where the next load of changes goes on. */
  lastUpdate?: string
  documentLoadingState: DocumentLoadingState
  /** As the server has last told, those of channels and personal ones included. */
  importantUnread?: ServerDocument[]
  /** Whose documents these are. */
  userId?: Id | null
}

type DocumentMap = Record<Id, DocumentMetadata[]>

const areDocuments = (list: Pick<ServerDocument, 'galleryId'>[]) => isListOf(list, ({ galleryId }) => galleryId)
const stored = storedState<{ documents: DocumentMap; state: DocumentCacheState }>({
  keys: { documents: 'cachedDocumentMap', state: 'documentsMetaData' },
  version: ['currentDocumentCacheVersion', '1.4'],
  owner: (last) => last.state.userId,
  isUsable: (last) => isMapOf(last.documents, areDocuments) && areDocuments(last.state.importantUnread ?? []),
})

let documents = reactive<DocumentMap>({})
let facts = reactive<DocumentCacheState>({ documentLoadingState: 'documents_first_loading' })
const openGroupId = ref<Id>()

/** Takes over what the last run has stored. */
export function restore(): 'restored' | 'empty' | 'old layout' {
  const isOld = stored.hasOldLayout()
  const last = stored.restore()
  if (isOld || !last) {
    reset()
    return isOld ? 'old layout' : 'empty'
  }
  documents = reactive(last.documents)
  facts = reactive(last.state)
  for (const document of Object.values(last.documents).flat()) {
    // A transfer that ran when the app closed has ended with it.
    delete document.downloadInProgress
    delete document.deleteInProgress
    // The uploader is taken anew: the stored name would stay for good.
    reactive(document).smallProfile = UserCacheService.findKnownUser(document.uploadByUserId ?? '')?.smallProfile
  }
  takeActiveGroup()
  setLoadingState('documents_loaded')
  return 'restored'
}

export function reset() {
  openGroupId.value = undefined
  for (const groupId of Object.keys(documents)) delete documents[groupId]
  facts.lastUpdate = undefined
  facts.importantUnread = undefined
  facts.documentLoadingState = 'documents_first_loading'
  facts.userId = UserService.getUserId()
  stored.reset({ documents, state: facts })
}

/** The group that the group cache holds as the one on screen. */
export function takeActiveGroup() {
  const groups = zvStorage.p.groupsMetaData as { activeGroupWrapper?: GroupReference | null } | undefined
  setActiveGroup(groups?.activeGroupWrapper?.group?.id)
}

export function setActiveGroup(groupId: Id | undefined) {
  openGroupId.value = groupId
  if (groupId) listOf(groupId)
}

export function setLoadingState(loadingState: DocumentLoadingState) {
  facts.documentLoadingState = loadingState
  stored.changed('state')
}

/** A group's list, an empty one if it has none. */
export function listOf(groupId: Id) {
  documents[groupId] ??= []
  return documents[groupId]
}

export const find = (groupId: Id | undefined, galleryId: Id) =>
  documents[groupId ?? '']?.find((document) => document.galleryId === galleryId)

/** To be called after a change of a record. */
export const changed = () => stored.changed('documents')

/** Fields that a record may have lost: answers don't name what is empty. */
const LOSABLE = ['documentIsNotLoadedYet', 'comment', 'dueDate', 'reminders', 'reads'] as const

function update(known: DocumentMetadata, document: ServerDocument) {
  for (const field of LOSABLE) delete known[field]
  enrichDocument(Object.assign(known, document))
}

/** Writes what the server knows into the group's record, which is returned; a document that is new comes at the end. */
export function merge(groupId: Id, document: ServerDocument): DocumentMetadata | undefined {
  const list = listOf(groupId)
  const known = find(groupId, document.galleryId)
  if (known) update(known, document)
  else {
    list.push(enrichDocument({ ...document, index: list.length }))
    attachProfiles(list.slice(-1))
  }
  changed()
  return known
}

/**
 * Replaces a group's list. Documents that stay keep their objects. `asked` are the ids from when the server was asked:
 * those that came in since aren't in its answer yet.
 */
export function replaceList(groupId: Id, loaded: ServerDocument[], asked: Set<Id>) {
  const before = new Map(documents[groupId]?.map((document) => [document.galleryId, document]))
  const list = loaded.map((document, index) => {
    const known = before.get(document.galleryId)
    if (!known) return enrichDocument({ ...document, index })
    before.delete(document.galleryId)
    delete known.fileAlreadyDeleted
    delete known.downloadError
    update(known, document)
    known.index = index
    return known
  })
  for (const [galleryId, document] of before) {
    if (asked.has(galleryId)) markGone(document)
    else list.push(document)
  }
  documents[groupId] = list
  attachProfiles(documents[groupId])
  changed()
}

/** Whoever shows the record sees that its file is gone. A preview of it isn't kept either. */
function markGone(document: DocumentMetadata) {
  document.fileAlreadyDeleted = true
  if (document.imageUrl) ImageInMemoryCacheService.forget(document.imageUrl)
}

export function remove(groupId: Id, galleryId: Id) {
  const list = documents[groupId]
  const index = list?.findIndex((document) => document.galleryId === galleryId) ?? -1
  if (index >= 0) {
    markGone(list![index]!)
    list!.splice(index, 1)
  }
  changed()
}

export function forgetGroup(groupId: Id) {
  delete documents[groupId]
  changed()
}

export function setLastUpdate(lastUpdate?: string) {
  facts.lastUpdate = lastUpdate
  stored.changed('state')
}

export function setImportantUnread(found: ServerDocument[]) {
  facts.importantUnread = found
  stored.changed('state')
}

export const map = () => documents
export const state = () => facts
export const activeGroupId = () => openGroupId.value
