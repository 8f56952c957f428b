import type { Id, Iso, Multilingual } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isRecord, textOf } from '../frame/call'
import { newId, ownRecords, touch, type Tenant } from '../frame/tenant'
import { conflictOf, writeProfile } from './profile'
import { addRegistration, allRegistrations, registrationOf, remind } from './registrations'
import { displayName, findByAddress, findByPhone, newUser, presentUsers, slotOf } from './users'

export interface ImportColumn {
  fieldId: number
  fieldName: string
  type: string
  customFieldId?: string
  refId?: boolean
  multiAttributeMappings?: { original: string; id?: string }[]
}

export interface ImportRow {
  data: { fieldId: string; value: string }[]
  code?: string
  state?: string
  errors?: { value: string; fieldNames?: Multilingual }[]
}

const noCounts = {
  countTotal: 0,
  countCreated: 0,
  countInvited: 0,
  countUpdated: 0,
  countActivated: 0,
  countDeactivated: 0,
  countDeleted: 0,
  countError: 0,
}

export interface UserImport {
  id: Id
  filename: string
  lastModified: Iso
  state: string
  definitions: ImportColumn[]
  records: ImportRow[]
  counts: typeof noCounts
}

export const importsOf = ownRecords(() => new Map<Id, UserImport>())

const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

function columnFrom(sent: Record<string, unknown>): ImportColumn {
  const mappings = listOf(sent.multiAttributeMappings)
  return {
    fieldId: Number(sent.fieldId),
    fieldName: textOf(sent.fieldName),
    type: textOf(sent.type) || 'NO_MAPPING',
    customFieldId: Number(sent.customFieldId) ? `${Number(sent.customFieldId)}` : undefined,
    refId: sent.refId === true || undefined,
    multiAttributeMappings: Array.isArray(sent.multiAttributeMappings)
      ? mappings.map(({ original, id }) => ({ original: textOf(original), id: textOf(id) || undefined }))
      : undefined,
  }
}

/** Stores a table as a draft; one that has run before starts anew. */
export function saveImport(tenant: Tenant, sent: Record<string, unknown>, id = newId('i')) {
  const records = listOf(sent.records).map(({ data }) => ({
    data: listOf(data).map((cell) => ({ fieldId: String(cell.fieldId), value: textOf(cell.value) })),
  }))
  const table: UserImport = {
    id,
    filename: textOf(sent.filename),
    lastModified: '',
    state: 'DRAFT',
    definitions: listOf(sent.definitions).map(columnFrom),
    records,
    counts: { ...noCounts, countTotal: records.length },
  }
  touch(table)
  importsOf(tenant).set(id, table)
  return table
}

const RUN_TIME = 5000

export type RunAction = 'RUN' | 'RUN_AND_INVITE' | 'INVITE'
const results: Record<RunAction, { during: string; after: string }> = {
  RUN: { during: 'RUN_WITHOUT_INVITATION', after: 'DONE_RUN_WITHOUT_INVITATION' },
  RUN_AND_INVITE: { during: 'RUN_INVITATION', after: 'DONE_RUN_WITH_INVITATION' },
  INVITE: { during: 'RUN_INVITATION', after: 'DONE_RUN_INVITATION' },
}

/** Runs for a while, so that it can be watched and cancelled, and changes the users at the end. */
export function startImport(tenant: Tenant, table: UserImport, action: RunAction, admin: User, runTime = RUN_TIME) {
  const { during, after } = results[action]
  table.state = during
  touch(table)
  const started = table.lastModified
  const timer = setTimeout(() => {
    if (table.state !== during || table.lastModified !== started) return // cancelled, perhaps started again
    if (action === 'INVITE') inviteCreated(tenant, table)
    else applyRows(tenant, table, action === 'RUN_AND_INVITE', admin)
    table.state = after
    touch(table)
  }, runTime)
  timer.unref()
}

function inviteCreated(tenant: Tenant, { records, counts }: UserImport) {
  const codes = new Set(records.map((row) => row.code).filter(Boolean))
  for (const { code, user, completed } of allRegistrations(tenant)) {
    if (!codes.has(code) || completed || user.invitationSent || !hasAddress(user)) continue
    remind(tenant, user)
    counts.countInvited++
    counts.countCreated--
  }
}

const hasAddress = (user: User) => user.emailExists || user.mobilePhoneNumberExists

export function applyRows(tenant: Tenant, table: UserImport, invite: boolean, admin: User) {
  const counts = { ...noCounts, countTotal: table.records.length }
  for (const row of table.records) {
    const { state, code, errors } = applyRow(tenant, table.definitions, row, invite, admin)
    Object.assign(row, { state, code, errors })
    const counter = outcomes[state]
    if (counter) counts[counter]++
  }
  table.counts = counts
}

