/*
 * Fills a demo tenant with the group's files, two kinds of personal documents and two PDF pages
 * that belong to one person. The places only say who may read and add; whose a page is stands in a
 * map by gallery id, which must be kept in step with the list of pages.
 */
import type { Id, Multilingual } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isoMoment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'
import { addPlace } from '../documents'
import { addFile, type FileOwner, type StoredFile } from '../files'
import { addGroupFiles } from './groupFiles'
import { textPage } from './pdf'

const both = (de: string, en: string): Multilingual => ({ de, en })

/** Files of personal deliveries. */
function addPlaces(tenant: Tenant) {
  const sender = 'u3'
  // personalFiles is declared further down, which works because it is read only when somebody asks
  // for a file. For pd1, u3 and u4 get true.
  const isFor = (user: User, { galleryId }: StoredFile) =>
    user.id === sender || personalFiles.get(galleryId) === user.id
  for (const [id, name] of [
    ['dd1', both('Gehaltsabrechnungen', 'Pay slips')],
    ['dd2', both('Zertifikate', 'Certificates')],
  ] as const)
    addPlace(tenant, 'dispatch', id, { name, mayRead: isFor, mayAdd: ({ id: userId }) => userId === sender })
}

/** Whose they are. */
const personalFiles = new Map([
  ['pd1', 'u4'],
  ['pd2', 'u4'],
])

/**
 * The keys are kind, batch and entry, in the same order as for an uploaded file.
 */
const delivery = (entryId: Id): FileOwner => ({
  type: 'dispatch_mapping',
  firstLevelKey: 'dd1',
  secondLevelKey: 'dm1',
  thirdLevelKey: entryId,
})

const pages: [Id, string, string, FileOwner, string[]][] = [
  ['pd1', 'Abrechnung_1004.pdf', '18 16:00', delivery('de1'), ['Abrechnung', 'Tom Keller', 'Auszahlung: 2.841,17 EUR']],
  ['pd2', 'Korrektur_1004.pdf', '230', delivery('de2'), ['Korrektur', 'Tom Keller', 'Nachzahlung: 64,20 EUR']],
]

export function addDocuments(tenant: Tenant) {
  addGroupFiles(tenant)
  addPlaces(tenant)
  const common = { picture: false, uploadBy: 'u3', markedAsTrash: false }
  for (const [galleryId, filename, when, owner, lines] of pages) {
    // Made once per page and kept by read, so each reading gives the same bytes.
    const bytes = textPage(lines)
    const own = { galleryId, filename, owner, mimeType: 'application/pdf', uploadAt: isoMoment(when) }
    addFile(tenant, { ...common, ...own, read: () => bytes })
  }
}
