/*
 * Answers the searches for people: by words, by filters, as an export for administrators, by
 * chosen ids and user groups, and by a visibility rule. The handlers first establish the caller,
 * then gather users, narrow them and answer. The two listings start from findableBy, so a filter
 * can narrow what the caller may find but not widen it. The export and the visibility call start
 * from presentUsers instead, which is why they ask for an administrator.
 */
import { Hono } from 'hono'
import { bodyOf, ruleOf, signedIn, signedInAdmin, textsOf, type CallEnv } from '../frame/call'
import { matchesVisibility, seesUserGroup, userIdsOf } from '../frame/rights'
import { findableBy, findsPeople } from './findable'
import { exportUsers } from './userExport'
import { filterUsers, findByWords, sortByName } from './userSearch'
import { presentUsers, userFor } from './users'

export const search = new Hono<CallEnv>()

search.get('/', (call) => {
  const { tenant, me } = signedIn(call)
  const found = sortByName(findByWords(findableBy(tenant, me), call.req.query('value') ?? ''))
  // A missing limit, one that is no number, and 0 give 21. fullCount is taken before the cut, so
  // the caller can tell that more were found.
  const users = found.slice(0, Number(call.req.query('limit')) || 21)
  return call.json({ users: users.map((user) => userFor(tenant, me, user)), fullCount: found.length })
})

search.get('/advanced', (call) => {
  const { tenant, me } = signedIn(call)
  const found = sortByName(filterUsers(tenant, me, findableBy(tenant, me), call.req.query()))
  const users = found.slice(0, Number(call.req.query('limit')) || 3001)
  return call.json({ users: users.map((user) => userFor(tenant, me, user)), fullCount: found.length })
})

search.get('/import', (call) => {
  const { tenant, me } = signedInAdmin(call)
  const found = filterUsers(tenant, me, presentUsers(tenant), call.req.query())
  return call.json(exportUsers(call, sortByName(found)))
})

search.put('/', async (call) => {
  const { tenant, me } = signedIn(call)
  const { userIds, userGroupIds } = await bodyOf(call)
  const choosesPeople = findsPeople(tenant, me)
  // User groups that the caller may not see are dropped without an error, so the answer doesn't
  // tell a hidden group from an empty one.
  const seenIds = textsOf(userGroupIds).filter((id) => seesUserGroup(tenant, me, id, choosesPeople))
  const found = userIdsOf(tenant, { userIds: textsOf(userIds), userGroupIds: seenIds })
  return call.json({ users: [...found].map((id) => userFor(tenant, me, tenant.users.get(id)!)) })
})

/** This call is for administrators: it would tell others what profiles hide from them. */
search.put('/visibility', async (call) => {
  const { tenant } = signedInAdmin(call)
  const visibility = ruleOf((await bodyOf(call)).visibility)
  const reached = presentUsers(tenant).filter((user) => matchesVisibility(visibility, user))
  return call.json(reached.map((user) => user.id))
})
