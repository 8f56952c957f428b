import { keptFiles } from '@/document/upload/keptFiles'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { MessagesDataService } from '@/group/data/MessagesDataService'
import type { CachedMessage } from './CachedMessage'
import { deletedMessages } from './deletedMessages'
import { isUnconfirmed } from './messageRules'
import { messageStore } from './messageStore'
import { sendingEnded } from './orderedSending'
import { ownMessages } from './ownMessages'
import { unsentMessages } from './unsentMessages'

/** Deletes a message, on the server too if it is there. */
export async function deleteMessage(groupId: Id, { id }: CachedMessage) {
  const message = messageStore.listOf(groupId).find((other) => other.id === id)
  if (!message) return
  if (message.state?.state === 'error') {
    unsentMessages.remove(message)
    void keptFiles.dropForgotten()
    return messageStore.removeMessage(groupId, message.id)
  }
  if (message.state?.state === 'deleting') return
  const isOver = watchSession()
  ownMessages.enter(message, 'DELETING')
  if (isUnconfirmed(message)) {
    unsentMessages.remove(message)
    await sendingEnded(groupId, message) // it had failed, and is on its way again since its writer was asked
    if (isOver()) return
    if (isUnconfirmed(message)) return messageStore.removeMessage(groupId, message.id)
  }
  try {
    await MessagesDataService.deleteMessage(groupId, message.id)
  } catch (error) {
    if (isOver() || deletedMessages.isDeleted(message.id)) return // only the answer was lost
    zvRemoteLogger.error('MessagesCacheService: Error occurred deleting message', error)
    ownMessages.enter(message, 'RECEIVED')
    return void NotificationFactory.error(
      t('messages.notification.body.delete_message_error'),
      t('messages.notification.title.delete_message_error'),
    )
  }
  if (!isOver()) deletedMessages.tell(groupId, [message.id])
}
