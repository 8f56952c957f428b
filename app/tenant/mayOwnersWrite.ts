import type { UserProfileCustomField } from './TenantProperties'

/**
 * Whether some people may write this in their own profile: it can't tell then whose a document is, nor who belongs to a
 * closed group. Superiors have a profile too, so only what administrators alone write, or even see, is safe.
 */
export const mayOwnersWrite = ({ readProtection, writeProtection }: Partial<UserProfileCustomField>) =>
  [readProtection, writeProtection].every((protection) => !protection?.length || protection.includes('SUPERIOR'))
