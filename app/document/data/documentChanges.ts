import { reactive } from 'vue'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { markupText } from '@/ui/modal/markupText'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { Id } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import { DocumentDataService } from './DocumentDataService'
import type { DocumentMetadata } from './DocumentMetadata'
import { documentLoading } from './documentLoading'
import { documentStore } from './documentStore'
import { groupDocuments } from './groupDocuments'

/** All these popups ask to try again. */
function showError(name: string) {
  const body = t('documents.notification.body.update_document_error')
  void NotificationFactory.error(body, t(`documents.notification.title.${name}`))
}

/** Tells whether it has worked; the user knows already. */
async function updateDocument(...change: Parameters<typeof DocumentDataService.updateDocument>): Promise<boolean> {
  const [groupId, galleryId] = change
  try {
    documentStore.merge(groupId, await DocumentDataService.updateDocument(...change))
    NotificationFactory.success()
    appEvents.send('update:document-updated', { type: '', refId: groupId, firstLevelKey: groupId, galleryId })
    return true
  } catch (error) {
    zvRemoteLogger.error('DocumentCacheService: Error updating file', error)
    showError('update_document_error')
    return false
  }
}

/** Whether an important document still asks everybody to open it. */
async function setActiveStateOfDocument(groupId: Id, galleryId: Id, enabled: boolean) {
  NotificationFactory.showWithSpinner()
  try {
    const document = await DocumentDataService.setActiveStateOfDocument(groupId, galleryId, enabled)
    NotificationFactory.success()
    const record = documentStore.merge(groupId, document)
    groupDocuments.tellRefreshed([groupId]) // the group shows whether anything has to be read
    return record
  } catch (error) {
    zvRemoteLogger.error('DocumentCacheService: Error setting document active state', error)
    showError('error_setting_document_active_state')
    throw error
  }
}

async function deleteDocument(groupId: Id, document: DocumentMetadata) {
  const record = documentStore.find(groupId, document.galleryId) ?? reactive(document)
  const { galleryId } = record
  record.deleteInProgress = true
  try {
    await DocumentDataService.deleteDocument(groupId, galleryId)
    NotificationFactory.success()
  } catch (error) {
    record.deleteInProgress = false
    const failure = 'DocumentCacheService: Error deleting file'
    if (!ServerErrorService.notFound(error)) {
      zvRemoteLogger.error(failure, error)
      showError('delete_document_error')
      throw error
    }
    // Somebody was faster, or the answer to an earlier attempt got lost: it leaves the list all the same.
    reportFailure(error, failure, { tell: true })
  }
  documentLoading.removeDocumentFromCache(groupId, galleryId)
  appEvents.send('update:document-deleted', { groupId, galleryId })
}

/** Gives everybody who has opened the document now. */
async function putDocumentOfAnotherUserAsReadOrUnread(groupId: Id, galleryId: Id, userId: Id, read: boolean) {
  NotificationFactory.showWithSpinner()
  try {
    const change = DocumentDataService.putDocumentOfAnotherUserAsReadOrUnread
    const document = await change(groupId, galleryId, userId, read)
    documentStore.merge(groupId, document)
    void tellReadState(userId, read)
    return document.reads
  } catch (error) {
    zvRemoteLogger.error('DocumentCacheService: Error put document of another user as read', error)
    showError('error_put_document_of_another_user_as_read')
    throw error
  }
}

async function tellReadState(userId: Id, read: boolean) {
  const user = await UserCacheService.getUser(userId).catch(() => undefined)
  if (!user || typeof user === 'string') return NotificationFactory.success()
  const { userDisplayName } = user.smallProfile
  const key = `documents.notification.body.set_status_of_another_user_to_${read ? 'read' : 'unread'}`
  NotificationFactory.successWithLongShowTime(markupText(key, { userDisplayName }))
}

/** Changes of a group's documents on the server. The record here follows when the server has agreed. */
export const documentChanges = {
  updateDocument,
  setActiveStateOfDocument,
  deleteDocument,
  putDocumentOfAnotherUserAsReadOrUnread,
}
