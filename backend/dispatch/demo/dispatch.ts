/*
 * Fills a tenant with two kinds of documents and two batches of pay slips, sent by u3. The batches
 * are named after recent months, counted from the current date. For each row a file is stored, its
 * person is found by the same assign that deliveries use, and the entry goes into its batch.
 * People and their profile fields must be in the tenant before, because assign searches them at
 * once.
 */
import type { Id, Multilingual } from '@/shell/records'
import { textPage } from '../../document/demo/pdf'
import { addFile } from '../../document/files'
import { isoMoment } from '../../frame/moments'
import { both } from '../../frame/people'
import { LargeMap } from '../../frame/store/large'
import type { Tenant } from '../../frame/tenant'
import { assign } from '../delivery'
import { dispatchOf, type Batch, type StoredDefinition } from '../dispatch'

const common = {
  important: false,
  notification: { push: true, email: false, badge: true },
  ownerRestriction: { userIds: ['u3'], userGroupIds: [] },
}
/**
 * The first kind finds people by profile field 1, the second has no field and therefore expects
 * user ids in the file names.
 */
const definitions: StoredDefinition[] = [
  {
    ...common,
    id: 'dd1',
    title: both('Gehaltsabrechnungen', 'Pay slips'),
    description: both('Monatliche Abrechnungen aus der Lohnbuchhaltung', 'Monthly statements from payroll'),
    documentMarker: '_',
    customFieldId: '1',
    position: 1,
  },
  {
    ...common,
    id: 'dd2',
    title: both('Zertifikate', 'Certificates'),
    description: {},
    documentMarker: '_',
    position: 2,
  },
]

/** Entry, file, its name, when it was delivered, and what stands in it. */
type Row = [entryId: Id, galleryId: Id, name: string, delivered: string | undefined, ...lines: string[]]

/** The newest month of which there are pay slips by now, or one so many before it. */
function paidMonth(before = 0) {
  const day = new Date(isoMoment('15 12:00'))
  // Without a day this is the first of the month, so no short month is skipped. A month below zero
  // rolls back a year: January with before = 1 gives December.
  const month = new Date(day.getFullYear(), day.getMonth() - before)
  const nameIn = (language: string) => month.toLocaleDateString(language, { month: 'long' })
  return both(nameIn('de'), nameIn('en'))
}

/**
 * The part between marker and extension names the person, so "Abrechnung_P-1004.pdf" is for
 * P-1004. In the last row the number has letters O instead of zeros and doesn't match P-1001. The
 * rows without a moment still wait for delivery.
 */
function batches(): [Id, Multilingual, Row[]][] {
  const [earlier, latest] = [paidMonth(1), paidMonth()]
  return [
    [
      'dm1',
      both(`Abrechnung ${earlier.de}`, `Pay slips ${earlier.en}`),
      [
        ['de1', 'pd1', 'Abrechnung_P-1004.pdf', '18 16:00', 'Abrechnung', 'Tom Keller', 'Auszahlung: 2.841,17 EUR'],
        ['de2', 'pd2', 'Korrektur_P-1004.pdf', '230', 'Korrektur', 'Tom Keller', 'Nachzahlung: 64,20 EUR'],
      ],
    ],
    [
      'dm2',
      both(`Abrechnung ${latest.de}`, `Pay slips ${latest.en}`),
      [
        ['de3', 'pd3', `${latest.de}_P-1002.pdf`, '1 15:00', 'Abrechnung', 'Jonas Öztürk', 'Auszahlung: 3.120,00 EUR'],
        ['de4', 'pd4', `${latest.de}_P-1005.pdf`, undefined, 'Abrechnung', 'Nina Weiß', 'Auszahlung: 2.655,40 EUR'],
        ['de5', 'pd5', `${latest.de}_P-1OO1.pdf`, undefined, 'Abrechnung', 'Mara Lindt', 'Auszahlung: 4.010,75 EUR'],
      ],
    ],
  ]
}

export function addDispatch(tenant: Tenant) {
  for (const definition of definitions) dispatchOf(tenant).definitions.set(definition.id, definition)
  // A batch takes over marker, field and notification of its kind, but not the senders or the
  // position. The id, title and description of the kind are overwritten below, which needs the
  // spread to come first.
  const { ownerRestriction: _senders, position: _position, ...settings } = definitions[0]!
  for (const [id, title, rows] of batches()) {
    const batch: Batch = {
      ...settings,
      id,
      dispatchDefinitionId: 'dd1',
      title,
      description: {},
      entries: new LargeMap(),
    }
    dispatchOf(tenant).batches.set(id, batch)
    for (const row of rows) addEntry(tenant, batch, row)
  }
}

function addEntry(tenant: Tenant, batch: Batch, [id, galleryId, filename, when, ...lines]: Row) {
  const mimeType = 'application/pdf'
  const delivered = when && isoMoment(when)
  const file = { galleryId, filename, mimeType, uploadBy: 'u3' }
  // The three keys lead from the kind through the batch to the entry.
  const owner = { firstLevelKey: batch.dispatchDefinitionId, secondLevelKey: batch.id, thirdLevelKey: id }
  // A delivered file counts as uploaded when it was delivered, just as deliver sets it.
  const uploadAt = delivered ?? isoMoment('90')
  addFile(tenant, { ...file, uploadAt, owner: { type: 'dispatch_mapping', ...owner }, content: textPage(lines) })
  const entry = { id, documentGalleryId: galleryId, documentName: filename, mimeType }
  const assigned = assign(tenant, batch, filename)
  // The order matters: a row with a moment becomes DELIVERED whatever assign found. If its number
  // matched nobody, it would be delivered without a userId.
  batch.entries.set(id, { ...entry, ...assigned, ...(delivered && { delivered, state: 'DELIVERED' }) })
}
