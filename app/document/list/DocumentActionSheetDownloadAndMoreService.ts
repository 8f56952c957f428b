/*
 * Opens the action sheet of a document in two ways. Either the host passes in the rights, or they
 * are worked out here from the document's type and the group that is held for it. Both ways end in
 * show, which has actionsOf turn document and rights into entries and hands them to showActions.
 */
import { popupTexts } from '@/shell/languages/popupTexts'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { showActions } from '@/ui/modal/showActions'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { actionsOf, groupOf, isOfGroup, type DocumentRights } from './documentActions'
import { subjects } from '@/shell/subjects'
import { jumpToParent } from './parentLinks'

type Rights = Omit<DocumentRights, 'allowStatistics' | 'showTopButtonBar'>

function show(document: DocumentMetadata, rights: DocumentRights, clickEvent?: Event) {
  // An action that fails has told the user.
  showActions(document.filename, actionsOf(document, rights), clickEvent).catch(() => undefined)
}

function confirmAndDelete(document: DocumentMetadata) {
  ZvPopupService.removeFlickeringOnIos(async () => {
    const isConfirmed = await ZvPopupService.confirmDeletion(...popupTexts('messages.popup', 'delete_document'))
    if (isConfirmed) await ZvDocumentCacheService.deleteDocument(groupOf(document), document).catch(() => undefined) // told there
  })
}

/** For hosts that know what their user may do. */
function showDocumentActionSheet(document: DocumentMetadata, rights: Rights, clickEvent?: Event) {
  // Untyped documents, events and articles can have statistics; a type such as 'dispatch_mapping'
  // gets none, whatever the host passes.
  const allowStatistics = isOfGroup(document) || document.type === 'article'
  show(document, { ...rights, allowStatistics, showTopButtonBar: isOfGroup(document) }, clickEvent)
}

/** Shows the actions of a document; works out by itself what the user may do. */
function showGenericDocumentActionSheet(
  document: DocumentMetadata,
  { withJump, allowStatistics }: { withJump?: boolean; allowStatistics?: boolean } = {},
  clickEvent?: Event,
) {
  const rights: DocumentRights = { onJump: withJump ? jumpToParent : undefined }
  if (document.type === 'article') return show(document, { ...rights, allowStatistics }, clickEvent)

  const groupId = document.firstLevelKey || document.groupId || ''
  const group = isOfGroup(document) && subjects.group?.find(groupId)
  // Without a held group nobody knows who owns it or who its members are, so just the jump and the
  // file actions remain.
  if (!group) return show(document, rights, clickEvent) // a hidden chat may not be held
  // Actions must change the record in the cache, while the clicked one, passed as shown, is the
  // one that gets opened or downloaded.
  const current = ZvDocumentCacheService.findDocument(groupId, document.galleryId) ?? document
  const { userIds, userGroupIds } = subjects.group!.membersOf(groupId)
  // Editing and deleting are allowed here in general; actionsOf still demands that the user owns
  // the group or uploaded the document.
  const groupRights: DocumentRights = {
    ...rights,
    shown: document,
    isOwner: group.isCurrentUserGroupOwner,
    allowStatistics,
    showTopButtonBar: !document.type,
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
  showDocumentActionSheet,
  showGenericDocumentActionSheet,
  jumpToParent,
}
