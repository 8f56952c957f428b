import type { CachedMessage } from '../data/CachedMessage'

export interface Row {
  message: CachedMessage
  /** Stays the same when the server gives the message its id. */
  key: string
  /** Somebody else than in the message before, or the first one after a line. */
  isFirst: boolean
  isLast: boolean
  /** The last one of its minute. */
  showsTime: boolean
}

const minuteOf = ({ creationDate }: CachedMessage) => Math.floor(creationDate / 60_000)

/** Whether a message stands together with the one before. */
const continues = (message: CachedMessage, before: CachedMessage | undefined) =>
  before !== undefined &&
  message.userId === before.userId &&
  !message.systemMessage &&
  !before.systemMessage &&
  !message.newDay &&
  !message.isNewMessage

/** Groups messages by sender and minute. */
export const rowsOf = (messages: CachedMessage[]): Row[] =>
  messages.map((message, index) => {
    const next = messages[index + 1]
    const isLast = !next || !continues(next, message)
    return {
      message,
      key: message.selfSubmitted && message.cmId ? `own_${message.cmId}` : message.id,
      isFirst: !continues(message, messages[index - 1]),
      isLast,
      showsTime: isLast || minuteOf(next) !== minuteOf(message),
    }
  })
