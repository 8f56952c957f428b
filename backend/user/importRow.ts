import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { nameInCell, partsOf, withoutZeros, type ImportError } from '@/user/data/UserImport'
import { nameFrom } from '../frame/call'
import { noteEdit } from '../frame/edits'
import { secretId, touch, type Tenant } from '../frame/tenant'
import {
  hasAddress,
  haveNameInCommon,
  isNamed,
  keyIn,
  mistakeIn,
  mixUpOf,
  namesakesOf,
  phoneMistakeIn,
  type Reason,
} from './importChecks'
import { asInProfiles, isLandline, signInPhone } from './importValues'
import { conflictOf, fieldsOf, isSuperiorByProfile, writeValues } from './profile'
import { addRegistration, invitationAddress, registrationOf, remind } from './registrations'
import { plainColumns, type ImportColumn, type ImportRow } from './userImport'
import {
  activateUser,
  deactivateUser,
  deleteUser,
  displayName,
  findByAddress,
  findByPhone,
  findPresent,
  isAddressOf,
  newUser,
  slotOf,
} from './users'

export type Outcome = 'SKIPPED' | 'CREATED' | 'INVITED' | 'UPDATED' | 'ACTIVATED' | 'DEACTIVATED' | 'DELETED' | 'ERROR'
type Result = { state: Outcome; userId?: Id; errors?: ImportRow['errors'] }
type Sent = Record<string, string>
const failed = (value: Reason['value'], more: Omit<ImportError, 'value'> = {}): Result => ({
  state: 'ERROR',
  errors: [{ value, ...more }],
})
/** The address or number is somebody else's, or the value of a field that tells people apart. */
const taken = ({ field }: NonNullable<ReturnType<typeof conflictOf>>) =>
  field ? failed('value_taken', { fieldNames: field.names }) : failed('address_taken')

interface Run {
  tenant: Tenant
  columns: ImportColumn[]
  rows: ImportRow[]
  invite: boolean
  /** The administrator who has started the import. */
  admin: User
  /** The ids of the users whom the rows so far have named. */
  met: Set<Id>
  /** Who was deleted, locked out or let in again. */
  changedAccounts: Set<User>
}

/** Takes a number out of a row that nobody can sign in with. Lists hold landlines, too, with which some already do. */
function leaveUnfitPhone({ tenant, columns }: Run, sent: Sent, action?: string): Reason[] {
  const { mobilePhoneNumber: about = '' } = sent
  const isOffice = isLandline(tenant, about)
  const owner = isOffice && findByPhone(tenant, about)
  const isOwn = owner && !mixUpOf(owner, columns, sent, action, new Set())
  const isUnfit = (isOffice && !isOwn) || (sent.username && phoneMistakeIn(sent))
  if (!isUnfit) return []
  delete sent.mobilePhoneNumber
  return [{ value: 'no_phone_number', about }]
}

/** Takes the address or phone out of a row that somebody else in an earlier one has: families and departments share theirs. */
function leaveShared({ tenant, columns, met }: Run, sent: Sent) {
  return (['username', 'mobilePhoneNumber'] as const).flatMap((slot) => {
    const owner = findUser(tenant, [], { [slot]: sent[slot] ?? '' })
    const reason = owner && met.has(owner.id) && mixUpOf(owner, columns, sent, undefined, met)
    if (!reason || reason.value === 'named_before') return []
    delete sent[slot]
    return reason
  })
}

/** Does what a row of the table wants, and says what came of it, and whom it has found. */
export function applyRow(run: Run, row: ImportRow) {
  const { action, ...sent } = valuesOf(run, row)
  const leftOut = leaveUnfitPhone(run, sent, action)
  const found = findUser(run.tenant, run.columns, sent)
  const shared = found && !action ? leaveShared(run, sent) : []
  const remarks = [leftOut, shared].flat()
  const known = shared.length ? findUser(run.tenant, run.columns, sent) : found
  const namesakes = known || (action && !isUpdate(action)) ? [] : namesakesOf(run.tenant, run.columns, sent, run.met)
  const user = known ?? namesakes.find((one) => namesakes.length === 1 && isMeant(run, row, one, sent, action))
  if (!user && namesakes[0]) return failed('namesake', { about: namesakes[0].alias })
  // Lists of all staff also hold seasonal workers who are back.
  if (user && !user.enabled && (!action || isUpdate(action))) remarks.push({ value: 'deactivated' })
  const own = !action && user?.state === 'CONFIRMED' && ownSlot(run, user)
  if (own && sent[own] && !isAddressOf(user, sent[own])) {
    delete sent[own]
    remarks.push({ value: 'own_address' })
  }
  return { errors: remarks, ...act(run, row, user, sent, action), foundId: user?.id }
}

