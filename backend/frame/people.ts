import type { Multilingual, Restriction } from '@/shell/records'

/** Who holds a role in the demo data, as ids of users and of user groups. */
export const people = (...ids: string[]): Restriction => ({
  userIds: ids.filter((id) => !id.startsWith('ug')),
  userGroupIds: ids.filter((id) => id.startsWith('ug')),
})

/** A text of the demo data. */
export const both = (de: string, en: string): Multilingual => ({ de, en })
