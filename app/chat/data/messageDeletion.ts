import * as attachedFiles from '@/document/upload/attachedFiles'
import * as keptFiles from '@/document/upload/keptFiles'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { unlessGone } from '@/shell/http/unlessGone'
import type { Id } from '@/shell/records'
import { noticeTexts } from '@/shell/languages/popupTexts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { MessagesDataService } from '@/group/data/MessagesDataService'
import type { CachedMessage } from './CachedMessage'
import * as deletedMessages from './deletedMessages'
import { stopFiles } from './fileSending'
import { isUnconfirmed } from './messageRules'
import * as messageLoading from './messageLoading'
import * as messageStore from './messageStore'
import { sendingEnded } from './orderedSending'
import * as ownMessages from './ownMessages'
import { unsentMessages } from './unsentMessages'

/** What came along with it can be on the server already. */
function dropUnsent(groupId: Id, message: CachedMessage) {
  const files = message.addedDocuments ?? []
  for (const file of files) if (file.keptAs) attachedFiles.withdraw(file, { groupId })
  void keptFiles.dropForgotten()
  messageStore.removeMessage(groupId, message.id)
}

/** Fails for whoever has lost the chat. */
const loadNewest = (groupId: Id) => MessagesDataService.listNew(groupId, 1)

async function tellFailure(groupId: Id, message: CachedMessage, error: unknown) {
  zvRemoteLogger.error('MessagesCacheService: Error occurred deleting message', error)
  ownMessages.enter(message, 'RECEIVED')
  async function mayStillDelete() {
    await loadNewest(groupId)
    return message.userId === UserService.getUserId() || UserService.isGroupOwner(groupId)
  }
  if (await tellIfImpossible(error, mayStillDelete, NOTHING_WRITTEN)) return
  void NotificationFactory.error(...noticeTexts('messages.notification', 'delete_message_error'))
}

/** Deletes a message, on the server too if it is there. */
export async function deleteMessage(groupId: Id, { id }: CachedMessage) {
  const message = messageStore.listOf(groupId).find((other) => other.id === id)
  if (!message) return
  const isLost = message.isCutOff && isUnconfirmed(message) && ZvUpdateService.isOnline()
  if (message.state?.state === 'error' && !isLost) {
    unsentMessages.remove(message)
    return dropUnsent(groupId, message)
  }
  if (message.state?.state === 'deleting') return
  const isOver = watchSession()
  ownMessages.enter(message, 'DELETING')
  if (isUnconfirmed(message)) {
    unsentMessages.remove(message)
    stopFiles(message)
    await sendingEnded(groupId, message) // it had failed, and is on its way again since its writer was asked
    if (isLost) await messageLoading.upToDate(groupId) // the server can have it: only the answer was lost
    if (isOver()) return
    if (isUnconfirmed(message)) return dropUnsent(groupId, message)
  }
  try {
    // Back ends may refuse what somebody else has just deleted.
    await unlessGone(MessagesDataService.deleteMessage(groupId, message.id), () => loadNewest(groupId))
  } catch (error) {
    if (isOver() || deletedMessages.isDeleted(message.id)) return // only the answer was lost
    return void (await tellFailure(groupId, message, error))
  }
  if (!isOver()) deletedMessages.tell(groupId, [message.id])
}
