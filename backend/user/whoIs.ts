import type { Id } from '@/shell/records'
import type { KeyUnder } from '@/shell/languages/texts'
import { wordsOfName } from '@/ui/utilities/findText'
import { normalForm } from '@/ui/utilities/normalForm'
import type { User } from '@/user/data/User'
import { withoutZeros, type ImportError } from '@/user/data/UserImport'
import type { Tenant } from '../frame/tenant'
import { registrationOf } from './registrations'
import { displayName, isAddressOf, isPresent, presentUsers, type Slot } from './users'

/** What a row says of somebody, by the names of the user's fields. */
export type Sent = Record<string, string>
type Person = Sent | User
export type Reason = ImportError & { value: KeyUnder<'users.import_error'> }

/**
 * What a row and a user can have in common, and how much that says: from 10 on they are one person. Numbers, addresses and phones
 * of people who leave go to others, families share them with their last names, and spreadsheets drop zeros, so that none of
 * these is enough alone. Whoever was taken for somebody else would get the account with all that lies in it.
 */
const points = { number: 9, numberInShort: 3, address: 3, phone: 2, former: 1, firstname: 7, lastname: 2, other: -5 }
const SURE = 10
/** Enough with the administrator's word, but more than the address or phone of a leaver. */
const LIKELY = 4
const SAME_NAME = points.firstname + points.lastname

/** The words of a name as they are compared: payroll systems write "Mueller" for "Müller". */
const wordsOf = (name?: string) => wordsOfName(name).map((word) => normalForm(word).replace(/([aou])e/g, '$1'))
/** A whole name in any order: lists can have it in one column. */
const nameOf = ({ firstname, lastname }: Person) => wordsOf(displayName(firstname, lastname)).toSorted().join(' ')
export const haveSameName = (one: Person, other: Person) => nameOf(one) === nameOf(other)

/** First and last names, where they can be told apart: in "Keller, Tom", not in "Tom Keller". */
function namesOf({ firstname, lastname = '' }: Person) {
  const [last, first] = firstname ? [lastname, firstname] : lastname.split(',')
  return { first: wordsOf(first), last: wordsOf(last) }
}

function pointsOfNames(user: User, sent: Sent, isInFile: boolean) {
  const [one, other] = [namesOf(user), namesOf(sent)]
  const isHalf = [one, other].some(({ first, last }) => !first.length && last.length < 2)
  if (isHalf || haveSameName(user, sent)) return SAME_NAME
  // People call themselves "Max" whom the file calls "Maximilian", and many have a "von" or "de la" in common.
  const isShort = (word: string) => other.first.some((long) => long.startsWith(word) || word.startsWith(long))
  const hasLast = one.last.some((word) => word.length > 3 && other.last.includes(word))
  const common = (one.first.some(isShort) ? points.firstname : 0) + (hasLast ? points.lastname : 0)
  return isInFile ? common + points.other : common // Leonard isn't Leo if both are there
}

function pointsOfNumbers(known?: string, sent?: string) {
  if (!known || !sent) return 0
  if (known === sent) return points.number
  return withoutZeros(known) === withoutZeros(sent) ? points.numberInShort : points.other
}

export const logins = ['username', 'mobilePhoneNumber'] as const
const hasLogin = ({ username, mobilePhoneNumber }: Person) => Boolean(username ?? mobilePhoneNumber)

const addTo = <Value>(map: Map<string, Set<Value>>, key: string, value: Value) =>
  map.set(key, (map.get(key) ?? new Set()).add(value))

