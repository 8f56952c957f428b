/*
 * Saves five sample imports built from users that the tenant already holds, and leaves them at
 * different stages. Rows are read from the users' records, so the people and their personnel
 * numbers must be there first. One import is really started; finished, failed and cancelled ones
 * have their states written by hand, and the dates are set last.
 */
import { isoMoment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'
import { startImport } from '../importRun'
import { fileOfRows, importsOf, saveImport, type ImportRow } from '../userImport'

const definitions = [
  { fieldId: 0, fieldName: 'Personnel number', type: 'CUSTOM_FIELD', customFieldId: '1', refId: true },
  { fieldId: 1, fieldName: 'Given name', type: 'FIRSTNAME' },
  { fieldId: 2, fieldName: 'Surname', type: 'LASTNAME' },
  { fieldId: 3, fieldName: 'Email', type: 'LOGIN_EMAIL_ADDRESS' },
]

/** The rows of some users, as a file would bring them. */
const rowsOf = (tenant: Tenant, ...ids: string[]) =>
  ids.map((id): ImportRow => {
    const user = tenant.users.get(id)!
    const values = [user.custom1, user.firstname, user.lastname, user.username]
    // The position in values is also the fieldId in definitions, so both lists need the same
    // order; an empty value gives no cell.
    return { data: values.flatMap((value, index) => (value ? [{ fieldId: String(index), value }] : [])) }
  })

/** One import in each state that the list can show. */
export function addImports(tenant: Tenant) {
  function save(id: string, filename: string, ...ids: string[]) {
    const rows = rowsOf(tenant, ...ids)
    return saveImport(tenant, { filename, definitions }, rows, fileOfRows(rows), id)
  }

  save('i1', 'New colleagues.xlsx', 'u16', 'u17', 'u18')
  startImport(tenant, save('i2', 'Phone list.csv', 'u24', 'u25'), 'RUN', tenant.users.get('u1')!)

  const done = save('i3', 'Spring update.xlsx', 'u20', 'u33', 'u40', 'u41')
  const errors = [{ value: 'value_taken', fieldNames: { de: 'Personalnummer', en: 'Personnel number' } }]
  const outcomes: Partial<ImportRow>[] = [
    { state: 'CREATED', userId: 'u20' },
    { state: 'CREATED', userId: 'u33' },
    { state: 'UPDATED' },
    { state: 'ERROR', errors },
  ]
  // Outcomes go by the row's position as text: '0' is u20, and '3' is u41, the row with the error.
  // The counts below must add up to the same four rows.
  for (const [place, outcome] of outcomes.entries()) done.outcomes.set(String(place), outcome)
  Object.assign(done.counts, { countCreated: 2, countUpdated: 1, countError: 1 })
  done.state = 'DONE_RUN_WITHOUT_INVITATION'

  save('i4', 'Old export.xls', 'u42').state = 'ERROR'
  save('i5', 'Wrong file.csv', 'u43', 'u44').state = 'CANCEL'

  // i2 is absent, so nothing here overwrites its time.
  const days = { i1: '1 16:20', i3: '24 09:05', i5: '24 08:50', i4: '61 11:15' }
  for (const [id, day] of Object.entries(days)) importsOf(tenant).get(id)!.lastModified = isoMoment(day)
}
