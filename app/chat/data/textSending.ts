import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { Id } from '@/shell/records'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { singleFlight } from '@/shell/singleFlight'
import { MessagesDataService, type NewMessage } from '@/group/data/MessagesDataService'
import type { ChatMessage } from '@/group/Group'
import type { CachedMessage } from './CachedMessage'
import { tellIfClosed } from './mayWrite'
import { filesToSend, isUnconfirmed, isWaiting } from './messageRules'
import { live } from './messageStore'
import { ownMessages } from './ownMessages'
import { unsentMessages } from './unsentMessages'

const RESEND_AFTER = 1000

const waitingTexts = (groupId: Id) =>
  unsentMessages
    .of(groupId)
    .filter((message) => message.messageType === 'TEXT' && isWaiting(message) && !filesToSend(message).length)

/** Sends the waiting texts of a chat one by one: everybody reads them in the order in which they were written. */
const sending = singleFlight(async (isOver, groupId: Id) => {
  for (let [next] = waitingTexts(groupId); next && !isOver(); [next] = waitingTexts(groupId))
    await post(groupId, next, isOver)
})

async function post(groupId: Id, message: CachedMessage, isOver: () => boolean) {
  try {
    const answer = await create(groupId, message, isOver)
    if (answer && !isOver()) ownMessages.confirm(groupId, message, answer, 'SENT')
  } catch (error) {
    if (ServerErrorService.endsSession(error)) return ownMessages.endedSession(message)
    // The echo can come although the answer is lost.
    if (isOver() || !isUnconfirmed(message)) return
    // The texts behind this one would overtake it, unless it can never arrive.
    const failed = isRefusal(error) ? [message] : waitingTexts(groupId)
    for (const each of failed) ownMessages.fail(each, error)
    void tellIfClosed(error, groupId)
  }
}

/** The server doesn't want this message; too many requests and a slow one say nothing about it. */
function isRefusal(error: unknown) {
  const status = ServerErrorService.getStatusCode(error) ?? 0
  return status >= 400 && status < 500 && status !== 408 && status !== 429
}

/** The chat itself says that there is no connection: no popup repeats it for each message. */
const handled = (error: unknown) => ServerErrorService.handleError(error, !ZvUpdateService.isOnline())

/** What fails for the first time is sent again by itself. The user hears of the second failure, or of a known cause. */
async function create(groupId: Id, message: CachedMessage, isOver: () => boolean): Promise<ChatMessage | undefined> {
  try {
    const answer = await MessagesDataService.create(groupId, message as NewMessage)
    if (answer.id) return answer
    throw new Error('Somebody else has answered, such as the sign-in page of a public network')
  } catch (error) {
    if (isOver() || !isUnconfirmed(message) || handled(error)) throw error
    const retry = Boolean(message.retry)
    zvRemoteLogger.error(`MessagesCacheService: Save new message: An error occurred (retry: ${retry})`, error)
    if (retry) {
      zvRemoteLogger.error('MessagesCacheService: Error saving new message')
      throw error
    }
  }
  live(message).retry = true
  await new Promise((resolve) => setTimeout(resolve, RESEND_AFTER))
  return isOver() || !isUnconfirmed(message) ? undefined : create(groupId, message, isOver)
}

/** Sends the texts that wait in a chat. Resolves when the server has taken or refused them all. */
export const sendTexts = (groupId: Id) => sending.joinNext(groupId)
