import { extend } from 'quasar'
import { toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import { MessagesDataService } from '@/group/data/MessagesDataService'
import type { CachedMessage } from './CachedMessage'
import * as messageDisplay from './messageDisplay'
import * as messageReceipt from './messageReceipt'
import { sortByDate } from './messageRules'

/** A page around a search hit, or before or after one of its messages. It is shown, but not kept. */
export async function loadPage(
  call: 'listSurround' | 'listOld' | 'listNext',
  groupId: Id,
  messageId: Id,
  fetchSize: number,
) {
  try {
    const answer = await sameSession(MessagesDataService[call](groupId, fetchSize, messageId))
    const all = sortByDate(answer.messages as CachedMessage[])
    const messages = messageReceipt.visible(groupId, all)
    for (const message of messages) messageDisplay.initMessage(groupId, message)
    return {
      /** Those that are shown, the oldest first. */
      messages,
      /** All of them: hidden ones count when it's a question of whether there are more, and from where to go on. */
      ids: all.map(({ id }) => id),
    }
  } catch (error) {
    // At the first page the dialog says so itself.
    reportFailure(error, `MessagesCacheService: Error at ${call}`, { tell: call !== 'listSurround' })
    throw error
  }
}

/** Gives a copy of the message in another language. */
export async function translateMessage(
  groupId: Id,
  message: CachedMessage,
  isoCode639_1: string,
): Promise<CachedMessage> {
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
