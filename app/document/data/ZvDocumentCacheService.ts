import { appEvents, type PushMessage } from '@/shell/events'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { whenUsed } from '@/ui/modal/whenUsed'
import { caches, type GroupReference } from '@/shell/caches'
import { attachProfiles } from './documentDisplay'
import * as documentLoading from './documentLoading'
import * as documentLookup from './documentLookup'
import * as documentStore from './documentStore'
import * as groupDocuments from './groupDocuments'
import { openFileInBrowser, saveFileInBrowser, warnAboutAdBlockerIfActive } from './openInBrowser'
import { openFileInDevice } from './openInDevice'
import { ZvFileCacheService } from './ZvFileCacheService'

const FIRST_REFRESH = 8000
const INTERVAL = 100_000
const INTERVAL_DELAY = 4000
const LOAD_AFTER_GROUP_CHANGE = 3000

const { refreshAllDocuments } = documentLoading
/** Refreshes in the background: the loading state tells how it went. */
const refresh = () => refreshAllDocuments().catch(() => undefined)

/** Brings back the documents of the last run, so that the first screen has them. Needs the storage and the session. */
function start() {
  const stored = documentStore.restore()
  ZvUpdateService.onStartup('document', () => {
    if (stored === 'old layout') appEvents.send('documents:refreshed', [])
    if (stored !== 'restored') return documentLoading.clearCacheForAllGroups()
    void ZvUpdateService.callWithDelayAndLowPrio('document_refresh_all_documents', FIRST_REFRESH, refresh)
  })
  ZvUpdateService.onSignInAndSignOut('document', documentLoading.clearCacheForAllGroups, documentLoading.reset)
  ZvUpdateService.onPushNotification('document', pushed)
  ZvUpdateService.onChangeGroup('document', (data) => {
    const { newActiveGroupWrapper } = data as { newActiveGroupWrapper?: GroupReference }
    documentLoading.changeGroup(newActiveGroupWrapper, LOAD_AFTER_GROUP_CHANGE)
  })
  const refreshSoon = () => ZvUpdateService.callWithDelayAndLowPrio('document_interval', INTERVAL_DELAY, refresh)
  ZvUpdateService.onInterval('document', refreshSoon, INTERVAL)

  appEvents.on('badges:documents:new', (badge) => void documentLoading.documentAnnounced(badge))
  appEvents.on('user:gone', ({ userId }) => void ZvFileCacheService.clearProfileCache(userId))
  appEvents.on('group:clearcache', ({ groupId }) => documentStore.forgetGroup(groupId))
  caches.ZvDocumentCacheService = ZvDocumentCacheService
}

async function pushed({ type }: PushMessage) {
  if (type === 'MESSAGE_DOCUMENT') await ZvTaskPoolService.runWithLowPrio('document_push_refresh_documents', refresh)
}

/** Live; nothing while no group is open. */
function getDocumentsForActiveGroup() {
  const documents = documentStore.map()[documentStore.activeGroupId() ?? '']
  attachProfiles(documents ?? [])
  return documents
}

/** All that the app knows of documents, and everything that it does with them. */
export const ZvDocumentCacheService = {
  start,

  getDocumentsMetaData: documentStore.state,
  getDocumentsForActiveGroup,

  /** The record of one document of a group, for whoever shows it elsewhere; `loadDocument` asks the server if need be. */
  findDocument: groupDocuments.find,
  loadDocument: groupDocuments.load,
  addSentDocuments: groupDocuments.add,

  refreshDocumentsForActiveGroup: documentLoading.refreshDocumentsForActiveGroup,
  completeListOfActiveGroup: documentLoading.completeListOfActiveGroup,
  refreshAllDocuments,
  clearCacheForAllGroups: documentLoading.clearCacheForAllGroups,
  clearCacheForGroup: documentLoading.clearCacheForGroup,
  removeDocumentFromCache: documentLoading.removeDocumentFromCache,

  ...documentLookup,
  ...whenUsed(
    () => import('./documentChanges'),
    'updateDocument',
    'setActiveStateOfDocument',
    'deleteDocument',
    'putDocumentOfAnotherUserAsReadOrUnread',
  ),

  openFileInDevice,
  openFileInBrowser,
  saveFileInBrowser,
  warnAboutAdBlockerIfActive,
}
