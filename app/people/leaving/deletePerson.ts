import type { Id } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import { giveOn } from './giveOn'

/** Deletes somebody, once it is settled who looks after their things, and the user has agreed. True when they are gone. */
export const deletePerson = async (userId: Id) =>
  (await giveOn([userId])) && (await UserCacheService.deleteUser(userId))
