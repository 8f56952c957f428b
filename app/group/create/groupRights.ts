import { AppSystemService } from '@/tenant/AppSystemService'
import { isInUse } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { Group } from '../Group'

const { isProtectedButAllowedForCurrentUser: mayUse } = AppSystemService
const tenant = TenantConfigurationService.getTenantProperties

/** Whether the organisation lets the signed-in user create groups. Templates follow its changes. */
export const mayCreateGroups = () => isInUse('groups') && mayUse(tenant().createGroupProtection)
/** The same for chats. */
export const mayStartChat = () => isInUse('rapidGroups') && mayUse(tenant().createRapidGroupProtection)

/** Whether the user can make a group of a chat: two people stay in theirs. */
export const mayConvert = ({ rapid, ownerRestriction }: Group) =>
  rapid && ownerRestriction.userIds.length > 2 && mayCreateGroups()
