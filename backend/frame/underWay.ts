import type { Call } from './call'
import { senderOf } from './tries'

const MB = 1024 * 1024

/** Requests lie in memory until they are answered, and slow ones for minutes: so much at most of one sender, and of all. */
const OF_SENDER = 500 * MB
const OF_ALL = 2000 * MB
/** So that nobody can keep others from writing, such requests always have room. */
const SMALL = MB / 16

const taken = new Map<string, number>()

/** The room that one request takes. */
export function roomFor(call: Call) {
  const sender = senderOf(call)
  let own = 0
  const ofSender = () => (taken.get(sender) ?? 0) - own
  const ofAll = () => [...taken.values()].reduce((sum, bytes) => sum + bytes, 0) - own
  function hold(bytes: number) {
    const sum = ofSender() + bytes
    if (sum) taken.set(sender, sum)
    else taken.delete(sender)
    own = bytes
  }
  return {
    /** Whether there is room for so many bytes in place of what the request has taken before. */
    take(bytes: number) {
      const isThere = bytes <= SMALL || (ofSender() + bytes <= OF_SENDER && ofAll() + bytes <= OF_ALL)
      hold(isThere ? bytes : 0)
      return isThere
    },
    free: () => hold(0),
  }
}