/** The users as the rows of an import find them. `key` is the field whose values identify people. */
export function peopleOf(tenant: Tenant, key?: Slot) {
  const byMark = new Map<string, Set<User>>()
  const met = new Set<Id>()
  const byName = new Map<string, Set<string>>()
  const knownNames = new Set<string>()
  const inFile = new Set<string | undefined>()

  const numberOf = (person: Person) => (key ? person[key as 'id'] : undefined)
  const marksOf = (person: Person) =>
    [withoutZeros(numberOf(person)), person.username?.toLowerCase(), person.mobilePhoneNumber, nameOf(person)].flatMap(
      (mark) => mark || [], // an export can hold people without a name
    )
  const ownNames = new Set(presentUsers(tenant).map(nameOf))
  const invitedAs = (user: User) => registrationOf(tenant, user.id)?.invitedAs ?? ''
  /** Somebody by the own name and, unless the file has that, by the one of the invitation, if nobody else has it. */
  const knownAs = (user: User): User[] => {
    const invited = { ...user, firstname: '', lastname: invitedAs(user) }
    const isHalf = !invited.lastname.includes(' ') // it would fit anybody
    return isHalf || ownNames.has(nameOf(invited)) || inFile.has(nameOf(user)) ? [user] : [user, invited]
  }
  const marksOfUser = (user: User) => knownAs(user).flatMap(marksOf)
  /** Those who have one of the marks: others may have had it until a row brought them a new one. */
  const usersWith = (marks: string[]) =>
    [...new Set(marks.flatMap((mark) => [...(byMark.get(mark) ?? [])]))].filter(
      (user) => isPresent(user) && marksOfUser(user).some((mark) => marks.includes(mark)),
    )
  const listedOf = (user: User) => registrationOf(tenant, user.id)?.listed ?? {}
  /** Lists repeat for months an address that has been put right here. If they have the new one, too, a namesake has got it. */
  const hasHad = (user: User, sent: Sent) =>
    haveSameName(user, sent) &&
    logins.some((slot) => isAddressOf(listedOf(user), sent[slot] ?? '') && !inFile.has(user[slot]?.toLowerCase()))
  const pointsOfMarks = (user: User, sent: Sent, action?: string) =>
    pointsOfNumbers(numberOf(user), numberOf(sent)) +
    (isAddressOf(user, sent.username ?? '') ? points.address : 0) +
    (isAddressOf(user, sent.mobilePhoneNumber ?? '') ? points.phone : 0) +
    (!action && hasHad(user, sent) ? points.former : 0)
  const scoreOf = (user: User, sent: Sent, action?: string) =>
    Math.max(...knownAs(user).map((one) => pointsOfNames(one, sent, inFile.has(nameOf(user))))) +
    pointsOfMarks(user, sent, action)

  const add = (user: User) => marksOfUser(user).forEach((mark) => addTo(byMark, mark, user))
  tenant.users.forEach(add)

  /** With what somebody came in by a code on paper. Lists don't know it, and would lock them out with another one. */
  function ownSlot(user: User) {
    const address = registrationOf(tenant, user.id)?.newAddress
    return logins.find((slot) => isAddressOf(user, address?.[slot] ?? ''))
  }

  return {
    /** What people have put in on their own, and a row would replace. */
    ownOf(user: User, sent: Sent) {
      const [name, ownName] = [sent, user].map(({ firstname, lastname }) => displayName(firstname, lastname))
      const isRepeated = haveSameName({ lastname: invitedAs(user) }, sent)
      // Lists that have “Yilmaz” for “Yılmaz” go on doing so; one that writes it in another way corrects itself.
      const isOwnName = isRepeated && (name === invitedAs(user) ? name !== ownName : !haveSameName(user, sent))
      const own = user.state === 'CONFIRMED' && ownSlot(user)
      const kept = logins
        .filter((slot) => sent[slot] && !isAddressOf(user, sent[slot]))
        .filter((slot) => slot === own || (isAddressOf(listedOf(user), sent[slot]!) && (user[slot] || !user.enabled)))
      return [...(isOwnName ? ['firstname', 'lastname'] : []), ...kept]
    },
    isMet: (user: User) => met.has(user.id),
    /** To be told of each user whom a row has named, once it is written. */
    meet(user: User) {
      met.add(user.id)
      add(user)
    },

    /** To be told of all rows before the first looks for its user: two who are known by their names alone can have one. */
    expect(sent: Sent, action?: string) {
      marksOf(sent).forEach((mark) => inFile.add(mark))
      const isByName = action ? action === 'UPDATE' : !hasLogin(sent)
      if (isByName) addTo(byName, nameOf(sent), JSON.stringify(sent)) // files hold rows twice, too
      if (isByName && byMark.has(nameOf(sent))) knownNames.add(nameOf(sent))
    },

    /**
     * Takes the address or number of somebody else out of a row: families and departments share theirs. As long as it isn't known
     * whom the row means, only that of people in earlier rows is surely not its own.
     */
    leaveShared: (sent: Sent, known?: User) =>
      logins.flatMap((slot): Reason[] => {
        const address = sent[slot] ?? ''
        const isOther = (user: User) => (known ? user !== known : met.has(user.id) && scoreOf(user, sent) < SURE)
        const owner = usersWith([address.toLowerCase()]).find((user) => isAddressOf(user, address) && isOther(user))
        if (!owner) return []
        delete sent[slot]
        return [{ value: 'somebody_else', about: owner.alias }]
      }),

    /** Finds the user whom a row means, or says why that isn't clear. Nobody is found for newcomers. */
    find(sent: Sent, action?: string, isLastTry?: boolean): { user?: User; error?: Reason } {
      const named = tenant.users.get(sent.id ?? '')
      if (named && isPresent(named)) return { user: named }
      const near = usersWith(marksOf(sent))
        .map((user) => ({ user, score: scoreOf(user, sent, action), isByName: pointsOfMarks(user, sent, action) <= 0 }))
        // Whom another row means isn't the namesake who has an address or number.
        .filter(({ user, isByName }) => !(isByName && met.has(user.id) && (hasLogin(sent) || numberOf(sent))))
        .filter(({ score }) => score > 0)
        .toSorted((one, other) => other.score - one.score)
      const [best, next] = near
      if (!best) return {}
      const { user, score, isByName } = best
      if (score >= SURE) return { user }
      if (isByName && action && action !== 'UPDATE') return {}
      const isAlone = score > (next?.score ?? 0) && !(isByName && (byName.get(nameOf(sent))?.size ?? 0) > 1)
      // Whoever brings an address or number gets the account with all that lies in it: that takes the administrator's word.
      // Sons have their fathers' names: a later row can have the father's address, and a list of newcomers doesn't mean him.
      const isOfKnown = isLastTry && knownNames.size * 2 >= byName.size
      const isListed = !hasLogin(user) || (isOfKnown && user.enabled && (!numberOf(sent) || ownSlot(user)))
      const isMeant = isByName && score === SAME_NAME && !next && isListed && !hasLogin(sent) && !met.has(user.id)
      if (isAlone && (isMeant || (action === 'UPDATE' && score >= LIKELY))) return { user }
      const owner = near.find((each) => !each.isByName)?.user
      return { error: { value: owner ? 'somebody_else' : 'namesake', about: (owner ?? user).alias } }
    },
  }
}
