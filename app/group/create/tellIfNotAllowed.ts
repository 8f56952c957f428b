import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { tellIfImpossible, tellOnce } from '@/ui/modal/tellIfImpossible'
import type { NewGroup } from '../data/GroupDataService'
import { mayCreateGroups, mayStartChat } from './groupRights'

/**
 * For a new group or chat that was refused: since its button was shown, the organisation can have taken the right away, or
 * let fewer people into a chat.
 */
export async function tellIfNotAllowed(error: unknown, group: NewGroup = {}) {
  const { rapid, managed } = group
  async function isStillAllowed() {
    await TenantConfigurationService.refreshTenantProperties()
    if (managed) return UserService.hasRoleAdmin()
    return rapid ? mayStartChat() : mayCreateGroups()
  }
  const reasonKey = `group.notification.body.no_more_${rapid ? 'chats' : 'groups'}` as const
  return (await tellIfImpossible(error, isStillAllowed, reasonKey)) || tellIfTooLarge(group)
}

/** A chat has its people as owners, and its creator besides. */
function tellIfTooLarge({ rapid, ownerRestriction }: NewGroup) {
  const { maxMembersInRapidGroup } = TenantConfigurationService.getTenantProperties()
  const size = (ownerRestriction?.userIds?.length ?? 0) + 1
  if (!rapid || !maxMembersInRapidGroup || size <= maxMembersInRapidGroup) return false
  const reason = t('addmembers.notification.info.no_more_members_in_rapid_group_allowed', { maxMembersInRapidGroup })
  tellOnce(t('common.popup.title.not_possible_anymore'), reason)
  return true
}
