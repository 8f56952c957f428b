import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { Id } from '@/shell/records'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { singleFlight } from '@/shell/singleFlight'
import { MessagesDataService, type NewMessage } from '@/group/data/MessagesDataService'
import type { ChatMessage } from '@/group/Group'
import { tellIfClosed } from '@/group/mayWrite'
import type { CachedMessage } from './CachedMessage'
import { uploadAttached, uploadMessage } from './fileSending'
import { filesToSend, isUnconfirmed, isWaiting, needsUpload } from './messageRules'
import { live } from './messageStore'
import { isCutOff, isRefusal, ownMessages } from './ownMessages'
import { unsentMessages } from './unsentMessages'

const RESEND_AFTER = 1000
/** So long, in milliseconds, the later messages wait for an upload, and for one that the server keeps failing on. */
const PATIENCE = 20_000

/** A message that failed so lately goes out before the next one, or when the server is back; the user decides about older ones. */
const STILL_MEANT = 10 * 60_000

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

const uploads = singleFlight(async (isOver, message: CachedMessage, groupId: Id) => {
  const upload = () => (message.messageType === 'TEXT' ? uploadAttached : uploadMessage)(message, groupId, isOver)
  try {
    await upload().catch(async (error) => {
      if (!ServerErrorService.unanswered(error) || !ZvUpdateService.isOnline()) throw error
      await pause(RESEND_AFTER) // a line that has just come back, or another one, often fails at first
      if (!isOver() && isWaiting(message)) await upload()
    })
  } catch (error) {
    zvRemoteLogger.error('MessagesCacheService: Error uploading the file of a message', error)
    fail(groupId, message, error, isOver)
  }
})

/** Ends with the upload, or when the later messages have waited long enough for it. */
const waits = singleFlight((_isOver, message: CachedMessage, groupId: Id) =>
  Promise.race([uploads.join(message, groupId), pause(PATIENCE)]),
)
const isLate = (message: CachedMessage) => uploads.isRunning(message) && !waits.isRunning(message)

/** What waits in a chat and is to arrive in this order. */
const waitingIn = (groupId: Id) =>
  unsentMessages.of(groupId).filter((message) => isWaiting(message) && !isLate(message))

/**
 * Sends the waiting messages of a chat one by one: everybody reads them in the order in which they were written. So each waits
 * for the older ones that other tabs are sending, unless those take too long.
 */
const sending = singleFlight(async (isOver, groupId: Id) => {
  for (let [next] = waitingIn(groupId); next && !isOver(); [next] = waitingIn(groupId)) {
    const patience = unsentMessages.olderElsewhereSince(groupId, next) + PATIENCE - Date.now()
    if (patience > 0) await Promise.race([unsentMessages.nextChange(), pause(patience)])
    else await (needsUpload(next) ? waits.join(next, groupId) : post(groupId, next, isOver))
  }
})

export const failedIn = (groupId: Id) => unsentMessages.of(groupId).filter(({ state }) => state?.state === 'error')
export const stillMeantIn = (groupId: Id) =>
  failedIn(groupId).filter(({ creationDate, isRefused }) => !isRefused && creationDate > Date.now() - STILL_MEANT)
export const wait = (message: CachedMessage) => ownMessages.enter(message, 'SENDING')

/** Sends what waits in a chat. Resolves when the server has taken or refused it all, but for late files. */
export async function sendWaiting(groupId: Id) {
  // What is attached travels beside the messages before it.
  const attached = waitingIn(groupId).filter((message) => filesToSend(message).length)
  for (const message of attached) void waits.join(message, groupId)
  const complete = attached.map((message) => uploads.join(message, groupId).then(() => sending.joinNext(groupId)))
  await Promise.all([...complete, sending.joinNext(groupId)])
}

/** Resolves when a message is either on the server or not: nothing of it is on its way any more. */
export const sendingEnded = (groupId: Id, message: CachedMessage) =>
  Promise.all([sending.settled(groupId), uploads.settled(message)])

async function post(groupId: Id, message: CachedMessage, isOver: () => boolean) {
  if (isOver() || !isWaiting(message)) return
  try {
    const answer = await create(groupId, message, isOver)
    if (answer && !isOver()) ownMessages.confirm(groupId, message, answer, 'SENT')
  } catch (error) {
    fail(groupId, message, error, isOver)
  }
}

/** Until when the later messages wait for one that the server fails on. */
const heldUntil = new WeakMap<CachedMessage, number>()

function patienceWith(message: CachedMessage, error: unknown) {
  if (needsUpload(message) || isRefusal(error)) return 0 // some lines carry words, and no large file
  if (isCutOff(error)) return Infinity
  if (!heldUntil.has(message)) heldUntil.set(message, Date.now() + PATIENCE)
  return Math.max(0, heldUntil.get(message)! - Date.now())
}

function fail(groupId: Id, message: CachedMessage, error: unknown, isOver: () => boolean) {
  if (ServerErrorService.endsSession(error)) return ownMessages.endedSession(message)
  // The echo can come although the answer is lost.
  if (isOver() || !isUnconfirmed(message) || message.state?.state === 'deleting') return
  // The messages behind a text would overtake it, unless it may never arrive.
  const patience = patienceWith(message, error)
  const failed = patience ? waitingIn(groupId) : [message]
  for (const each of failed) ownMessages.fail(each, error)
  if (patience < Infinity && failed.some((other) => other !== message)) void tryAgain(groupId, patience, isOver)
  void tellIfClosed(error, groupId)
}

/** The server can have recovered by then. If not, the first message fails alone, and the others are let by. */
async function tryAgain(groupId: Id, after: number, isOver: () => boolean) {
  await pause(after)
  if (isOver()) return
  stillMeantIn(groupId).filter(unsentMessages.isOwn).forEach(wait)
  await sendWaiting(groupId)
}

/** The chat itself says that there is no connection: no popup repeats it for each message, nor for each of its tries. */
const handled = (error: unknown, { isCutOff = false }: CachedMessage) =>
  ServerErrorService.handleError(error, isCutOff || !ZvUpdateService.isOnline())

/** What fails for the first time is sent again by itself. The user hears of the second failure, or of a known cause. */
async function create(groupId: Id, message: CachedMessage, isOver: () => boolean): Promise<ChatMessage | undefined> {
  try {
    const answer = await MessagesDataService.create(groupId, message as NewMessage)
    if (answer.id) return answer
    throw new Error('Somebody else has answered, such as the sign-in page of a public network')
  } catch (error) {
    if (isOver() || !isUnconfirmed(message) || handled(error, message)) throw error
    const retry = Boolean(message.retry)
    zvRemoteLogger.error(`MessagesCacheService: Save new message: An error occurred (retry: ${retry})`, error)
    if (retry) {
      zvRemoteLogger.error('MessagesCacheService: Error saving new message')
      throw error
    }
  }
  live(message).retry = true
  await pause(RESEND_AFTER)
  return isOver() || !isWaiting(message) ? undefined : create(groupId, message, isOver)
}
