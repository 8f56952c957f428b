import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { forgetKept } from '@/ui/modal/keptForm'

const nameOf = (userId: Id) => `profile/${userId}`

/** What was left in the editors of profiles. It goes with its person. */
export const keptProfiles = {
  start: () => void appEvents.on('user:gone', ({ userId }) => forgetKept(nameOf(userId))),
  nameOf,
}
