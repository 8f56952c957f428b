import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import type { NewGroup } from '../data/GroupDataService'
import { mayCreateGroups } from './mayCreateGroups'
import { mayStartChat } from './mayStartChat'

/** For a new group or chat that was refused: the organisation can have taken the right away since its button was shown. */
export const tellIfNotAllowed = (error: unknown, { rapid, managed }: Pick<NewGroup, 'rapid' | 'managed'> = {}) =>
  tellIfImpossible(
    error,
    async () => {
      await TenantConfigurationService.refreshTenantProperties()
      if (managed) return UserService.hasRoleAdmin()
      return rapid ? mayStartChat() : mayCreateGroups()
    },
    `group.notification.body.no_more_${rapid ? 'chats' : 'groups'}`,
  )
