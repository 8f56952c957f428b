import type { Id } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import { giveOn } from './giveOn'

/** Ends somebody's account, once it is settled who looks after their things, and the user has agreed. True when it is done. */
export const endAccount = (how: 'deactivate' | 'delete') => async (userId: Id) =>
  (await giveOn([userId])) && (await UserCacheService[how === 'delete' ? 'deleteUser' : 'deactivateUser'](userId))
