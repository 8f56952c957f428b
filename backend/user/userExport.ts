import type { User } from '@/user/data/User'
import { now, type Tenant } from '../frame/tenant'
import { fieldsOf } from './profile'
import { showListedCode } from './registrations'
import type { ImportColumn } from './userImport'
import { slotOf } from './users'

interface Column {
  definition: Omit<ImportColumn, 'fieldId'>
  valueOf(user: User): string | undefined
}

const plainColumns: Column[] = [
  { definition: { type: 'ID', fieldName: 'ID' }, valueOf: (user) => user.id },
  { definition: { type: 'LANGUAGE', fieldName: 'Language' }, valueOf: (user) => user.language },
  { definition: { type: 'LOGIN_EMAIL_ADDRESS', fieldName: 'Login email' }, valueOf: (user) => user.username },
  {
    definition: { type: 'LOGIN_MOBILE_PHONE_NUMBER', fieldName: 'Login phone number' },
    valueOf: (user) => user.mobilePhoneNumber,
  },
  { definition: { type: 'FIRSTNAME', fieldName: 'Given name' }, valueOf: (user) => user.firstname },
  { definition: { type: 'LASTNAME', fieldName: 'Surname' }, valueOf: (user) => user.lastname },
]

/** The users as a table of the form that the import reads, with their state beside it. */
export function exportUsers(tenant: Tenant, me: User, users: User[]) {
  const customColumns = fieldsOf(tenant).map(({ customFieldId, names, refId }): Column => ({
    definition: {
      type: 'CUSTOM_FIELD',
      fieldName: names.en ?? Object.values(names)[0] ?? '',
      customFieldId: String(customFieldId),
      refId,
    },
    valueOf: (user) => user[slotOf(customFieldId)],
  }))
  const columns = [...plainColumns, ...customColumns]
  return {
    filename: '',
    lastModified: new Date(now()).toISOString(),
    countTotal: users.length,
    definitions: columns.map(({ definition }, fieldId) => ({ fieldId, ...definition })),
    records: users.map((user) => ({
      data: columns.flatMap((column, fieldId) => {
        const value = column.valueOf(user)
        return value ? [{ fieldId: String(fieldId), value }] : []
      }),
      userState: user.state,
      userInvitationCode: showListedCode(tenant, me, user),
      userInvitationSent: user.invitationSent,
      userEnabled: user.enabled,
      userRole: user.admin ? 'ADMIN' : user.superior ? 'SUPERIOR' : undefined,
    })),
  }
}
