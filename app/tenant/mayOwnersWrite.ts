import type { UserProfileCustomField } from '@/tenant/TenantProperties'

/**
 * Whether some people may write this field in their own profile. It can't tell whose a document is then: they would get
 * others' by entering their number. Superiors have a profile too, so only a field for administrators alone is safe.
 */
export const mayOwnersWrite = ({ writeProtection }: Pick<UserProfileCustomField, 'writeProtection'>) =>
  !writeProtection?.length || writeProtection.includes('SUPERIOR')
