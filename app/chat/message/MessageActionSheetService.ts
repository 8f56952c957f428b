/*
 * Puts together the actions a user gets for a text, a picture or a document in a chat, and asks
 * before anything is deleted. An entry that isn't allowed becomes false or undefined in its list,
 * and `showActions` leaves it out, so the rights can be read off the lists. Documents go to a
 * sheet of their own, which gets the rights and callbacks instead of a list. Each deletion here
 * ends in `confirmAndDelete`, also that of a lost file, which needs no sheet before it.
 */
import { DocumentActionSheetDownloadAndMoreService } from '@/document/list/DocumentActionSheetDownloadAndMoreService'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { saveToGallery, sheetPreview } from '@/document/image/pictureActions'
import { showActions, type SheetAction } from '@/ui/modal/showActions'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { shortened } from '@/ui/utilities/shortened'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { Config } from '@/shell/config'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t, type TextKey } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage } from '../data/CachedMessage'
import { MessagesCacheService } from '../data/MessagesCacheService'

/**
 * Counted in characters, without the dots: a text of 100 stays whole, one of 101 keeps its first
 * 100 and gets "..." after them.
 */
const LONGEST_TITLE = 100

const action = (key: TextKey, icon: SheetAction['icon'], run: SheetAction['run']): SheetAction => ({
  text: t(key),
  icon,
  run,
})

const isOwn = ({ userId }: CachedMessage) => userId === UserService.getUserId()
/**
 * The flag can be missing; the sheet for documents gets a plain true or false.
 */
const isOwner = ({ isCurrentUserGroupOwner }: GroupWrapper) => Boolean(isCurrentUserGroupOwner)

/**
 * `kind` only chooses the words of the question: whatever it is, the whole message is deleted.
 */
const confirmAndDelete = (
  kind: 'message' | 'image' | 'document' | 'lost_file',
  { group }: GroupWrapper,
  message: CachedMessage,
) =>
  ZvPopupService.removeFlickeringOnIos(async () => {
    const isConfirmed = await ZvPopupService.confirmDeletion(...popupTexts('messages.popup', `delete_${kind}`))
    // Whoever declines leaves the message as it was.
    if (isConfirmed) await MessagesCacheService.deleteMessage(group.id, message)
  })

/**
 * `kind` goes into the button's text and on into the question, so both speak of the same thing.
 */
const deletion = (kind: 'message' | 'image', group: GroupWrapper, message: CachedMessage): SheetAction => ({
  text: t(`messages.asbutton.delete_${kind}`),
  icon: 'delete',
  isNegative: true,
  run: () => confirmAndDelete(kind, group, message),
})

/**
 * Without a callback this is undefined, and the sheet has no entry for quoting.
 */
const quote = (onQuote?: () => void) => onQuote && action('messages.asbutton.quote', 'quote', onQuote)

/** Also for recordings and deleted documents, which are named by `text`. */
function showTextMessageActionSheet(
  group: GroupWrapper,
  message: CachedMessage,
  text: string,
  canBeCopied: boolean,
  onQuote?: () => void,
  event?: Event,
) {
  // In a chat everybody is an owner, so there people only delete what is theirs.
  const canDelete = isOwn(message) || (isOwner(group) && !group.group.rapid)
  // The entries stand in the order of the buttons. A member who isn't the owner gets quote and
  // copy for the text of another, and deletion as well for their own.
  void showActions(
    shortened(text, LONGEST_TITLE, '...'),
    [
      !message.systemMessage && quote(onQuote),
      canBeCopied && action('messages.asbutton.copy_text', 'copySmall', () => ZvUtilsService.copyTextToClipboard(text)),
      canDelete && deletion('message', group, message),
    ],
    event,
  )
}

/**
 * Unlike with texts, `rapid` isn't looked at here: an owner can delete the pictures of others in a
 * chat too.
 */
function showImageMessageActionSheet(group: GroupWrapper, message: CachedMessage, onQuote?: () => void, event?: Event) {
  // Taken out into a constant so that the check for undefined still holds inside the callbacks,
  // which run later.
  const { imageUrl } = message
  void showActions(
    imageUrl === undefined ? t('common.label.image') : () => sheetPreview(imageUrl),
    [
      quote(onQuote),
      !Config.IsBuildTargetBrowser &&
        imageUrl !== undefined &&
        action('common.imageupload.asbutton.save_photo', 'downloadSmall', () => saveToGallery(imageUrl)),
      (isOwn(message) || isOwner(group)) && deletion('image', group, message),
    ],
    event,
  )
}

function showDocumentMessageActionSheet(
  group: GroupWrapper,
  message: CachedMessage,
  onQuote?: () => void,
  event?: Event,
) {
  // The content of such a message is the key of its document. When the cache doesn't have it, no
  // sheet opens.
  const document = ZvDocumentCacheService.findDocument(group.group.id, message.content)
  if (!document) return
  DocumentActionSheetDownloadAndMoreService.showDocumentActionSheet(
    document,
    {
      isOwner: isOwner(group),
      isEditable: true,
      isDeletable: true,
      // Deletes the message that carries the document, after the question for documents.
      onDelete: () => confirmAndDelete('document', group, message),
      memberUserIds: GroupCacheService.getAllMemberUserIdsFlatted(group.group),
      memberUserGroupIds: GroupCacheService.getAllMemberUserGroupIdsFlatted(group.group),
      onQuote,
    },
    event,
  )
}

/** The action sheets of messages, with what the user may do. */
export const MessageActionSheetService = {
  showTextMessageActionSheet,
  showImageMessageActionSheet,
  showDocumentMessageActionSheet,
  /** A file that was picked in a browser is gone after a reload, and its message can't be sent any more. */
  offerDeletionOfLostFile: (group: GroupWrapper, message: CachedMessage) =>
    confirmAndDelete('lost_file', group, message),
}
