import type { User } from '@/user/data/User'
import { onForgotten, type Gone } from '../frame/forgotten'
import { touch, type Tenant } from '../frame/tenant'
import { fieldsOf } from './profile'
import { fileOfRows, importsOf, plainColumns, rowsOf, type ImportRow, type UserImport } from './userImport'
import { displayName, slotOf, type Slot } from './users'

type Values = Partial<Record<Slot | 'id' | 'username' | 'mobilePhoneNumber' | 'firstname' | 'lastname', string>>

/** By what a row names its person: files write numbers as people dial them at home. */
function marksOf(values: Values, keys: Slot[]) {
  const marks = {
    id: values.id,
    username: values.username,
    phone: values.mobilePhoneNumber?.replace(/\D/g, '').slice(-8),
    name: displayName(values.firstname, values.lastname),
    ...Object.fromEntries(keys.map((slot) => [slot, values[slot]])),
  }
  return Object.entries(marks).flatMap(([name, value]) => (value ? `${name} ${value.trim().toLowerCase()}` : []))
}

/** Tells a row's values by what is asked of them: of large tables only few columns matter. */
function readerOf({ definitions }: UserImport, keys: Slot[]) {
  const fields = new Map<string, keyof Values>()
  for (const { fieldId, type, customFieldId } of definitions) {
    const slot = keys.find((key) => key === slotOf(Number(customFieldId)))
    const field = plainColumns.find((column) => column.type === type)?.field ?? slot
    if (field && field !== 'language') fields.set(String(fieldId), field)
  }
  return ({ data }: ImportRow) => {
    const values: Values = {}
    for (const { fieldId, value } of data) if (fields.has(fieldId)) values[fields.get(fieldId)!] = value
    return values
  }
}

type Marks = ReadonlyMap<string, Readonly<User>>

/**
 * Takes deleted people out of an import that hasn't begun: it would bring them back. A row with another name stays: somebody
 * else is to get their address or number.
 */
function forgetInDraft(table: UserImport, marks: Marks, keys: Slot[]) {
  const valuesOf = readerOf(table, keys)
  const isTheirs = (row: ImportRow) => {
    const { firstname, lastname, ...address } = valuesOf(row)
    const person = marksOf(address, keys).flatMap((mark) => marks.get(mark) ?? [])[0]
    const isNamed = (name = '', own = '') => !name || name.trim().toLowerCase() === own.trim().toLowerCase()
    return person && isNamed(firstname, person.firstname) && isNamed(lastname, person.lastname)
  }
  const rows = rowsOf(table)
  const others = rows.filter((row) => !isTheirs(row))
  if (others.length === rows.length) return
  Object.assign(table, { sent: fileOfRows(others), counts: { ...table.counts, countTotal: others.length } })
  touch(table)
}

/** Empties the rows of deleted people, but for those that are still to be worked on: these can bring somebody anew. */
function forgetIn(table: UserImport, gone: Gone, marks: Marks, keys: Slot[]) {
  const isRunning = table.state.startsWith('RUN')
  const valuesOf = readerOf(table, keys)
  const rows = rowsOf(table)
  const isTheirs = (row: ImportRow) => {
    const personId = row.foundId ?? row.userId
    if (!row.data.length || (isRunning && !row.state)) return false
    return personId ? gone.has(personId) : marksOf(valuesOf(row), keys).some((mark) => marks.has(mark))
  }
  const places = rows.flatMap((row, place) => (isTheirs(row) ? place : []))
  for (const place of places) {
    rows[place]!.data = []
    const { errors: _errors, ...outcome } = table.outcomes.get(String(place)) ?? {}
    table.outcomes.set(String(place), outcome)
  }
  if (places.length) table.sent = fileOfRows(rows)
}

/** Imports that are over keep their rows for the report. */
export const forgetRows = (tenant: Tenant) =>
  onForgotten(tenant, (gone) => {
    const keys = fieldsOf(tenant).flatMap(({ unique, customFieldId }) => (unique ? slotOf(customFieldId) : []))
    const marks: Marks = new Map(
      [...gone.values()].flatMap((user) => marksOf(user, keys).map((mark) => [mark, user] as const)),
    )
    for (const table of importsOf(tenant).values())
      if (table.state === 'DRAFT') forgetInDraft(table, marks, keys)
      else forgetIn(table, gone, marks, keys)
  })
