/*
 * Fills a demo tenant until it holds a wanted number of events. One large poll comes first and
 * counts towards that number; the loop then adds small events through planEvent, spreading them
 * over a fixed list of groups. The large poll needs its users and its group in the tenant before
 * it is planned.
 */
import { day } from '../../frame/moments'
import { LargeMap } from '../../frame/store/large'
import type { Tenant } from '../../frame/tenant'
import { newGroup } from '../../group/demo/groups'
import { addMoreUsers } from '../../user/demo/users'
import { presentUsers } from '../../user/users'
import { allEvents } from '../events'
import { planEvent } from './plan'

const MEMBERS = 100
const DATES = 20

/** A group of a hundred people, and a poll with many dates in which all but one have voted. */
function addLargePoll(tenant: Tenant) {
  // One user more than the group takes, so that somebody is left outside it.
  addMoreUsers(tenant, MEMBERS + 1 - presentUsers(tenant).length)
  const members = presentUsers(tenant).slice(0, MEMBERS)
  const ids = members.map(({ id }) => id)
  const people = { owners: 'u1', members: ids.filter((id) => id !== 'u1').join(' ') }
  tenant.groups.set('gall', newGroup('gall', 'Whole company', '3', people))
  const voters = ids.filter((id) => id !== 'u4')
  const dates = Array.from({ length: DATES }, (_date, index) => ({
    id: `eall${index}`,
    date: day(20 + Math.floor(index / 2), index % 2 ? '18:00' : '09:00'),
    end: day(20 + Math.floor(index / 2), index % 2 ? '21:00' : '12:00'),
    votes: new LargeMap(voters.map((id, voter) => [id, (voter * 7 + index * 3) % 5 < 3])),
  }))
  planEvent(tenant, { id: 'eall', groupId: 'gall', name: 'Works outing', dates })
}

/** Events for every day and all groups of the main demo user, to try long lists. */
export function addManyEvents(tenant: Tenant, count: number) {
  addLargePoll(tenant)
  const groupIds = ['g1', 'g3', 'g6', 'g9', 'g10', 'g11', 'g12']
  for (let n = 1; allEvents(tenant).length < count; n++) {
    const common = { id: `ex${n}`, name: `Meeting ${n}`, groupId: groupIds[n % groupIds.length]! }
    const [date, end] = [day(n, '14:00'), day(n, '15:30')]
    const choice = (id: string, days: number) => ({ id, date: day(days, '10:00'), end: day(days, '11:00') })
    const dates = [choice(`${common.id}a`, n), choice(`${common.id}b`, n + 1)].map((entry) => ({
      ...entry,
      votes: new LargeMap([['u1', true]]),
    }))
    // Every fifth event is a poll over two days, the others have a fixed date. As 5 and 7 share no
    // factor, the polls reach all seven groups in turn.
    planEvent(tenant, n % 5 ? { ...common, selectedDate: date, selectedEnd: end } : { ...common, dates })
  }
}
