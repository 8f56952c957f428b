import type { Id } from '@/shell/records'
import { ownRecords, type Tenant } from '../frame/tenant'

interface Invitation {
  userId: Id
  groupId: Id
  /** The user has been in the group, and is no longer. */
  isUsed?: boolean
}

/** Codes by which registered users join a group that they were invited to. */
export const invitationsOf = ownRecords('groupInvitations', () => new Map<string, Invitation>())
export const addInvitation = (tenant: Tenant, code: string, userId: Id, groupId: Id) =>
  void invitationsOf(tenant).set(code, { userId, groupId })

/** To be called when somebody has left a group or was removed: an old mail is no way back, also when nobody has used it. */
export function endInvitations(tenant: Tenant, userId: Id, groupId: Id) {
  for (const invitation of invitationsOf(tenant).values())
    if (invitation.userId === userId && invitation.groupId === groupId) invitation.isUsed = true
}
