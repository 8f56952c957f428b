import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { nameInCell, partsOf } from '@/user/data/UserImport'
import { nameFrom } from '../frame/call'
import { noteEdit } from '../frame/edits'
import { secretId, touch, type Tenant } from '../frame/tenant'
import { asInProfiles, isLandline, mistakeIn, phoneMistakeIn, signInPhone } from './importValues'
import { conflictOf, fieldNamed, isSuperiorByProfile, writeValues } from './profile'
import { addRegistration, invitationAddress, registrationOf, remind, REMINDERS } from './registrations'
import { plainColumns, type ImportColumn, type ImportRow } from './userImport'
import { activateUser, deactivateUser, deleteUser, displayName, findByPhone, newUser, slotOf } from './users'
import { haveSameName, logins, peopleOf, type Reason, type Sent } from './whoIs'

export type Outcome = 'SKIPPED' | 'CREATED' | 'INVITED' | 'UPDATED' | 'ACTIVATED' | 'DEACTIVATED' | 'DELETED' | 'ERROR'
type Result = { state: Outcome; userId?: Id; errors?: ImportRow['errors'] }
const failed = (reason: Reason): Result => ({ state: 'ERROR', errors: [reason] })

/** An import that is under way: reads all rows, and then does what each wants. */
export function newRun(tenant: Tenant, columns: ImportColumn[], invite: boolean, admin: User) {
  const key = columns.find(({ refId }) => refId)
  const people = peopleOf(tenant, key && slotOf(Number(key.customFieldId)))
  /** Who was deleted, locked out or let in again. */
  return { tenant, columns, invite, admin, people, changedAccounts: new Set<User>() }
}
type Run = ReturnType<typeof newRun>

/** Reads a row. Lists hold landlines, too: nobody gets codes there, but some sign in with one already. */
export function readRow({ tenant, columns, people }: Run, row: ImportRow) {
  const { action: word, ...sent } = valuesOf(tenant, columns, row)
  const [action, remarks] = [word?.toUpperCase(), [] as Reason[]]
  const { mobilePhoneNumber: about = '' } = sent
  const isUnfit = isLandline(tenant, about) || (sent.username && phoneMistakeIn(sent))
  if (isUnfit && !findByPhone(tenant, about)) {
    delete sent.mobilePhoneNumber
    remarks.push({ value: 'no_phone_number', about })
  }
  people.expect(sent, action)
  return { row, sent, action, remarks }
}
export type ReadRow = ReturnType<typeof readRow>

/** Does what a row wants, and says what came of it, and whom it has found. */
export function applyRow(run: Run, { row, sent: values, action: wanted, remarks }: ReadRow, isLastTry: boolean) {
  const { people } = run
  const sent = { ...values }
  const errors = [...remarks, ...people.leaveShared(sent)]
  const { user, error } = people.find(sent, wanted, isLastTry)
  // Whoever is back can have another phone and team by now: apart from that, the row is like one without an action.
  const isBack = user && wanted === 'ACTIVATE'
  const action = isBack ? undefined : wanted
  if (isBack) {
    activateUser(user)
    touch(user)
    run.changedAccounts.add(user)
  }
  // Whoever uses the app has chosen its language. Lists have that of the family, which the app may not know.
  if (!action && user?.state === 'CONFIRMED') delete sent.language
  if (user && isLastTry) errors.push(...people.leaveShared(sent, user))
  if (action === 'SKIP') return { state: 'SKIPPED' as const, errors: [], foundId: user?.id }
  const isWritten = !action || action === 'UPDATE'
  // Lists of all staff also hold seasonal workers who are back.
  if (user && !user.enabled && isWritten) errors.push({ value: 'deactivated' })
  // An export repeats what was put right, and what somebody else still has can come later.
  const news = logins.filter((slot) => isWritten && values[slot] !== user?.[slot] && (sent[slot] || !user?.[slot]))
  const own = !action && user ? people.ownOf(user, sent) : []
  for (const name of own) delete sent[name]
  if (own.length) errors.push({ value: 'own_address', about: user?.alias })
  const reason = error ?? (user && !action && people.isMet(user) ? { value: 'named_before' as const } : undefined)
  const result = reason ? failed(reason) : act(run, row, user, sent, action)
  const { listed } = registrationOf(run.tenant, user?.id ?? result.userId ?? '') ?? {}
  if (listed && result.state !== 'ERROR') for (const slot of news) listed[slot] = values[slot]
  if (isBack && (isLastTry || result.state !== 'ERROR')) result.state = 'ACTIVATED'
  return { errors, ...result, foundId: user?.id }
}

function act(run: Run, row: ImportRow, user: User | undefined, sent: Sent, wanted?: string): Result {
  const { tenant, columns, admin, people, changedAccounts } = run
  const action = wanted ?? (user ? 'UPDATE' : 'CREATE')
  const mistake = ['CREATE', 'UPDATE'].includes(action) && mistakeIn(tenant, sent, user)
  if (mistake) return failed(mistake)
  if (action === 'CREATE') return user ? failed({ value: 'exists' }) : create(run, sent)
  if (!user) return failed({ value: 'unknown_user' })
  if (user === admin && ['DEACTIVATE', 'DELETE'].includes(action)) return failed({ value: 'own_account' })
  if (action === 'UPDATE') {
    const choices = columns.filter(({ multiAttributeMappings }) => multiAttributeMappings)
    Object.assign(sent, valuesOf(tenant, choices, row, user))
    if (!sent.firstname && user.firstname && haveSameName(user, sent)) delete sent.lastname
    return update(run, user, sent)
  }
  const isAgain = people.isMet(user) && user.invitationSent
  people.meet(user)
  if (action === 'INVITE') return inviteUser(tenant, user, isAgain)
  if (action === 'DEACTIVATE') deactivateUser(tenant, user, admin)
  else if (action === 'DELETE') deleteUser(tenant, user, admin)
  else return failed({ value: 'unknown_action', about: wanted })
  touch(user)
  changedAccounts.add(user)
  return { state: `${action}D` as Outcome }
}

