import { extend } from 'quasar'
import { toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import { MessagesDataService, type MessagePage } from '@/group/data/MessagesDataService'
import type { CachedMessage } from './CachedMessage'
import { messageDisplay } from './messageDisplay'
import { messageReceipt } from './messageReceipt'
import { sortByDate } from './messageRules'

/** Messages around a search hit. */
export interface MessagesAround {
  /** Those that are shown, the oldest first. */
  messages: CachedMessage[]
  /**
   * All that the server has sent, in the same order: hidden ones count when it's a question of whether there are more, and
   * from where to go on.
   */
  ids: Id[]
}

/** Pages around a search hit. They are shown, but not kept. `tell`: a failure is told, since nothing else shows it. */
const page =
  (name: string, ask: (groupId: Id, fetchSize: number, messageId: Id) => Promise<MessagePage>, tell = false) =>
  async (groupId: Id, messageId: Id, fetchSize: number): Promise<MessagesAround> => {
    try {
      const answer = await sameSession(ask(groupId, fetchSize, messageId))
      const all = sortByDate(answer.messages as CachedMessage[])
      const messages = messageReceipt.visible(groupId, all)
      for (const message of messages) messageDisplay.initMessage(groupId, message)
      return { messages, ids: all.map(({ id }) => id) }
    } catch (error) {
      reportFailure(error, `MessagesCacheService: ${name}() - Error loading messages: `, { tell })
      throw error
    }
  }

/** Gives a copy of the message in another language. */
async function translateMessage(groupId: Id, message: CachedMessage, isoCode639_1: string): Promise<CachedMessage> {
  try {
    const translated = await MessagesDataService.translateMessage(groupId, message.id, isoCode639_1)
    const copy = extend<CachedMessage>(true, {}, toRaw(message), translated)
    copy.smallProfile = message.smallProfile
    copy.languageScore = { isoCode639_1 }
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
  loadFulltextSearchOldMessages: page(
    'loadFulltextSearchOldMessages',
    (...args) => MessagesDataService.listOld(...args),
    true,
  ),
  loadFulltextSearchNextMessages: page(
    'loadFulltextSearchNextMessages',
    (...args) => MessagesDataService.listNext(...args),
    true,
  ),
  translateMessage,
}
