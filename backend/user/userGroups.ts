import { Hono } from 'hono'
import type { Dated, Id, Whole } from '@/shell/records'
import type { UserGroup } from '@/user/data/User'
import {
  bodyOf,
  protectionOf,
  refuse,
  ruleOf,
  signedIn,
  signedInAdmin,
  textsByLanguage,
  textsOf,
  type CallEnv,
} from '../frame/call'
import { edit, NEVER, noteEdit } from '../frame/edits'
import { mayUse } from '../frame/rights'
import { createdByClients } from '../frame/sentBefore'
import { endLostSubscriptions } from '../frame/socket'
import { newId, ownFollowers, type Tenant } from '../frame/tenant'
import { forgetInRule, onDeletedField, onDeletedOptions } from './profile'
import { slotOf } from './users'

export const userGroups = new Hono<CallEnv>()
const created = createdByClients('userGroups')

const deletions = ownFollowers<[Id]>()
/** Tells of a user group that is deleted, while it still has its people. */
export const onDeletedUserGroup = deletions.add

/** A group that goes by deleted profile values only has nobody any more but those who were added one by one. */
export function startUserGroups(tenant: Tenant) {
  const forget = (fieldId: number, options?: Id[]) => {
    for (const group of tenant.userGroups.values()) {
      const userVisibility = forgetInRule(group.userVisibility, fieldId, slotOf, options)
      if (!userVisibility) continue
      group.userVisibility = userVisibility
      noteEdit(group)
    }
  }
  onDeletedField(tenant, forget)
  onDeletedOptions(tenant, forget)
}

function groupFrom(sent: Record<string, unknown>, id: string): Whole<Omit<UserGroup, keyof Dated>> {
  return {
    id,
    title: textsByLanguage(sent.title),
    description: textsByLanguage(sent.description),
    additionalUserIds: textsOf(sent.additionalUserIds),
    userVisibility: ruleOf(sent.userVisibility),
    readProtection: protectionOf(sent.readProtection),
  }
}

const groupsOf = (tenant: Tenant) => [...tenant.userGroups.values()].map((group) => ({ lastModified: NEVER, ...group }))

userGroups.get('/', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json(groupsOf(tenant).filter((group) => mayUse(group.readProtection, me)))
})

userGroups.get('/admin', (call) => call.json(groupsOf(signedInAdmin(call).tenant)))

userGroups.post('/', async (call) => {
  const { tenant, me } = signedInAdmin(call)
  const body = await bodyOf(call)
  // A deleted one doesn't come back: records may still name it.
  const sentBefore = tenant.userGroups.get(created.find(tenant, me, body.cmId) ?? '')
  if (sentBefore && created.isEdited(tenant, me, body.cmId, sentBefore)) return call.json(sentBefore)
  const group: UserGroup = groupFrom(body, sentBefore?.id ?? newId('ug'))
  tenant.userGroups.set(group.id, group)
  created.note(tenant, me, body.cmId, group.id, group)
  return call.json(group)
})

userGroups.put('/:id', async (call) => {
  const { tenant } = signedInAdmin(call)
  const body = await bodyOf(call)
  const group = tenant.userGroups.get(call.req.param('id')) ?? refuse(404, 'no such user group')
  edit(group, body, () => Object.assign(group, groupFrom(body, group.id)))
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
