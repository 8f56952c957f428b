import type { Id } from '@/shell/records'
import { wordsOfName } from '@/ui/utilities/findText'
import { normalForm } from '@/ui/utilities/normalForm'
import type { User } from '@/user/data/User'
import { withoutZeros } from '@/user/data/UserImport'
import type { KeyUnder } from '@/shell/languages/texts'
import type { Tenant } from '../frame/tenant'
import { isAllowedAddress } from './allowedAddress'
import { displayName, plainPhone, presentUsers, slotOf, type Address } from './users'
import type { ImportColumn } from './userImport'

type Sent = Record<string, string>
/** The end of a text's key, and whom or what the text names. */
export interface Reason {
  value: KeyUnder<'users.import_error'>
  about?: string
}

export const hasAddress = ({ username, mobilePhoneNumber }: Address) => Boolean(username ?? mobilePhoneNumber)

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

/** The column whose values identify people, if this row has one. */
export const keyIn = (columns: ImportColumn[], sent: Sent) => {
  const key = columns.find((column) => column.refId && sent[slotOf(Number(column.customFieldId))])
  return key && slotOf(Number(key.customFieldId))
}

/**
 * Finds those with a row's name whom nothing tells apart from the row's person: neither number nor an earlier row of their
 * own. Another address or phone doesn't: most who seem to be new by it have changed theirs.
 */
export function namesakesOf(tenant: Tenant, columns: ImportColumn[], sent: Sent, met: Set<Id>) {
  if (!sent.lastname) return []
  const name = displayName(sent.firstname, sent.lastname)
  const slot = keyIn(columns, sent)
  const isApart = (user: User) => (slot && user[slot]) || ((hasAddress(sent) || slot) && met.has(user.id))
  // A list can have whole names in one column.
  const isWhole = (user: User) =>
    !sent.firstname && user.lastname && sent.lastname!.includes(user.lastname) && isNamed(user, sent.lastname)
  const hasName = (user: User) => displayName(user.firstname, user.lastname) === name || isWhole(user)
  return presentUsers(tenant).filter((user) => !isApart(user) && hasName(user))
}

/** The words of a name as they are compared: payroll systems write "Mueller" for "Müller". */
const plainWords = (name?: string) => wordsOfName(name).map((word) => normalForm(word).replace(/([aou])e/g, '$1'))
const givenNameIn = (name: string) => plainWords(name.split(',').at(-1))[0] ?? ''
/** Whether a text is somebody's whole name: lists can have it in one column. */
export const isNamed = ({ firstname, lastname }: User, text?: string) =>
  plainWords(text).toSorted().join(' ') === plainWords(displayName(firstname, lastname)).toSorted().join(' ')
/** The names by which people are compared. Of a last name the end counts: many have a "von" or "de la" in common. */
const namesOf = ({ firstname, lastname }: Pick<User, 'firstname' | 'lastname'>) => [
  ...plainWords(firstname),
  ...plainWords(lastname).slice(-1),
]

export function haveNameInCommon(user: User, sent: Sent) {
  const known = namesOf(user)
  return namesOf(sent).some((word) => known.includes(word))
}

/** Whether one is a short form of the other counts too: people call themselves "Max" whom the file calls "Maximilian". */
const haveFirstNameInCommon = (user: User, sent: Sent) =>
  plainWords(user.firstname).some((known) =>
    plainWords(sent.firstname).some((word) => known.startsWith(word) || word.startsWith(known)),
  )

/**
 * Numbers and phones of people who leave go to others, "0" or "to follow" stands where somebody has no number yet, and
 * families share address, phone and last name. A row that has nothing else in common with its user would hand the account
 * over, with all that lies in it.
 */
function isSomebodyElse(user: User, sent: Sent, hasKey: boolean) {
  // A list can have whole names in one column: "Tom Keller" or "Keller, Tom".
  const isWhole = !hasKey && !sent.firstname && plainWords(sent.lastname).length > 1
  if (isWhole) return !plainWords(displayName(user.firstname, user.lastname)).includes(givenNameIn(sent.lastname!))
  if (!user.firstname || !user.lastname || !sent.firstname || !sent.lastname) return false
  const hasSameAddress = sent.username && sent.username.toLowerCase() === user.username?.toLowerCase()
  const hasOtherName = namesOf({ lastname: user.lastname }).some((word) => !plainWords(sent.lastname).includes(word))
  if (!hasKey) return !haveFirstNameInCommon(user, sent) || (!hasSameAddress && hasOtherName)
  if (hasSameAddress) return false
  if (sent.mobilePhoneNumber && sent.mobilePhoneNumber === user.mobilePhoneNumber) return false
  return !haveNameInCommon(user, sent)
}

/**
 * Why a row can't mean the person whom it has found. Files hold rows twice, too: without a word on what to do, a later row
 * never overwrites what an earlier one has written.
 */
export function mixUpOf(
  user: User,
  columns: ImportColumn[],
  sent: Sent,
  action: string | undefined,
  met: Set<Id>,
): Reason | undefined {
  if (user.id !== sent.id) {
    const slot = keyIn(columns, sent)
    const key = slot && user[slot]
    if (key && withoutZeros(key) !== withoutZeros(sent[slot])) return { value: 'address_taken' }
    if (action?.toUpperCase() !== 'UPDATE' && isSomebodyElse(user, sent, Boolean(key && key === sent[slot])))
      return { value: 'somebody_else', about: user.alias }
  }
  return !action && met.has(user.id) ? { value: 'named_before' } : undefined
}
