/*
 * Joins the open group, the message caches and the view's life cycle into the state of one chat
 * screen. Entering and leaving the view tell the cache whether messages are being looked at; once
 * the caches have caught up with the shown group, its messages are marked and its badge is reset.
 * Sending goes through `MessagesCacheService`, for typed text as well as for the file from the
 * important message dialog.
 */
import { computed, onMounted, onScopeDispose, shallowRef, watch } from 'vue'
import { softKeyboard } from '../../../common/directives/softKeyboard'
import { MimeTypeService } from '../../../common/documents/MimeTypeService'
import type { DocumentMetadata } from '../../../common/documents/DocumentMetadata'
import { NotificationFactory } from '../../../common/modal/NotificationFactory'
import { ZvModalService, type ShowDialog } from '../../../common/modal/ZvModalService'
import { RichTextEditorService } from '../../../common/rich-text-editor/RichTextEditorService'
import { ZvUtilsService } from '../../../common/utilities/ZvUtilsService'
import { useViewEvents } from '../../../shell/viewEvents'
import { ZvUpdateService } from '../../../shell/update/ZvUpdateService'
import { BadgeCacheService } from '../../badge/BadgeCacheService'
import { useShownGroup } from '../shownGroup'
import type { CachedMessage } from './data/CachedMessage'
import { MessagesCacheService } from './data/MessagesCacheService'
import { messageStore } from './data/messageStore'

/** The chat of the open group: what is read, quoted and sent there. `scrollToBottom` shows the newest message. */
export function useMessagesController(scrollToBottom: () => unknown) {
  const groupWrapper = useShownGroup()
  const groupId = computed(() => groupWrapper.value?.group.id)
  const isViewActive = shallowRef(false)
  /** Counts how often a chat was opened: each time it is shown anew, from its newest messages on. */
  const opening = shallowRef(0)
  /** The caches follow a change of the group a moment later, and tell nobody. */
  const cachesFollowed = shallowRef(0)
  const quoteMessage = shallowRef<CachedMessage>()

  // Counts only when the group turns active; turning inactive leaves the number alone. A group
  // that is active from the start isn't counted, so the number can still be 0 while a chat is
  // shown.
  watch(
    () => groupWrapper.value?.active,
    (isActive) => isActive && opening.value++,
  )
  // A quote belongs to the chat it was taken from and must not go along into another.
  watch(groupId, () => (quoteMessage.value = undefined))

  const followed = () => void cachesFollowed.value++
  ZvUpdateService.onChangeGroup('messages-controller', followed, true)
  onMounted(() => setTimeout(followed)) // this screen may have come after them

  /** The user sees the messages, so none of them is new any more. */
  const isSeen = computed(() => {
    // Reading the counter ties this value to it. The caches aren't reactive, so without this line
    // the result would stay as first computed after they have moved on.
    void cachesFollowed.value
    // During a change of group the store can still hold the previous one; its messages must not
    // make the new group count as read.
    if (!isViewActive.value || messageStore.activeId() !== groupId.value) return false
    return /loaded|refreshing/.test(MessagesCacheService.getMessagesLoadingStatus() ?? '')
  })
  // The group is watched too, because `isSeen` can be true before and after a change of group, and
  // the new group has to be marked as well.
  watch([isSeen, groupId], ([seen]) => {
    if (!seen || !groupWrapper.value) return
    MessagesCacheService.markFirstNewMessage(groupWrapper.value, true)
    BadgeCacheService.resetBadgeMessageNew(groupWrapper.value)
  })

  function leave() {
    // Both leaving the view and disposing of the screen end up here, often one after the other;
    // the second call finds the view inactive and does nothing.
    if (!isViewActive.value) return
    isViewActive.value = false
    MessagesCacheService.setMessageViewInactive()
    if (groupWrapper.value) BadgeCacheService.resetBadgeMessageNew(groupWrapper.value, true)
    // Taking the focus from the input closes the keyboard, which would otherwise stay open over
    // the next screen.
    if (softKeyboard.isOpen) (document.activeElement as HTMLElement | null)?.blur()
  }
  useViewEvents({
    entered() {
      isViewActive.value = true
      MessagesCacheService.setMessageViewActive()
    },
    left: leave,
  })
  onScopeDispose(leave)
  ZvUtilsService.pauseAllVideosOnLeave()

  const createMessageDeactivated = computed(() => {
    const { oneToOneAndMemberDeactivated, isCurrentUserGroupOwner, isCurrentUserGroupAuthor, group } =
      groupWrapper.value ?? {}
    // Owners and authors may write in any case, others unless the group reserves writing for its
    // owners. Without an open group the option is undefined, so writing isn't blocked.
    const mayWrite = isCurrentUserGroupOwner || isCurrentUserGroupAuthor || !group?.options?.messageCreateByOwnerOnly
    return Boolean(oneToOneAndMemberDeactivated) || !mayWrite
  })

  function onSendMessage(
    messageContent: string,
    quoted: CachedMessage | undefined,
    addedDocuments: DocumentMetadata[] | undefined,
    successCallback: () => void,
  ) {
    // Nobody waits for the server: the callback and the scrolling follow at once, whatever becomes
    // of the message.
    void MessagesCacheService.sendTextMessage(messageContent, quoted, addedDocuments)
    successCallback()
    void scrollToBottom()
  }

  /** The dialog makes a PDF file of what is written there. */
  async function onWriteImportantMessage() {
    const { showImportantMessageDialog: show } = ZvModalService as {
      showImportantMessageDialog?: ShowDialog<object, File>
    }
    // The dialog is optional in the type, so a missing one leads to a notice instead of a failing
    // call.
    if (!show) return NotificationFactory.comingSoon()
    try {
      const file = await show({ modalId: 'modal-important-message-dialog' })
      // Closing the dialog without a file sends nothing and isn't an error.
      if (!file) return
      const fileInfo = MimeTypeService.lookupFileInfo(file.name)
      const upload = { fileInfo, file, isBrowserDocument: true, isImportantMessage: true }
      await MessagesCacheService.sendDocumentMessage(fileInfo, file, upload, true, false)
    } catch {
      NotificationFactory.unexpectedError()
    }
  }

  return {
    groupWrapper,
    opening,
    quoteMessage,
    createMessageDeactivated,
    contentAreaClicked: RichTextEditorService.areaOutsideEditorClicked,
    onSendMessage,
    onWriteImportantMessage,
    onRemoveQuoteMessage: () => void (quoteMessage.value = undefined),
  }
}
