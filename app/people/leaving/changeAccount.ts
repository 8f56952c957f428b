import type { Id } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import { giveOn } from './giveOn'

export type AccountChange = 'activate' | 'deactivate' | 'delete'

/** Asks first, and for leavers settles who looks after their things. True when it is done. */
export const changeAccount = (change: AccountChange) => async (userId: Id) =>
  (change === 'activate' || (await giveOn([userId]))) && (await UserCacheService[`${change}User` as const](userId))
