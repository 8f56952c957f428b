import type { Id, Iso } from '@/shell/records'
import type { ImportError } from '@/user/data/UserImport'
import { isRecord, textOf } from '../frame/call'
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

export interface ImportRow {
  data: { fieldId: string; value: string }[]
  /** Whom the row has created or invited. */
  userId?: Id
  state?: string
  errors?: ImportError[]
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
}

export interface UserImport {
  id: Id
  filename: string
  lastModified: Iso
  state: string
  definitions: ImportColumn[]
  records: LargeMap<ImportRow>
  counts: typeof noCounts
}

export const importsOf = ownRecords('imports', () => new Map<Id, UserImport>())

/** An import runs in this process only: one that was running when the last one ended is over, as if it had been cancelled. */
export function startImports(tenant: Tenant) {
  onDeletedField(tenant, (id) => forgetColumns(tenant, id))
  takeRows(tenant)
  for (const table of importsOf(tenant).values()) {
    if (!table.state.startsWith('RUN')) continue
    table.state = 'CANCEL'
    touch(table)
  }
}

/** By their place in the table. */
const asRecords = (rows: ImportRow[]) => new LargeMap(rows.map((row, index) => [String(index), row]))

/** In earlier versions the rows were a part of the table, and named whom they have created by the first code. */
function takeRows(tenant: Tenant) {
  const idsByCode = new Map(allRegistrations(tenant).map(({ code, user }) => [code, user.id]))
  for (const table of importsOf(tenant).values()) {
    const records = table.records as unknown as (ImportRow & { code?: string })[] | LargeMap<ImportRow>
    if (Array.isArray(records))
      table.records = asRecords(
        records.map(({ code = '', ...row }) => ({ ...row, userId: row.userId ?? idsByCode.get(code) })),
      )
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

const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

function columnFrom(tenant: Tenant, sent: Record<string, unknown>): ImportColumn {
  const mappings = listOf(sent.multiAttributeMappings)
  const isGone = sent.type === 'CUSTOM_FIELD' && !fieldNamed(tenant, sent.customFieldId, sent.fieldCreatedAt)
  const column = {
    fieldId: Number(sent.fieldId),
    fieldName: textOf(sent.fieldName),
    type: textOf(sent.type) || 'NO_MAPPING',
    customFieldId: Number(sent.customFieldId) ? `${Number(sent.customFieldId)}` : undefined,
    refId: sent.refId === true || undefined,
    multiAttributeMappings: Array.isArray(sent.multiAttributeMappings)
      ? mappings.map(({ original, id }) => ({ original: textOf(original), id: textOf(id) || undefined }))
      : undefined,
  }
  return isGone ? { ...column, ...unassigned } : column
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
    definitions: listOf(sent.definitions).map((column) => columnFrom(tenant, column)),
    records: asRecords(records),
    counts: { ...noCounts, countTotal: records.length },
  }
  touch(table)
  importsOf(tenant).set(id, table)
  return table
}
