/*
 * Turns a list of users into one table object: column definitions first, then a record per user
 * whose cells point back to those definitions by position. It takes the users as given and filters
 * none out.
 */
import type { User } from '@/user/data/User'
import type { Call } from '../frame/call'
import { now } from '../frame/tenant'
import { fieldsOf } from './profile'
import { showListedCode } from './registrations'
import { plainColumns } from './userImport'
import { slotOf } from './users'

/** The users as a table of the form that the import reads, with their state beside it. */
export function exportUsers(call: Call, users: User[]) {
  const customColumns = fieldsOf(call.get('tenant')).map(({ customFieldId, names, refId }) => ({
    type: 'CUSTOM_FIELD',
    fieldName: names.en ?? Object.values(names)[0] ?? '',
    customFieldId: String(customFieldId),
    refId,
    field: slotOf(customFieldId),
  }))
  // A column's index here becomes its fieldId, a number in the definitions and text in the cells,
  // so both must run over this same array. Empty values get no cell at all.
  const columns = [...plainColumns, ...customColumns]
  return {
    filename: '',
    lastModified: new Date(now()).toISOString(),
    countTotal: users.length,
    definitions: columns.map(({ field: _field, ...definition }, fieldId) => ({ fieldId, ...definition })),
    records: users.map((user) => ({
      data: columns.flatMap(({ field }, fieldId) =>
        user[field] ? [{ fieldId: String(fieldId), value: user[field] }] : [],
      ),
      userState: user.state,
      userInvitationCode: showListedCode(call, user),
      userInvitationSent: user.invitationSent,
      userEnabled: user.enabled,
      userRole: user.admin ? 'ADMIN' : user.superior ? 'SUPERIOR' : undefined,
    })),
  }
}