/** Whether later rows can tell whom this one means: families share an address, and two people can have one name. */
export const isUnclear = (run: Run, row: ImportRow, { state }: Result) =>
  state === 'ERROR' && !valuesOf(run, row).action

function act(run: Run, row: ImportRow, user: User | undefined, sent: Sent, wanted?: string): Result {
  const { tenant, columns, invite, admin, met, changedAccounts } = run
  const action = wanted?.toUpperCase() ?? (user ? 'UPDATE' : 'CREATE')
  const isWritten = action === 'CREATE' || action === 'UPDATE'
  const mistake = (isWritten && mistakeIn(tenant, sent, user)) || (user && mixUpOf(user, columns, sent, wanted, met))
  if (action === 'SKIP') return { state: 'SKIPPED' }
  if (mistake) return failed(mistake.value, mistake)
  if (user) {
    keepUnclearOptions(run, row, user, sent)
    keepZeros(columns, user, sent)
    if (!sent.firstname && isNamed(user, sent.lastname)) delete sent.lastname
  }
  if (action === 'CREATE') return user ? failed('exists') : create(tenant, sent, invite, admin, met)
  if (!user) return failed('unknown_user')
  if (user === admin && ['DEACTIVATE', 'DELETE'].includes(action)) return failed('own_account')
  if (action === 'UPDATE') return update(run, user, sent)
  met.add(user.id)
  if (action === 'INVITE') return inviteUser(tenant, user)
  if (action === 'ACTIVATE') activateUser(user)
  else if (action === 'DEACTIVATE') deactivateUser(tenant, user, admin)
  else if (action === 'DELETE') deleteUser(tenant, user, admin)
  else return failed('unknown_action', { about: wanted })
  touch(user)
  changedAccounts.add(user)
  return { state: `${action}D` as Outcome }
}

function update({ tenant, invite, admin, met }: Run, user: User, sent: Record<string, string>): Result {
  const conflict = conflictOf(tenant, user, sent)
  if (conflict) return taken(conflict)
  met.add(user.id)
  const before = JSON.stringify(user)
  const isLeftOut = invitationAddress(tenant, user) && !user.invitationSent
  writeRow(tenant, user, sent, admin)
  if (sent.language) user.language = sent.language.toLowerCase()
  if (JSON.stringify(user) === before) return { state: 'SKIPPED' }
  noteEdit(user)
  // The earlier invitation lies at the wrong address, and its code opens nothing any more, or there was no address.
  const isLost = !isLeftOut && !user.invitationSent && user.state === 'INVITED' && invitationAddress(tenant, user)
  if (invite && isLost && user.enabled) remind(tenant, user)
  return { state: 'UPDATED', userId: isLost ? user.id : undefined }
}

/**
 * Writes a row into the user's record. Files have no alias: it follows the names, as in the profile's form. Searches,
 * tickets and exports go by it. The role of a superior goes with the last option that brings it, too.
 */
function writeRow(tenant: Tenant, user: User, sent: Record<string, string>, admin: User) {
  const former = displayName(user.firstname, user.lastname)
  const wasSuperior = isSuperiorByProfile(tenant, user)
  writeValues(tenant, user, asInProfiles(tenant, user, sent), admin)
  if (wasSuperior && !isSuperiorByProfile(tenant, user)) user.superior = false
  const name = displayName(user.firstname, user.lastname)
  if (name !== former) user.alias = name
}

const fieldOf = (type: string) =>
  type === 'ACTION' ? 'action' : plainColumns.find((column) => column.type === type)?.field

const valueIn = (row: ImportRow, column: number) =>
  nameFrom(row.data.find(({ fieldId }) => fieldId === String(column))?.value)

/** A row's values by the names of the user's fields. Empty cells and unknown options say nothing. */
function valuesOf({ tenant, columns }: Run, row: ImportRow) {
  const values: Record<string, string> = {}
  for (const { fieldId, type, customFieldId, multiAttributeMappings } of columns) {
    const value = valueIn(row, fieldId)
    const name = type === 'CUSTOM_FIELD' ? slotOf(Number(customFieldId)) : fieldOf(type)
    const wanted = value && multiAttributeMappings ? mapped(value, multiAttributeMappings) : value
    if (name && wanted) values[name] = type === 'LOGIN_MOBILE_PHONE_NUMBER' ? signInPhone(tenant, wanted) : wanted
  }
  return values
}

type Mappings = NonNullable<ImportColumn['multiAttributeMappings']>
const idOf = (part: string, mappings: Mappings) => mappings.find(({ original }) => original === part)?.id

const mapped = (value: string, mappings: Mappings) =>
  partsOf(value)
    .map((part) => idOf(part, mappings))
    .filter(Boolean)
    .join(',')

