import type { Id } from '@/shell/records'
import { wordsOfName } from '@/ui/utilities/normalForm'
import type { User } from '@/user/data/User'
import { plainPhone, slotOf } from './users'
import type { ImportColumn } from './userImport'

type Sent = Record<string, string>

/** A value that would be nobody's: written, it would bring the next row with the same words to the wrong person. */
export function mistakeIn({ username, mobilePhoneNumber, language }: Sent) {
  if (username && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(username)) return `no email address: ${username}`
  // Only a whole number signs in. A spreadsheet that is saved as text makes "4,91716E+11" of one.
  if (mobilePhoneNumber && !/^\+\d{5,15}$/.test(plainPhone(mobilePhoneNumber)))
    return `no phone number: ${mobilePhoneNumber}`
  if (language && !/^[a-z]{2}$/i.test(language)) return `unknown language: ${language}`
  return undefined
}

/** The column whose values identify people, if this row has one. */
export const keyIn = (columns: ImportColumn[], sent: Sent) => {
  const key = columns.find((column) => column.refId && sent[slotOf(Number(column.customFieldId))])
  return key && slotOf(Number(key.customFieldId))
}

/** Payroll systems write "Mueller" for "Müller". Of a last name the end counts: many have a "von" or "de la" in common. */
const namesOf = ({ firstname, lastname }: Pick<User, 'firstname' | 'lastname'>) =>
  [...wordsOfName(firstname), ...wordsOfName(lastname).slice(-1)].map((word) => word.replace(/([aou])e/g, '$1'))

/**
 * Numbers and phones of people who leave go to others, and "0" or "to follow" stands where somebody has no number yet. A row
 * that has nothing else in common with its user would hand the account over, with all that lies in it.
 */
function hasOnlyNumberOf(user: User, sent: Sent, hasKey: boolean) {
  if (!user.firstname || !user.lastname || !sent.firstname || !sent.lastname) return false
  if (sent.username && sent.username.toLowerCase() === user.username?.toLowerCase()) return false
  const hasPhone = sent.mobilePhoneNumber && sent.mobilePhoneNumber === user.mobilePhoneNumber
  if (hasKey && hasPhone) return false
  const known = namesOf(user)
  return !namesOf(sent).some((word) => known.includes(word))
}

/**
 * Why a row can't mean the person whom it has found. Families share addresses, and files hold rows twice: without a word on
 * what to do, a later row never overwrites what an earlier one has written.
 */
export function mixUpOf(user: User, columns: ImportColumn[], sent: Sent, action: string | undefined, met: Set<Id>) {
  if (!action && met.has(user.id)) return 'an earlier row names the same user'
  if (user.id === sent.id) return undefined
  const slot = keyIn(columns, sent)
  const key = slot && user[slot]
  if (key && key !== sent[slot]) return 'address or number taken'
  const isMeant = action?.toUpperCase() === 'UPDATE'
  return !isMeant && hasOnlyNumberOf(user, sent, Boolean(key)) ? `the number is that of ${user.alias}` : undefined
}
