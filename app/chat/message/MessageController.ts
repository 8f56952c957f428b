/*
 * Derives from the props of one message who wrote it and what the user may do with it, and gives
 * its component the handlers for taps. The computed values read `props` anew, so they follow when
 * the message or its group changes; `props` must therefore stay the reactive object. The handlers
 * check these values when they are called and do nothing when something they need is missing.
 * Quoting goes out through `quote`, the rest through the services for sheets, pictures, events and
 * sending.
 */
import { computed } from 'vue'
import { DocumentActionSheetDownloadAndMoreService } from '@/document/list/DocumentActionSheetDownloadAndMoreService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Id } from '@/shell/records'
import { useUser } from '@/user/data/useUser'
import { vibrateShort } from '@/device/haptics'
import { softKeyboard } from '@/ui/keyboard/softKeyboard'
import { subjects, userServices } from '@/shell/subjects'
import { UserService } from '@/shell/session/UserService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { openProfile } from '@/user/openProfile'
import type { CachedMessage } from '../data/CachedMessage'
import { isUnconfirmed } from '../data/messageRules'
import { MessagesCacheService } from '../data/MessagesCacheService'
import { showChatPicture } from './chatPictures'
import { copiedText } from './copiedText'
import { showMessageActionSheet } from './messageActions'
import { MessageActionSheetService } from './MessageActionSheetService'
import { messageTime } from './messageTime'

export interface MessageProps {
  message: CachedMessage
  /** Without one, as in search results, nothing can be done with the message's files. */
  groupWrapper?: GroupWrapper
  /** It can't be translated either, and leads to nobody's profile. */
  readOnly?: boolean
  /** The message can be quoted. */
  quoteMessageActive?: boolean
  /** The message before is by the same person and stands together with this one; so does the one after. */
  continues?: boolean
  isFollowed?: boolean
  hidesTime?: boolean
}

/** What can be done with one message of a chat. */
export function useMessageController(props: MessageProps, quote: (message: CachedMessage) => void) {
  const groupId = computed(() => props.groupWrapper?.group.id)
  // A line of the system belongs to whoever set it off. That id can be missing, and then no
  // profile opens.
  const authorId = computed(() => {
    const { systemMessage, triggeringUserId, userId } = props.message
    return systemMessage ? triggeringUserId : userId
  })
  // Gets the computed value itself, not the id of this moment, so that a change of the author can
  // be followed.
  const user = useUser(authorId)
  // As long as there is no user record, the profile that came with the message has to do.
  const author = computed(() => user.value?.smallProfile ?? props.message.smallProfile)
  // A line of the system is nobody's own, even when it carries the user's id.
  const isOwn = computed(() => !props.message.systemMessage && props.message.userId === UserService.getUserId())
  const canBeQuoted = computed(
    () => Boolean(props.quoteMessageActive) && !props.message.systemMessage && !isUnconfirmed(props.message),
  )
  /** Pictures without words leave nothing to those who can neither answer nor delete them. */
  const hasActions = computed(() => {
    // For the plain text of another, in a group the user doesn't own and without quoting, the
    // words decide: "<p>Hi</p>" has an action, "<p></p>" has none. `copiedText` comes last because
    // it has to work through the markup, which the cheaper checks often spare.
    const { messageType, content } = props.message
    const isOwner = props.groupWrapper?.isCurrentUserGroupOwner
    return canBeQuoted.value || isOwn.value || isOwner || messageType !== 'TEXT' || Boolean(copiedText(content))
  })

  /** Tells the controls of this message from those of all others. */
  const origin = computed(() => {
    // With Infinity in place of the present, the label doesn't depend on when it is computed.
    const time = messageTime(props.message, Infinity)
    return author.value ? `${author.value.userDisplayName}, ${time}` : time
  })

  function quoteMessage() {
    // Checked before the vibration, so nobody feels an answer to a gesture that does nothing.
    if (!canBeQuoted.value) return
    vibrateShort()
    quote(props.message)
  }

  return {
    groupId,
    author,
    isOwn,
    canBeQuoted,
    hasActions,
    origin,
    quoteMessage,

    showMessageActionSheet(event?: Event) {
      // Without actions the sheet would open empty.
      if (props.readOnly || !props.groupWrapper || !hasActions.value) return
      const onQuote = canBeQuoted.value ? () => quote(props.message) : undefined
      // Calls the imported function: inside a method its own name isn't in scope, so this doesn't
      // call itself.
      showMessageActionSheet(props.groupWrapper, props.message, onQuote, event)
    },
    openUserProfileModal() {
      if (props.readOnly || softKeyboard.isOpen || !authorId.value) return
      void openProfile(authorId.value)
    },
    async showEvent(eventId: Id) {
      // The services have to be started before `subjects.event` is read. The group is looked up
      // after the wait, so the one that is current by then counts.
      await userServices.started
      if (groupId.value) await subjects.event?.loadAndShow(groupId.value, eventId)
    },
    openPicture(galleryId: Id, thumbnail?: HTMLElement) {
      if (groupId.value) void showChatPicture(groupId.value, galleryId, thumbnail)
    },
    showGenericDocumentActionSheet(document: DocumentMetadata, event?: Event) {
      // Also works without a group, only then without statistics.
      const allowStatistics = Boolean(props.groupWrapper?.isCurrentUserGroupOwner)
      DocumentActionSheetDownloadAndMoreService.showGenericDocumentActionSheet(document, { allowStatistics }, event)
    },
    async retrySendMessage() {
      // Both are taken before the wait: if the component gets another message meanwhile, the one
      // that was tapped is still the one sent or deleted.
      const { message, groupWrapper } = props
      // What can't be sent again is offered for deletion instead, which needs the group.
      if (await MessagesCacheService.canBeSentAgain(message)) await MessagesCacheService.retrySendMessage(message)
      else if (groupWrapper) MessageActionSheetService.offerDeletionOfLostFile(groupWrapper, message)
    },
    reloadDocumentMetaData: () => void (groupId.value && MessagesCacheService.clearAndInit(groupId.value)),
  }
}