/** Two options can have one name: beside those that a cell does tell apart, people keep the one that they have. */
function keepUnclearOptions({ tenant, columns }: Run, row: ImportRow, user: User, sent: Record<string, string>) {
  for (const { fieldId, customFieldId, multiAttributeMappings: mappings } of columns) {
    const slot = slotOf(Number(customFieldId))
    if (!mappings || !sent[slot]) continue
    const unclear = partsOf(valueIn(row, fieldId)).filter((part) => !idOf(part, mappings))
    const options = fieldsOf(tenant).find((field) => slotOf(field.customFieldId) === slot)?.multiSelectAttributes ?? []
    const kept = options.filter(
      ({ multiSelectAttributeId: id, names }) =>
        user[slot]?.split(',').includes(id) && Object.values(names).some((name) => unclear.includes(nameInCell(name))),
    )
    sent[slot] = [sent[slot], ...kept.map(({ multiSelectAttributeId }) => multiSelectAttributeId)].join(',')
  }
}

function keepZeros(columns: ImportColumn[], user: User, sent: Sent) {
  const slot = keyIn(columns, sent)
  if (slot && user[slot]?.endsWith(sent[slot]!) && withoutZeros(user[slot]) === withoutZeros(sent[slot]))
    delete sent[slot]
}

/** Finds the user of a row: by id, else by the field that identifies users, else by address or number. */
function findUser(tenant: Tenant, columns: ImportColumn[], sent: Record<string, string>) {
  const named = tenant.users.get(sent.id ?? '')
  const byId = named?.state === 'DELETED' ? undefined : named
  const slot = keyIn(columns, sent)
  const key = slot && withoutZeros(sent[slot])
  // "17" and "0017" can be two people.
  const isNear = (user: User, number = '') =>
    number.endsWith(key!.slice(-3)) && withoutZeros(number) === key && (!sent.lastname || haveNameInCommon(user, sent))
  const byKey =
    slot &&
    (findPresent(tenant, (user) => user[slot] === sent[slot]) ??
      findPresent(tenant, (user) => isNear(user, user[slot])))
  return (
    byId ?? byKey ?? findByAddress(tenant, sent.username ?? '') ?? findByPhone(tenant, sent.mobilePhoneNumber ?? '')
  )
}

const isUpdate = (action?: string) => action?.toUpperCase() === 'UPDATE'

/** With what somebody came in by a code on paper. Lists don't know it, and would lock them out with another one. */
function ownSlot({ tenant }: Run, user: User) {
  const address = registrationOf(tenant, user.id)?.newAddress
  return (['username', 'mobilePhoneNumber'] as const).find((slot) => isAddressOf(user, address?.[slot] ?? ''))
}

/**
 * Whether a row means the only one with its name. Two people can have one name, also in the file, and whoever brings an address
 * or number gets the account with all that lies in it: that takes the administrator's word, for one row alone.
 */
function isMeant(run: Run, row: ImportRow, user: User, sent: Sent, action?: string) {
  const isListed = !hasAddress(user) || (user.enabled && ownSlot(run, user) && !keyIn(run.columns, sent))
  if (!action && (!isListed || hasAddress(sent) || run.met.has(user.id))) return false
  const [name, own] = [displayName(sent.firstname, sent.lastname), JSON.stringify(valuesOf(run, row))]
  const isRival = (values: Sent) =>
    displayName(values.firstname, values.lastname) === name &&
    (action ? isUpdate(values.action) : !values.action && !hasAddress(values)) &&
    JSON.stringify(values) !== own // files hold rows twice, too
  // To read a row takes longer than to look for a name in it.
  const near = run.rows.filter(({ data }) => data.some(({ value }) => value.includes(sent.lastname!)))
  return !near.some((other) => isRival(valuesOf(run, other)))
}

function create(tenant: Tenant, sent: Record<string, string>, invite: boolean, admin: User, met: Set<Id>): Result {
  if (!sent.lastname) return failed('no_lastname')
  const user = newUser({
    id: secretId('u'),
    state: 'INVITED',
    invitedBy: admin.id,
    language: sent.language?.toLowerCase() ?? admin.language,
  })
  const conflict = conflictOf(tenant, user, sent)
  if (conflict) return taken(conflict)
  writeRow(tenant, user, sent, admin)
  tenant.users.set(user.id, user)
  met.add(user.id)
  addRegistration(tenant, user)
  return invite && invitationAddress(tenant, user) ? inviteUser(tenant, user) : { state: 'CREATED', userId: user.id }
}

function inviteUser(tenant: Tenant, user: User): Result {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) return failed('registered')
  if (!user.enabled) return failed('deactivated') // no code would lead in
  if (!invitationAddress(tenant, user)) return failed(user.mobilePhoneNumber ? 'only_phone_number' : 'no_address')
  if (!user.invitationSent) remind(tenant, user)
  return { state: 'INVITED', userId: user.id }
}
