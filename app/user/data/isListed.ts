import type { TenantProperties } from '@/tenant/TenantProperties'
import type { User } from './User'

/** Whether the directory lists somebody: by the own choice or, as long as there is none, as the organisation has it. */
export const isListed = (
  { notSearchable }: Pick<User, 'notSearchable'>,
  { userNotSearchable }: Pick<TenantProperties, 'userNotSearchable'>,
) => !(notSearchable ?? userNotSearchable)
