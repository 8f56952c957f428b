import type { UserProfileCustomField } from './TenantProperties'

/**
 * Whether some people may write this in their own profile: it can't tell then whose a document is, nor who belongs to a
 * closed group. Superiors have a profile too, so only what is for administrators alone is safe.
 */
export const mayOwnersWrite = ({ writeProtection }: Pick<UserProfileCustomField, 'writeProtection'>) =>
  !writeProtection?.length || writeProtection.includes('SUPERIOR')