type Outcome = 'SKIPPED' | 'CREATED' | 'INVITED' | 'UPDATED' | 'ACTIVATED' | 'DEACTIVATED' | 'DELETED' | 'ERROR'
const outcomes: Record<Outcome, keyof typeof noCounts | undefined> = {
  SKIPPED: undefined,
  CREATED: 'countCreated',
  INVITED: 'countInvited',
  UPDATED: 'countUpdated',
  ACTIVATED: 'countActivated',
  DEACTIVATED: 'countDeactivated',
  DELETED: 'countDeleted',
  ERROR: 'countError',
}

type Result = { state: Outcome; code?: string; errors?: ImportRow['errors'] }
const failed = (value: string, fieldNames?: Multilingual): Result => ({
  state: 'ERROR',
  errors: [{ value, fieldNames }],
})

function applyRow(tenant: Tenant, columns: ImportColumn[], row: ImportRow, invite: boolean, admin: User): Result {
  const { action: wanted, ...sent } = valuesOf(columns, row)
  const user = findUser(tenant, columns, sent)
  const action = wanted?.toUpperCase() ?? (user ? 'UPDATE' : 'CREATE')
  if (action === 'SKIP') return { state: 'SKIPPED' }
  if (action === 'CREATE') return user ? failed('user exists already') : create(tenant, sent, invite, admin)
  if (!user) return failed('no such user')
  if (action === 'INVITE') return inviteUser(tenant, user)
  if (action === 'UPDATE') {
    const conflict = conflictOf(tenant, user, sent)
    if (conflict) return failed(conflict.message, conflict.field?.names)
    writeProfile(tenant, user, sent, admin)
    if (sent.language) user.language = sent.language
  } else if (action === 'ACTIVATE' || action === 'DEACTIVATE') user.enabled = action === 'ACTIVATE'
  else if (action === 'DELETE') user.state = 'DELETED'
  else return failed(`unknown action ${wanted}`)
  touch(user)
  return { state: `${action}D` as Outcome }
}

const plainColumns: Record<string, string> = {
  ID: 'id',
  ACTION: 'action',
  LANGUAGE: 'language',
  LOGIN_EMAIL_ADDRESS: 'username',
  LOGIN_MOBILE_PHONE_NUMBER: 'mobilePhoneNumber',
  FIRSTNAME: 'firstname',
  LASTNAME: 'lastname',
}

/** A row's values by the names of the user's fields. Empty cells say nothing. */
function valuesOf(columns: ImportColumn[], row: ImportRow) {
  const values: Record<string, string> = {}
  for (const { fieldId, type, customFieldId, multiAttributeMappings } of columns) {
    const value = row.data.find((cell) => cell.fieldId === String(fieldId))?.value.trim()
    const name = type === 'CUSTOM_FIELD' ? slotOf(Number(customFieldId)) : plainColumns[type]
    if (name && value) values[name] = multiAttributeMappings ? mapped(value, multiAttributeMappings) : value
  }
  return values
}

const mapped = (value: string, mappings: { original: string; id?: string }[]) =>
  value
    .split(';')
    .map((part) => mappings.find(({ original }) => original === part.trim())?.id)
    .filter(Boolean)
    .join(',')

/** By id, else by the field that identifies users, else by address or number. */
function findUser(tenant: Tenant, columns: ImportColumn[], sent: Record<string, string>) {
  const byId = presentUsers(tenant).find((user) => user.id === sent.id)
  const key = columns.find((column) => column.refId && sent[slotOf(Number(column.customFieldId))])
  const slot = slotOf(Number(key?.customFieldId))
  const byKey = key && presentUsers(tenant).find((user) => user[slot] === sent[slot])
  return (
    byId ?? byKey ?? findByAddress(tenant, sent.username ?? '') ?? findByPhone(tenant, sent.mobilePhoneNumber ?? '')
  )
}

function create(tenant: Tenant, sent: Record<string, string>, invite: boolean, admin: User): Result {
  if (!sent.lastname) return failed('last name is missing')
  const user = newUser({
    id: newId('u'),
    state: 'INVITED',
    invitedBy: admin.id,
    language: sent.language ?? admin.language,
    notSearchable: Boolean(tenant.properties.userNotSearchable),
  })
  const conflict = conflictOf(tenant, user, sent)
  if (conflict) return failed(conflict.message, conflict.field?.names)
  writeProfile(tenant, user, sent, admin)
  user.alias = displayName(user.firstname, user.lastname)
  tenant.users.set(user.id, user)
  const { code } = addRegistration(tenant, user)
  if (!invite || !hasAddress(user)) return { state: 'CREATED', code }
  return { ...inviteUser(tenant, user), code }
}

function inviteUser(tenant: Tenant, user: User): Result {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) return failed('already registered')
  if (!hasAddress(user)) return failed('no address to send the invitation to')
  if (!user.invitationSent) remind(tenant, user)
  return { state: 'INVITED', code: registration.code }
}
