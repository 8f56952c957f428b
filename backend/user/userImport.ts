import type { Id, Iso } from '@/shell/records'
import type { ImportError } from '@/user/data/UserImport'
import { recordsIn, textOf, type Sent } from '../frame/call'
import { everyMinute } from '../frame/duties'
import { readBytes, type Bytes, type KeptBytes } from '../frame/store/keptBytes'
import { LargeMap } from '../frame/store/large'
import { newId, ownRecords, touch, type Tenant } from '../frame/tenant'
import { fieldNamed, onDeletedField } from './profile'
import { allRegistrations } from './registrations'

export interface ImportColumn {
  fieldId: number
  fieldName: string
  type: string
  customFieldId?: string
  refId?: boolean
  multiAttributeMappings?: { original: string; id?: string }[]
}

/** The columns that everybody has, with the names that exports give them, and the fields of the users. */
export const plainColumns = [
  { type: 'ID', fieldName: 'ID', field: 'id' },
  { type: 'LANGUAGE', fieldName: 'Language', field: 'language' },
  { type: 'LOGIN_EMAIL_ADDRESS', fieldName: 'Login email', field: 'username' },
  { type: 'LOGIN_MOBILE_PHONE_NUMBER', fieldName: 'Login phone number', field: 'mobilePhoneNumber' },
  { type: 'FIRSTNAME', fieldName: 'Given name', field: 'firstname' },
  { type: 'LASTNAME', fieldName: 'Surname', field: 'lastname' },
] as const

/** What has come of a row. */
interface RowOutcome {
  /** Whom the row has created or invited. */
  userId?: Id
  /** Who was there already. Earlier versions haven't noted it. */
  foundId?: Id
  state?: string
  errors?: ImportError[]
}

export interface ImportRow extends RowOutcome {
  data: { fieldId: string; value: string }[]
}

export const noCounts = {
  countTotal: 0,
  countCreated: 0,
  countInvited: 0,
  countUpdated: 0,
  countActivated: 0,
  countDeactivated: 0,
  countDeleted: 0,
  countError: 0,
  /** Who couldn't be invited without an address, and whose account stays deactivated. */
  countUnreached: 0,
  countLockedOut: 0,
}

export interface UserImport {
  id: Id
  filename: string
  lastModified: Iso
  state: string
  definitions: ImportColumn[]
  /** All rows as they were sent, kept as a file: a hundred thousand records would take long to write. */
  sent: Bytes | KeptBytes
  /** By the places of the rows. */
  outcomes: LargeMap<RowOutcome>
  counts: typeof noCounts
}

export const importsOf = ownRecords('imports', () => new Map<Id, UserImport>())

/** Those that this process is working on, each with its newest run: an earlier one may have been taken back. */
export const runningImports = new WeakMap<UserImport, object>()

/** What ran in the last process, or couldn't be kept when it was done, is over as if it had been cancelled. */
function endLost(tenant: Tenant) {
  for (const table of importsOf(tenant).values()) {
    if (!table.state.startsWith('RUN') || runningImports.has(table)) continue
    table.state = 'CANCEL'
    touch(table)
  }
}

export function startImports(tenant: Tenant) {
  onDeletedField(tenant, (id, options) => {
    if (!options) forgetColumns(tenant, id)
  })
  takeRows(tenant)
  endLost(tenant)
  everyMinute(tenant, () => endLost(tenant))
}

export const fileOfRows = (rows: ImportRow[]) =>
  new TextEncoder().encode(JSON.stringify(rows.map(({ data }) => ({ data }))))

export const rowsOf = ({ sent, outcomes }: UserImport) =>
  (JSON.parse(Buffer.from(readBytes(sent)).toString()) as ImportRow[]).map((row, place): ImportRow => {
    return { ...row, ...outcomes.get(String(place)) }
  })

/** In earlier versions the rows were a part of the table, and named whom they have created by the first code. */
function takeRows(tenant: Tenant) {
  const idsByCode = new Map(allRegistrations(tenant).map(({ code, userId }) => [code, userId]))
  for (const table of importsOf(tenant).values()) {
    const { records } = table as { records?: (ImportRow & { code?: string })[] }
    if (!records) continue
    const outcomes = records.map(({ data: _data, code = '', ...outcome }, place) => {
      return [String(place), { ...outcome, userId: outcome.userId ?? idsByCode.get(code) }] as const
    })
    const apart = { sent: fileOfRows(records), outcomes: new LargeMap(outcomes) }
    Object.assign(table, apart, { records: undefined })
  }
}

const unassigned = { type: 'NO_MAPPING', customFieldId: undefined, refId: undefined, multiAttributeMappings: undefined }

/** Takes a profile field out of all imports: later ones take over the columns of those that are done. */
function forgetColumns(tenant: Tenant, customFieldId: number) {
  for (const table of importsOf(tenant).values()) {
    const columns = table.definitions.filter((column) => column.customFieldId === String(customFieldId))
    for (const column of columns) Object.assign(column, unassigned)
    if (columns.length && table.state === 'DRAFT') touch(table)
  }
}

function columnFrom(tenant: Tenant, sent: Sent): ImportColumn {
  const isGone = sent.type === 'CUSTOM_FIELD' && !fieldNamed(tenant, sent.customFieldId, sent.fieldCreatedAt)
  const { multiAttributeMappings: mappings } = sent
  const mapping = ({ original, id }: Sent) => ({ original: textOf(original), id: textOf(id) || undefined })
  const column = {
    fieldId: Number(sent.fieldId),
    fieldName: textOf(sent.fieldName),
    type: textOf(sent.type) || 'NO_MAPPING',
    customFieldId: Number(sent.customFieldId) ? `${Number(sent.customFieldId)}` : undefined,
    refId: sent.refId === true || undefined,
    multiAttributeMappings: Array.isArray(mappings) ? recordsIn(mappings).map(mapping) : undefined,
  }
  return isGone ? { ...column, ...unassigned } : column
}

export const rowsIn = (sent: Sent) =>
  recordsIn(sent.records).map(({ data }): ImportRow => ({
    data: recordsIn(data).map((cell) => ({ fieldId: String(cell.fieldId), value: textOf(cell.value) })),
  }))

/** Stores a table as a draft; one that has run before starts anew. */
export function saveImport(tenant: Tenant, sent: Sent, rows: ImportRow[], file: UserImport['sent'], id = newId('i')) {
  const table: UserImport = {
    id,
    filename: textOf(sent.filename),
    lastModified: '',
    state: 'DRAFT',
    definitions: recordsIn(sent.definitions).map((column) => columnFrom(tenant, column)),
    sent: file,
    outcomes: new LargeMap(),
    counts: { ...noCounts, countTotal: rows.length },
  }
  touch(table)
  importsOf(tenant).set(id, table)
  return table
}
