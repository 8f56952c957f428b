import { t } from '@/shell/languages/texts'
import type { DocumentMetadata, FormDocumentRef } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { showActions } from '@/ui/modal/showActions'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { Id } from '@/shell/records'
import { actionsOf, type DocumentRights } from './documentActions'
import { subjects } from '@/shell/subjects'
import { jumpToParent } from './parentLinks'

type Rights = Omit<DocumentRights, 'refId' | 'allowStatistics' | 'showTopButtonBar'>

function show(document: DocumentMetadata, rights: DocumentRights, clickEvent?: Event) {
  // An action that fails has told the user.
  showActions(document.filename, actionsOf(document, rights), clickEvent).catch(() => undefined)
}

function confirmAndDelete(document: DocumentMetadata) {
  ZvPopupService.removeFlickeringOnIos(async () => {
    const isConfirmed = await ZvPopupService.confirmDeletion(
      t('messages.popup.title.delete_document'),
      t('messages.popup.body.delete_document'),
    )
    const groupId = document.groupId || document.firstLevelKey!
    if (isConfirmed) await ZvDocumentCacheService.deleteDocument(groupId, document).catch(() => undefined) // told there
  })
}

/** Shows the actions of a document; works out by itself what the user may do. */
function showGenericDocumentActionSheet(
  document: DocumentMetadata,
  { withJump, allowStatistics }: { withJump?: boolean; allowStatistics?: boolean } = {},
  clickEvent?: Event,
) {
  const refId = ZvDocumentCacheService.getRefId(document)
  const refType = ZvDocumentCacheService.getRefType(document)
  const rights: DocumentRights = {
    refId,
    uploadedBy: document.uploadByUserId,
    onJump: withJump ? jumpToParent : undefined,
  }
  if (refType === 'refTypeChannel') return show(document, { ...rights, allowStatistics }, clickEvent)
  if (refType !== 'refTypeGroupMessage' && refType !== 'refTypeGroupEvent') return show(document, rights, clickEvent)

  const group = subjects.group?.find(refId as Id)
  if (!group) return show(document, rights, clickEvent) // a hidden chat may not be held
  const current = ZvDocumentCacheService.findDocument(refId as Id, document.galleryId) ?? document
  const { userIds, userGroupIds } = subjects.group!.membersOf(refId as Id)
  const groupRights: DocumentRights = {
    ...rights,
    shown: document,
    isOwner: group.isCurrentUserGroupOwner,
    allowStatistics,
    showTopButtonBar: refType === 'refTypeGroupMessage',
    isEditable: true,
    isDeletable: true,
    memberUserIds: userIds,
    memberUserGroupIds: userGroupIds,
    onDelete: confirmAndDelete,
  }
  show(current, groupRights, clickEvent)
}

/** The action sheet of a document. */
export const DocumentActionSheetDownloadAndMoreService = {
  showGroupDocumentActionSheet: (groupId: Id, document: DocumentMetadata, rights: Rights, clickEvent?: Event) =>
    show(document, { ...rights, refId: groupId, allowStatistics: true, showTopButtonBar: true }, clickEvent),
  showChannelDocumentActionSheet: (channelId: Id, document: DocumentMetadata, rights: Rights, clickEvent?: Event) =>
    show(document, { ...rights, refId: channelId, allowStatistics: true }, clickEvent),
  showFormDocumentActionSheet: (
    reference: FormDocumentRef,
    document: DocumentMetadata,
    rights: Rights,
    clickEvent?: Event,
  ) => show(document, { ...rights, refId: reference }, clickEvent),
  showGenericDocumentActionSheet,
  jumpToParent,
}
