import type { User } from '@/user/data/User'
import type { Tenant } from '../frame/tenant'
import { isAllowedAddress } from './allowedAddress'
import { plainPhone } from './users'
import type { Reason, Sent } from './whoIs'

/** The sign-in takes no longer address. */
const LONGEST = 64

/** Only a whole number signs in. A spreadsheet that is saved as text makes "4,91716E+11" of one. */
export const phoneMistakeIn = ({ mobilePhoneNumber: about }: Sent): Reason | undefined =>
  about && !/^\+\d{5,15}$/.test(plainPhone(about)) ? { value: 'no_phone_number', about } : undefined

/**
 * Finds an address that may not come in, or a value that would be nobody's: written, it would bring the next row with the
 * same to the wrong person.
 */
export function mistakeIn(tenant: Tenant, sent: Sent, user?: User): Reason | undefined {
  const { username, language } = sent
  if (username && !/^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(username)) return { value: 'no_email', about: username }
  const isNew = username?.toLowerCase() !== user?.username?.toLowerCase()
  if (username && isNew && username.length > LONGEST) return { value: 'address_too_long', about: username }
  if (username && isNew && !isAllowedAddress(tenant, username)) return { value: 'address_not_allowed', about: username }
  if (language && !/^[a-z]{2}$/i.test(language)) return { value: 'unknown_language', about: language }
  return phoneMistakeIn(sent)
}
