import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { closeSoftKeyboard } from '@/ui/keyboard/softKeyboard'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { RichTextEditorService } from '@/document/editor/RichTextEditorService'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { useViewEvents } from '@/shell/useViewEvents'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { mayWrite } from '@/group/mayWrite'
import { isGroupOnScreen, useShownGroup } from '@/group/useShownGroup'
import type { CachedMessage } from './data/CachedMessage'
import { MessagesCacheService } from './data/MessagesCacheService'
import * as messageGaps from './data/messageGaps'
import * as messageMarker from './data/messageMarker'
import * as messageStore from './data/messageStore'
import { reportFailure } from '@/ui/modal/reportFailure'

/** The chat of the open group: what is read, quoted and sent there. `scrollToBottom` shows the newest message. */
export function useMessagesController(scrollToBottom: () => unknown) {
  const groupWrapper = useShownGroup()
  const groupId = computed(() => groupWrapper.value?.group.id)
  const isViewActive = shallowRef(false)
  /** Counts how often a chat was opened: each time it is shown anew. */
  const opening = shallowRef(1)
  const quoteMessage = shallowRef<CachedMessage>()

  watch(
    () => groupWrapper.value?.active && isGroupOnScreen(),
    (isActive) => isActive && opening.value++,
  )
  watch(groupId, () => (quoteMessage.value = undefined))

  /** The user sees every message, also what came since the last visit, so that none of them is new any more. */
  const isAllSeen = computed(() => {
    if (!isViewActive.value || !groupWrapper.value?.active || messageStore.activeId() !== groupId.value) return false
    const isLoaded = /loaded|refreshing/.test(MessagesCacheService.getMessagesLoadingStatus() ?? '')
    return isLoaded && !messageGaps.of(groupId.value!) && !ModalPresenterService.isModalDialogOpen()
  })
  let seenOpening = 0
  watch([isAllSeen, groupId], ([seen]) => {
    if (!seen) return
    // After a lost line only badges that are there are reset: the next count can hold what comes when the user has
    // left.
    if (seenOpening !== opening.value || groupWrapper.value?.badges?.messageSum)
      BadgeCacheService.resetBadgeMessageNew(groupWrapper.value)
    seenOpening = opening.value
  })

  function leave() {
    if (!isViewActive.value) return
    isViewActive.value = false
    MessagesCacheService.setMessageViewInactive()
    if (groupWrapper.value && messageMarker.isAllInSight(groupWrapper.value))
      BadgeCacheService.resetBadgeMessageNew(groupWrapper.value, true)
    closeSoftKeyboard()
  }
  useViewEvents({
    entered() {
      // From another tab, too, people come back for what has come since.
      if (groupId.value && messageMarker.hasNews(groupId.value) && seenOpening === opening.value) opening.value++
      isViewActive.value = true
      MessagesCacheService.setMessageViewActive()
    },
    left: leave,
  })
  onScopeDispose(leave)
  ZvUtilsService.pauseAllVideosOnLeave()

  const createMessageDeactivated = computed(() => Boolean(groupWrapper.value) && !mayWrite(groupWrapper.value!))

  function onSendMessage(
    messageContent: string,
    quoted: CachedMessage | undefined,
    addedDocuments: DocumentMetadata[] | undefined,
    successCallback: () => void,
    writtenIn: GroupWrapper | undefined,
    cmId: string | undefined,
  ) {
    void MessagesCacheService.sendTextMessage(messageContent, quoted, addedDocuments, writtenIn, cmId)
    successCallback()
    if (writtenIn?.group.id === groupId.value) void scrollToBottom()
  }

  /** The dialog makes a PDF file of what is written there. */
  async function onWriteImportantMessage() {
    const writtenIn = groupWrapper.value // another chat can be open when the dialog closes
    if (!writtenIn) return
    try {
      const file = await ZvModalService.showImportantMessageDialog({ groupId: writtenIn.group.id })
      if (!file) return
      const fileInfo = MimeTypeService.lookupFileInfo(file.name, file.name) // no path: a subject can hold a slash
      const sent = MessagesCacheService.sendDocumentMessage(fileInfo, file, true, false, writtenIn)
      if (writtenIn.group.id === groupId.value) void scrollToBottom()
      await sent
    } catch (error) {
      reportFailure(error, 'MessagesController: Error sending an important message', { tell: true })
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
  }
}
