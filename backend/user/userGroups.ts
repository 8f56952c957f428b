import { Hono } from 'hono'
import type { Id, Multilingual, Whole } from '@/shell/records'
import type { UserGroup } from '@/user/data/User'
import {
  bodyOf,
  idListsOf,
  isRecord,
  protectionOf,
  refuse,
  signedIn,
  signedInAdmin,
  textsOf,
  type CallEnv,
} from '../frame/call'
import { mayUse } from '../frame/rights'
import { createdByClients } from '../frame/sentBefore'
import { endLostSubscriptions } from '../frame/socket'
import { newId, ownFollowers } from '../frame/tenant'

export const userGroups = new Hono<CallEnv>()
const created = createdByClients('userGroups')

const deletions = ownFollowers<[Id]>()
/** Tells of a user group that is deleted, while it still has its people. */
export const onDeletedUserGroup = deletions.add

function groupFrom(sent: Record<string, unknown>, id: string): Whole<UserGroup> {
  return {
    id,
    title: (isRecord(sent.title) ? sent.title : {}) as Multilingual,
    description: (isRecord(sent.description) ? sent.description : {}) as Multilingual,
    additionalUserIds: textsOf(sent.additionalUserIds),
    userVisibility: idListsOf(sent.userVisibility),
    readProtection: protectionOf(sent.readProtection),
  }
}

userGroups.get('/', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json([...tenant.userGroups.values()].filter((group) => mayUse(group.readProtection, me)))
})

userGroups.get('/admin', (call) => call.json([...signedInAdmin(call).tenant.userGroups.values()]))

userGroups.post('/', async (call) => {
  const { tenant, me } = signedInAdmin(call)
  const body = await bodyOf(call)
  const group = groupFrom(body, created.find(tenant, me, body.cmId) ?? newId('ug'))
  tenant.userGroups.set(group.id, group)
  created.note(tenant, me, body.cmId, group.id)
  return call.json(group)
})

userGroups.put('/:id', async (call) => {
  const { tenant } = signedInAdmin(call)
  const id = call.req.param('id')
  if (!tenant.userGroups.has(id)) refuse(404, 'no such user group')
  const group = groupFrom(await bodyOf(call), id)
  tenant.userGroups.set(id, group)
  endLostSubscriptions(tenant)
  return call.json(group)
})

userGroups.delete('/:id', (call) => {
  const { tenant } = signedInAdmin(call)
  const id = call.req.param('id')
  if (!tenant.userGroups.has(id)) refuse(404, 'no such user group')
  deletions.tell(tenant, id)
  tenant.userGroups.delete(id)
  endLostSubscriptions(tenant)
  return call.body(null, 204)
})