function update(run: Run, user: User, sent: Sent): Result {
  const { tenant, invite } = run
  const before = JSON.stringify(user)
  const isLeftOut = invitationAddress(tenant, user) && !user.invitationSent
  const failure = writeRow(run, user, sent)
  if (failure) return failure
  if (JSON.stringify(user) === before) return { state: 'SKIPPED' }
  noteEdit(user)
  // The earlier invitation lies at the wrong address, and its code opens nothing any more, or there was no address.
  const isLost = !isLeftOut && !user.invitationSent && user.state === 'INVITED' && invitationAddress(tenant, user)
  if (invite && isLost && user.enabled) remind(tenant, user)
  return { state: 'UPDATED', userId: isLost ? user.id : undefined }
}

/**
 * Writes a row into the user's record, unless somebody else has a value that only one can have. Files have no alias: it follows
 * the names, as in the profile's form. Searches, tickets and exports go by it. The role of a superior goes with the last option
 * that brings it, too.
 */
function writeRow({ tenant, admin, people }: Run, user: User, sent: Sent) {
  // Whoever has only “Keller, Tom” is asked for a first name, too.
  const [lastname, firstname, ...others] = sent.firstname ? [] : (sent.lastname?.split(/, */) ?? [])
  if (firstname && !others.length) Object.assign(sent, { lastname, firstname })
  const conflict = conflictOf(tenant, user, sent)
  if (conflict?.field) return failed({ value: 'value_taken', fieldNames: conflict.field.names })
  if (conflict) return failed({ value: 'somebody_else', about: conflict.owner?.alias })
  const former = displayName(user.firstname, user.lastname)
  const wasSuperior = isSuperiorByProfile(tenant, user)
  writeValues(tenant, user, asInProfiles(tenant, user, sent), admin)
  if (wasSuperior && !isSuperiorByProfile(tenant, user)) user.superior = false
  const name = displayName(user.firstname, user.lastname)
  if (name !== former) {
    user.alias = name
    Object.assign(registrationOf(tenant, user.id) ?? {}, { invitedAs: name })
  }
  if (sent.language) user.language = sent.language.toLowerCase()
  people.meet(user)
  return undefined
}

const fieldOf = (type: string) =>
  type === 'ACTION' ? 'action' : plainColumns.find((column) => column.type === type)?.field

/** A row's values by the names of the user's fields. Empty cells and unknown options say nothing. */
function valuesOf(tenant: Tenant, columns: ImportColumn[], row: ImportRow, user?: User) {
  const values: Sent = {}
  for (const column of columns) {
    const cell = nameFrom(row.data.find(({ fieldId }) => fieldId === String(column.fieldId))?.value)
    const name = column.type === 'CUSTOM_FIELD' ? slotOf(Number(column.customFieldId)) : fieldOf(column.type)
    const value = column.multiAttributeMappings ? optionsIn(tenant, column, cell, user) : cell
    if (name && value) values[name] = name === 'mobilePhoneNumber' ? signInPhone(tenant, value) : value
  }
  return values
}

/** The ids of the options that a cell names. Two can have one name: people keep the one that they have. */
function optionsIn(tenant: Tenant, { customFieldId, multiAttributeMappings }: ImportColumn, cell: string, user?: User) {
  const held = user?.[slotOf(Number(customFieldId))]?.split(',') ?? []
  const options = fieldNamed(tenant, customFieldId)?.multiSelectAttributes ?? []
  const heldNamed = (part: string) =>
    options.find(
      ({ multiSelectAttributeId: id, names }) =>
        held.includes(id) && Object.values(names).some((name) => nameInCell(name) === part),
    )?.multiSelectAttributeId
  return partsOf(cell)
    .map((part) => multiAttributeMappings!.find(({ original }) => original === part)?.id ?? heldNamed(part))
    .filter(Boolean)
    .join(',')
}

function create(run: Run, sent: Sent): Result {
  const { tenant, invite, admin } = run
  if (!sent.lastname) return failed({ value: 'no_lastname' })
  const user = newUser({ id: secretId('u'), state: 'INVITED', invitedBy: admin.id, language: admin.language })
  const failure = writeRow(run, user, sent)
  if (failure) return failure
  tenant.users.set(user.id, user)
  addRegistration(tenant, user)
  return invite && invitationAddress(tenant, user) ? inviteUser(tenant, user) : { state: 'CREATED', userId: user.id }
}

function inviteUser(tenant: Tenant, user: User, isAgain = false): Result {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) return failed({ value: 'registered' })
  if (!user.enabled) return failed({ value: 'deactivated' }) // no code would lead in
  if (!invitationAddress(tenant, user))
    return failed({ value: user.mobilePhoneNumber ? 'only_phone_number' : 'no_address' })
  if (isAgain || registration.reminders >= REMINDERS) return { state: 'SKIPPED', errors: [{ value: 'reminded' }] }
  remind(tenant, user)
  return { state: 'INVITED', userId: user.id }
}
