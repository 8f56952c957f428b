import { createMiddleware } from 'hono/factory'
import type { Id } from '@/shell/records'
import { nameOf, onlyAsks, type Call, type CallEnv } from './call'
import { isMember } from './membership'
import { announceChange } from './socket'

/** What people note for themselves, also with another device. */
const OWN = /^\w+ (badge|authentication)\/|\/(devicetoken|timezone)$/
/** What only the members of a group see, and most of what is done. */
const OF_GROUP = /^\w+ (?:message|image|document)\/group\/([^/]+)/

/** Who can see what a call has changed. */
function audienceOf(call: Call): (userId: Id) => boolean {
  const tenant = call.get('tenant')
  const name = nameOf(call)
  if (OWN.test(name)) return (userId) => userId === call.get('me')?.id
  const group = tenant.groups.get(OF_GROUP.exec(name)?.[1] ?? '')
  if (!group) return () => true
  return (userId) => {
    const user = tenant.users.get(userId)
    return Boolean(user && isMember(tenant, group, user))
  }
}

/** Tells open apps when a call has changed something, so that they needn't ask all the time. */
export const announceChanges = createMiddleware<CallEnv>(async (call, next) => {
  await next()
  const hasChanged = !onlyAsks(call) || call.get('alsoChanges')
  if (hasChanged && call.res.ok && call.get('tenant')) announceChange(call.get('tenant'), audienceOf(call))
})
