/** Changes of a group's documents on the server. The record here follows when the server has agreed. */
import type { KeyUnder } from '@/shell/languages/texts'
import { reactive } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { markupText } from '@/ui/modal/markupText'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { Id } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import { DocumentDataService } from './DocumentDataService'
import type { DocumentMetadata } from './DocumentMetadata'
import * as documentLoading from './documentLoading'
import * as documentStore from './documentStore'
import * as groupDocuments from './groupDocuments'

/** Tells that a change has failed and can be tried again. A document that somebody has deleted leaves the lists. */
function failed(
  error: unknown,
  logText: string,
  name: KeyUnder<'documents.notification.title'>,
  groupId: Id,
  galleryId: Id,
) {
  const texts = ['documents.notification.body.update_document_error', `documents.notification.title.${name}`] as const
  reportFailure(error, `DocumentCacheService: ${logText}`, { tell: [...texts] })
  if (ServerErrorService.notFound(error)) documentLoading.removeDocumentFromCache(groupId, galleryId)
}

/** Tells whether it has worked; the user knows already. */
export async function updateDocument(
  ...change: Parameters<typeof DocumentDataService.updateDocument>
): Promise<boolean> {
  const [groupId, galleryId] = change
  try {
    documentStore.merge(groupId, await DocumentDataService.updateDocument(...change))
  } catch (error) {
    failed(error, 'Error updating file', 'update_document_error', groupId, galleryId)
    return false
  }
  NotificationFactory.success()
  groupDocuments.tellChanged(groupId)
  return true
}

/** Whether an important document still asks everybody to open it. */
export async function setActiveStateOfDocument(groupId: Id, galleryId: Id, enabled: boolean) {
  try {
    const request = () => DocumentDataService.setActiveStateOfDocument(groupId, galleryId, enabled)
    const record = documentStore.merge(groupId, await withSpinner(request))
    NotificationFactory.success()
    groupDocuments.tellChanged(groupId)
    return record
  } catch (error) {
    const name = 'error_setting_document_active_state'
    failed(error, 'Error setting document active state', name, groupId, galleryId)
    throw error
  }
}

export async function deleteDocument(groupId: Id, document: DocumentMetadata) {
  const record = documentStore.find(groupId, document.galleryId) ?? reactive(document)
  const { galleryId } = record
  record.deleteInProgress = true
  try {
    await DocumentDataService.deleteDocument(groupId, galleryId)
  } catch (error) {
    record.deleteInProgress = false
    failed(error, 'Error deleting file', 'delete_document_error', groupId, galleryId)
    // The document is gone already: somebody was faster, or the answer to an earlier attempt got lost.
    if (ServerErrorService.notFound(error)) return
    throw error
  }
  NotificationFactory.success()
  documentLoading.removeDocumentFromCache(groupId, galleryId)
}

/** Gives everybody who has opened the document now. */
export async function putDocumentOfAnotherUserAsReadOrUnread(groupId: Id, galleryId: Id, userId: Id, read: boolean) {
  try {
    const change = DocumentDataService.putDocumentOfAnotherUserAsReadOrUnread
    const document = await withSpinner(() => change(groupId, galleryId, userId, read))
    documentStore.merge(groupId, document)
    void tellReadState(userId, read)
    return document.reads
  } catch (error) {
    const name = 'error_put_document_of_another_user_as_read'
    failed(error, 'Error put document of another user as read', name, groupId, galleryId)
    throw error
  }
}

async function tellReadState(userId: Id, read: boolean) {
  const user = await UserCacheService.getUser(userId).catch(() => undefined)
  if (!user || typeof user === 'string') return NotificationFactory.success()
  const { userDisplayName } = user.smallProfile
  const key = `documents.notification.body.set_status_of_another_user_to_${read ? 'read' : 'unread'}` as const
  NotificationFactory.successWithLongShowTime(markupText(key, { userDisplayName }))
}
