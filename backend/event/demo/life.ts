/*
 * Makes one demo member reply per run of the minute callback, and only if DEMO_LIVE is set. A turn
 * counter kept in the closure picks the member and one of the events still open to them, and also
 * varies the reply. Listeners are told at the end of a run even when nobody could reply.
 */
import type { User } from '@/user/data/User'
import { everyMinute } from '../../frame/duties'
import { changedByItself } from '../../frame/unattended'
import { isMember } from '../../frame/membership'
import type { Tenant } from '../../frame/tenant'
import { allEvents, isOpen, isVoteOver, type StoredEvent } from '../events'
import { answer, vote } from '../replies'

const MEMBERS = ['u2', 'u5', 'u3', 'u1']

/** Says yes to every second choice, or comes; who has replied before changes a mind. */
function reply(tenant: Tenant, event: StoredEvent, { id: userId }: User, turn: number) {
  // An odd turn picks the choices at indexes 0, 2 and so on, an even turn those at 1 and 3, so a
  // single choice gets no yes on even turns.
  const yes = (choices: { id: string }[]) => choices.filter((_choice, index) => (index + turn) % 2).map(({ id }) => id)
  if (event.state === 'VOTE') return vote(tenant, event, userId, { dates: yes(event.dates), places: yes(event.places) })
  const isComing = event.answers.get(userId)?.participationState !== 'JOIN'
  const participationState = isComing ? 'JOIN' : 'DECLINE'
  return answer(tenant, event, { userId, participationState, additionalParticipants: isComing ? turn % 3 : 0 })
}

/** With the setting DEMO_LIVE somebody votes or answers once a minute. */
export function startReplying(tenant: Tenant) {
  if (!process.env.DEMO_LIVE) return
  let turn = 0
  everyMinute(tenant, () => {
    // The counter goes up before it is used, so the first run has turn 1 and takes u5.
    const user = tenant.users.get(MEMBERS[++turn % MEMBERS.length]!)
    const events = allEvents(tenant).filter((event) => {
      const group = tenant.groups.get(event.groupId)
      return isOpen(event) && !isVoteOver(event) && group && user && isMember(tenant, group, user)
    })
    if (user && events.length) reply(tenant, events[turn % events.length]!, user, turn)
    changedByItself.tell(tenant)
  })
}
