import type { TextKey } from '@/shell/languages/texts'
import { triggerRef } from 'vue'
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import type { Protection } from '@/shell/records'
import { TenantDataService } from './TenantDataService'
import type { UserProfileCustomField } from './TenantProperties'
import { tenant } from './tenantRecord'

declare module '@/shell/events' {
  interface AppEvents {
    /** The profile fields have changed: contents that are restricted by them must be loaded again. */
    'tenant-properties:updated': undefined
  }
}

type Fields = UserProfileCustomField[]

const sorted = (fields: Fields) => fields.toSorted((a, b) => a.position - b.position)
const getUserProfileCustomFields = () => sorted(tenant.value.tenantConfigProfileFieldResponseList ?? [])

function take(fields: Fields) {
  tenant.value.tenantConfigProfileFieldResponseList = fields
  triggerRef(tenant)
  appEvents.send('tenant-properties:updated')
  return fields
}

/** The new field comes last. */
async function createUserProfileCustomField(field: UserProfileCustomField) {
  const position = (getUserProfileCustomFields().at(-1)?.position ?? 0) + 1
  return take(await TenantDataService.createUserProfileCustomField({ ...field, position }))
}

const updateUserProfileCustomField = async (field: UserProfileCustomField) =>
  take(await TenantDataService.updateUserProfileCustomField(field))

/** The fields that remain are numbered anew. */
async function deleteUserProfileCustomField(field: UserProfileCustomField) {
  const others = sorted(await TenantDataService.deleteUserProfileCustomField(field))
  return reorderUserProfileCustomFields(others).catch(() => take(others)) // it is deleted all the same
}

/** Numbers the fields as they stand in the list. */
async function reorderUserProfileCustomFields(fields: Fields) {
  const orders = fields.map(({ customFieldId, lastModified }, index) => ({
    customFieldId,
    position: index + 1,
    lastModified,
  }))
  return take(await TenantDataService.reorderUserProfileCustomFields(orders))
}

const getPossibleProtectionValues = (): { value?: Protection[number]; description: TextKey }[] => [
  { value: undefined, description: 'common.label.all_users' },
  { value: 'ADMIN', description: 'common.label.protection.app-admin' },
  { value: 'SUPERIOR', description: 'common.label.protection.app-superior' },
]

/** True when the signed-in user may do what this list protects. */
function isProtectedButAllowedForCurrentUser(protection: Protection | undefined) {
  if (!protection?.length) return true
  const admin = UserService.hasRoleAdmin()
  if (protection.includes('ADMIN') && admin) return true
  return protection.includes('SUPERIOR') && (admin || UserService.hasRoleSuperior())
}

/** The organisation's own profile fields, and who may do what. */
export const AppSystemService = {
  getUserProfileCustomFields,
  createUserProfileCustomField,
  updateUserProfileCustomField,
  deleteUserProfileCustomField,
  reorderUserProfileCustomFields,
  getPossibleProtectionValues,
  isProtectedButAllowedForCurrentUser,
}
