import type { Id, Multilingual } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isoMoment } from '../../frame/moments'
import { isInUserGroup } from '../../frame/rights'
import type { Tenant } from '../../frame/tenant'
import { addPlace, type DocumentPlace } from '../documents'
import { addFile, type FileOwner, type StoredFile } from '../files'
import { landscapePicture } from '../ownPictures'
import { addGroupFiles } from './groupFiles'
import { textPage } from './pdf'

const both = (de: string, en: string): Multilingual => ({ de, en })
const everybody = () => true

/** Files of the channels and personal deliveries. */
function addPlaces(tenant: Tenant) {
  const inHamburg = (user: User) => isInUserGroup(tenant.userGroups.get('ug2'), user)
  const channel = (name: Multilingual, mayRead = everybody as (user: User) => boolean): DocumentPlace => ({
    name,
    mayRead,
    mayAdd: mayRead,
    isPublic: ({ galleryId }) => publicFiles.has(galleryId),
  })
  addPlace(tenant, 'channel', 'c1', channel(both('Neuigkeiten', 'News')))
  addPlace(tenant, 'channel', 'c2', channel(both('Schwarzes Brett', 'Pinboard')))
  addPlace(tenant, 'channel', 'c3', channel(both('Handbuch', 'Handbook'), inHamburg))
  addPlace(tenant, 'channel', 'c4', channel(both('Presse', 'Press')))

  const sender = 'u3'
  const isFor = (user: User, { galleryId }: StoredFile) =>
    user.id === sender || personalFiles.get(galleryId) === user.id
  for (const [id, name] of [
    ['dd1', both('Gehaltsabrechnungen', 'Pay slips')],
    ['dd2', both('Zertifikate', 'Certificates')],
  ] as const)
    addPlace(tenant, 'dispatch', id, { name, mayRead: isFor, mayAdd: ({ id: userId }) => userId === sender })
}

const publicFiles = new Set(['cd1', 'cd2'])
/** Whose they are. */
const personalFiles = new Map([
  ['pd1', 'u4'],
  ['pd2', 'u4'],
])

const post = (channelId: Id, articleId: Id): FileOwner => ({
  type: 'article',
  firstLevelKey: channelId,
  secondLevelKey: articleId,
})
const delivery = (entryId: Id): FileOwner => ({
  type: 'dispatch_mapping',
  firstLevelKey: 'dd1',
  secondLevelKey: 'dm1',
  thirdLevelKey: entryId,
})

const pages: [Id, string, string, FileOwner, string[]][] = [
  [
    'cd1',
    'Programm Hafenfest.pdf',
    '19 09:30',
    post('c1', 'c1a20'),
    ['Programm Hafenfest', '10:00  Eröffnung an Kai 4', '11:30  Rundfahrt mit der Barkasse', '15:00  Musik und Kuchen'],
  ],
  ['pd1', 'Abrechnung_1004.pdf', '18 16:00', delivery('de1'), ['Abrechnung', 'Tom Keller', 'Auszahlung: 2.841,17 EUR']],
  ['pd2', 'Korrektur_1004.pdf', '230', delivery('de2'), ['Korrektur', 'Tom Keller', 'Nachzahlung: 64,20 EUR']],
]

export function addDocuments(tenant: Tenant) {
  addGroupFiles(tenant)
  addPlaces(tenant)
  const common = { picture: false, uploadBy: 'u3', markedAsTrash: false }
  for (const [galleryId, filename, when, owner, lines] of pages) {
    const bytes = textPage(lines)
    const own = { galleryId, filename, owner, mimeType: 'application/pdf', uploadAt: isoMoment(when) }
    addFile(tenant, { ...common, ...own, read: () => bytes })
  }
  const { read, mimeType } = landscapePicture(21, 2 / 3)
  addFile(tenant, {
    ...common,
    galleryId: 'cd2',
    filename: 'Hafenfest.png',
    owner: post('c1', 'c1a20'),
    mimeType,
    uploadAt: isoMoment('19 09:31'),
    width: 1200,
    height: 800,
    read: (width = 1200) => read(width),
  })
}
