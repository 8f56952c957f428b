import type { Restriction } from '@/shell/records'

/** Who holds a role in the demo data, as ids of users and of user groups. */
export const people = (...ids: string[]): Restriction => ({
  userIds: ids.filter((id) => !id.startsWith('ug')),
  userGroupIds: ids.filter((id) => id.startsWith('ug')),
})
