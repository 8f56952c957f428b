import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { Id } from '@/shell/records'
import { serverClock } from '@/shell/http/serverClock'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { singleFlight } from '@/shell/singleFlight'
import { MessagesDataService, type NewMessage } from '@/group/data/MessagesDataService'
import type { ChatMessage } from '@/group/Group'
import { tellIfClosed } from '@/group/mayWrite'
import type { CachedMessage } from './CachedMessage'
import { uploadAttached, uploadMessage } from './fileSending'
import { filesToSend, hasFailed, isLate, isUnconfirmed, isWaiting, needsUpload, waitsForLine } from './messageRules'
import { live } from './messageStore'
import * as ownMessages from './ownMessages'
import { isCutOff, isRefusal } from './ownMessages'
import * as patience from './patience'
import { pause } from './patience'
import { unsentMessages } from './unsentMessages'

const RESEND_AFTER = 1000
/** So long, in milliseconds, the later messages wait for those that another tab is sending. */
const PATIENCE = 20_000

/**
 * On what failed so lately the server is tried again, before the next message or when it is back; the user decides about older
 * ones.
 */
const STILL_MEANT = 10 * 60_000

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
  Promise.race([uploads.join(message, groupId), patience.end(message)]),
)
const isOvertaken = (message: CachedMessage) => uploads.isRunning(message) && !waits.isRunning(message)

/** What waits in a chat and is to arrive in this order. */
const waitingIn = (groupId: Id) =>
  unsentMessages.of(groupId).filter((message) => isWaiting(message) && !isOvertaken(message))

/**
 * Sends the waiting messages of a chat one by one: everybody reads them in the order in which they were written. So each waits
 * for the older ones that other tabs are sending, unless those take too long.
 */
const sending = singleFlight(async (isOver, groupId: Id) => {
  for (let [next] = waitingIn(groupId); next && !isOver(); [next] = waitingIn(groupId)) {
    const wait = unsentMessages.olderElsewhereSince(groupId, next) + PATIENCE - Date.now()
    if (wait > 0) await Promise.race([unsentMessages.nextChange(), pause(wait)])
    else await (needsUpload(next) ? waits.join(next, groupId) : post(groupId, next, isOver))
  }
})

export const failedIn = (groupId: Id) => unsentMessages.of(groupId).filter(hasFailed)

/** What waits for its writer to say whether it still goes out. Younger messages wait with the late ones: all keep their order. */
export function heldBackIn(groupId: Id) {
  const cutOff = failedIn(groupId).filter(waitsForLine)
  return cutOff.some(isLate) ? cutOff : []
}

/** What goes out again by itself. */
export function stillMeantIn(groupId: Id) {
  const heldBack = heldBackIn(groupId)
  const isRecent = ({ creationDate }: CachedMessage) => creationDate > serverClock.now() - STILL_MEANT
  const isMeant = (message: CachedMessage) => !message.isRefused && (message.isCutOff || isRecent(message))
  return failedIn(groupId).filter((message) => isMeant(message) && !heldBack.includes(message))
}

export const wait = (message: CachedMessage) => ownMessages.enter(message, 'SENDING')

/** Its writer says that it is to go out, and isn't asked about it any more. */
export function want(message: CachedMessage) {
  live(message).isMeant = true
  wait(message)
}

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

/** How long the later messages still wait for one that has failed. */
function patienceWith(groupId: Id, message: CachedMessage, error: unknown) {
  if (isRefusal(error) || (needsUpload(message) && !isCutOff(error))) return 0
  // Some lines carry words, and no large file.
  if (!isCutOff(error) || (needsUpload(message) && ZvUpdateService.isOnline())) return patience.left(message)
  patience.renew(unsentMessages.of(groupId))
  return Infinity
}

function fail(groupId: Id, message: CachedMessage, error: unknown, isOver: () => boolean) {
  if (ServerErrorService.endsSession(error)) return ownMessages.endedSession(message)
  // The echo can come although the answer is lost.
  if (isOver() || !isUnconfirmed(message) || message.state?.state === 'deleting') return
  // The messages behind a text would overtake it, unless it may never arrive.
  const left = patienceWith(groupId, message, error)
  const failed = left ? waitingIn(groupId) : [message]
  for (const each of failed) ownMessages.fail(each, error)
  // What was cut off goes on with the line.
  if (!isCutOff(error) && failed.some((other) => other !== message)) void tryAgain(groupId, left, isOver)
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
    Object.assign(live(message), { retry: true, isCutOff: isCutOff(error) })
    unsentMessages.changed(message)
  }
  await pause(RESEND_AFTER)
  return isOver() || !isWaiting(message) ? undefined : create(groupId, message, isOver)
}
