/*
 * Decides which entries the action sheet of a document has and what each one runs. actionsOf
 * combines the rights from the caller with the document's own state and the signed-in user; an
 * entry appears when all its conditions hold. Nothing runs while the list is built: each entry
 * keeps a closure over the document, which later calls the cache service, a dialog or a handler
 * from the rights.
 */
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import type { SheetAction } from '@/ui/modal/showActions'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { Id } from '@/shell/records'
import { StatisticUserDialogService } from '@/user/statistic/StatisticUserDialogService'
import { subjects } from '@/shell/subjects'
import { jumpText } from './parentLinks'
import { openDialog } from '@/ui/modal/openDialog'

type Handler = (document: DocumentMetadata) => unknown

/** What one person may do with one document. A handler that isn't given leaves its action out. */
export interface DocumentRights {
  /** The record on screen, where it isn't the one that the actions change: it shows how the opening goes. */
  shown?: DocumentMetadata
  /** Whether the user owns the group, post or form. */
  isOwner?: boolean
  forPublicArea?: boolean
  /**
   * This and the next two don't suffice alone: the user must also own the place or have uploaded
   * the document.
   */
  isEditable?: boolean
  isDeletable?: boolean
  allowStatistics?: boolean
  /** Lets the list of readers also show those who haven't opened the document. */
  showTopButtonBar?: boolean
  /**
   * Everybody who could have opened the document; the statistics dialog gets them beside the
   * actual readers.
   */
  memberUserIds?: Id[]
  memberUserGroupIds?: Id[]
  onDelete?: Handler
  onJump?: Handler
  onQuote?: Handler
}

const PDF = 'application/pdf'

function fileActions(document: DocumentMetadata, { forPublicArea }: DocumentRights): SheetAction[] {
  // Devices get a single entry that opens the file; download exists in browsers alone.
  if (!Config.IsBuildTargetBrowser) {
    const text = t(Config.OS.isAndroid ? 'documents.asbutton.open_file_in' : 'documents.asbutton.open_file')
    return [{ text, icon: 'eye', run: () => ZvDocumentCacheService.openFileInDevice(document, forPublicArea) }]
  }
  const download: SheetAction = {
    text: t('documents.asbutton.download_file'),
    icon: 'downloadSmall',
    run: () => ZvDocumentCacheService.saveFileInBrowser(document, forPublicArea),
  }
  // In a browser a PDF can be opened as well as saved, with opening first; a text/plain file gets
  // the download alone.
  if (document.mimeType !== PDF) return [download]
  const open: SheetAction = {
    text: t('documents.asbutton.open_file'),
    icon: 'eye',
    run: () => ZvDocumentCacheService.openFileInBrowser(document, forPublicArea),
  }
  return [open, download]
}

/** Posts and events keep the details of their documents themselves. */
const isOfChat = ({ type }: DocumentMetadata) => type !== 'event' && type !== 'article'

/**
 * An empty or missing type means a plain document of a group. Articles are of no group here,
 * though they have statistics.
 */
export const isOfGroup = ({ type }: DocumentMetadata) => !type || type === 'event'

/**
 * The assertion hides that both keys can be missing; editDetails therefore checks the result
 * before it looks for a group.
 */
export const groupOf = ({ groupId, firstLevelKey }: DocumentMetadata) => (groupId || firstLevelKey)!

async function editDetails(document: DocumentMetadata, { isOwner }: DocumentRights) {
  const groupId = groupOf(document)
  const dialog = ZvModalService.showDocumentUploadDetails({
    documentMetaData: document,
    optionalGroupName: isOfGroup(document) && groupId ? subjects.group?.find(groupId)?.displayName : undefined,
    showImportantFlag: isOwner && isOfChat(document),
  })
  await openDialog(dialog)
}

function showStatistic(document: DocumentMetadata, rights: DocumentRights) {
  const { galleryId } = document
  const groupId = groupOf(document)
  // Takes the state first and the user later, so that put(true) and put(false) can serve as the
  // dialog's two handlers.
  const put = (read: boolean) => (userId: Id) =>
    ZvDocumentCacheService.putDocumentOfAnotherUserAsReadOrUnread(groupId, galleryId, userId, read)
  StatisticUserDialogService.showUsers({
    users: document.reads ?? [],
    headerTranslationKey: 'statistics.label.opened_by',
    about: document.filename,
    doneTranslationKey: 'common.label.opened',
    notDoneTranslationKey: 'common.label.not_opened',
    notDoneYetTranslationKey: 'statistics.label.not_opened_yet_by',
    showTopButtonBar: Boolean(rights.showTopButtonBar),
    allowOverwriteReads: Boolean(rights.isOwner) && isOfChat(document),
    async refresh() {
      // Untyped documents are in the group cache, which is brought up to date for this id before
      // the newest record is loaded.
      if (!document.type) await ZvDocumentCacheService.refreshAllDocuments(false, galleryId)
      // Writes the loaded fields into the same object instead of replacing it, so whoever holds
      // this record sees the new readers, too.
      return Object.assign(document, await ZvDocumentCacheService.loadNewest(document)).reads
    },
    putAsRead: put(true),
    putAsUnread: put(false),
    optionalAllUserIds: rights.memberUserIds,
    optionalAllUserGroupIds: rights.memberUserGroupIds,
  })
}

/** What the action sheet of a document offers, in its order. */
export function actionsOf(document: DocumentMetadata, rights: DocumentRights): SheetAction[] {
  const { isOwner, isEditable, isDeletable, allowStatistics, onJump, onQuote, onDelete } = rights
  const { important, active, galleryId, uploadByUserId } = document
  // Without the Boolean check a missing uploader would equal a missing user id, and the document
  // would count as the user's own.
  const isMine = isOwner || (Boolean(uploadByUserId) && uploadByUserId === UserService.getUserId())
  // No text means no jump, even when a handler is given, as for a 'dispatch_mapping' document.
  const jump = onJump && jumpText(document)
  // Asks for the opposite of the state read when the sheet was built, which is also the state that
  // the entry's text was chosen by.
  const setActive = () => ZvDocumentCacheService.setActiveStateOfDocument(groupOf(document), galleryId, !active)

  // The order here is the order on screen. A condition that fails leaves false, undefined or an
  // empty text in its place, which the filter at the end takes out. An uploader who isn't the
  // owner gets no entry for setting an important document active or inactive.
  const actions: (SheetAction | false | undefined | '')[] = [
    jump && { text: jump, icon: 'next', run: () => onJump(document) },
    ...fileActions(rights.shown ?? document, rights),
    onQuote && { text: t('messages.asbutton.quote'), icon: 'quote', run: () => onQuote(document) },
    isEditable &&
      isMine && { text: t('documents.asbutton.edit_document'), icon: 'edit', run: () => editDetails(document, rights) },
    allowStatistics &&
      isMine && {
        text: t('documents.asbutton.show_document_statistic'),
        icon: 'statistic',
        run: () => showStatistic(document, rights),
      },
    important &&
      isOwner && {
        text: t(`documents.asbutton.set_document_${active ? 'inactive' : 'active'}`),
        icon: active ? 'cancel' : 'save',
        run: setActive,
      },
    isDeletable &&
      isMine &&
      onDelete && {
        text: t('messages.asbutton.delete_document'),
        icon: 'delete',
        isNegative: true,
        run: () => onDelete(document),
      },
  ]
  return actions.filter((action) => Boolean(action)) as SheetAction[]
}
