import { extend } from 'quasar'
import { toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { MessagesDataService, type MessagePage } from '@/group/data/MessagesDataService'
import type { CachedMessage } from './CachedMessage'
import { messageDisplay } from './messageDisplay'
import { messageReceipt } from './messageReceipt'
import { sortByDate } from './messageRules'

/** Pages around a search hit. They are shown, but not kept. */
const page =
  (name: string, ask: (groupId: Id, fetchSize: number, messageId: Id) => Promise<MessagePage>) =>
  async (groupId: Id, messageId: Id, fetchSize: number): Promise<CachedMessage[]> => {
    try {
      const { messages } = await ask(groupId, fetchSize, messageId)
      const shown = sortByDate(messageReceipt.visible(groupId, messages))
      for (const message of shown) messageDisplay.initMessage(groupId, message)
      return shown
    } catch (error) {
      zvRemoteLogger.error(`MessagesCacheService: ${name}() - Error loading messages: `, error)
      throw error
    }
  }

/** Gives a copy of the message in another language. */
async function translateMessage(groupId: Id, message: CachedMessage, isoCode639_1: string): Promise<CachedMessage> {
  try {
    const translated = await MessagesDataService.translateMessage(groupId, message.id, isoCode639_1)
    const copy = extend<CachedMessage>(true, {}, toRaw(message), translated)
    copy.smallProfile = message.smallProfile
    return copy
  } catch (error) {
    zvRemoteLogger.error('MessagesCacheService: translateMessage() - Error translating message', error)
    throw error
  }
}

export const messageSearch = {
  loadFulltextSearchSurroundMessages: page('loadFulltextSearchSurroundMessages', (...args) =>
    MessagesDataService.listSurround(...args),
  ),
  loadFulltextSearchOldMessages: page('loadFulltextSearchOldMessages', (...args) =>
    MessagesDataService.listOld(...args),
  ),
  loadFulltextSearchNextMessages: page('loadFulltextSearchNextMessages', (...args) =>
    MessagesDataService.listNext(...args),
  ),
  translateMessage,
}
