import type { Id } from '@/shell/records'
import { textPage } from '../../document/demo/pdf'
import { addFile, type StoredFile } from '../../document/files'
import { landscapePicture } from '../../document/ownPictures'
import { isoMoment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'

/** Gallery id, file name, uploader, moment and the lines of a page. */
const pages: [Id, string, Id, string, string[]][] = [
  [
    'cd1',
    'Programm Hafenfest.pdf',
    'u3',
    '19 09:30',
    ['Programm Hafenfest', '10:00  Eröffnung an Kai 4', '11:30  Rundfahrt mit der Barkasse', '15:00  Musik und Kuchen'],
  ],
]

export function addPostFiles(tenant: Tenant) {
  const add = (file: Omit<StoredFile, 'owner' | 'picture' | 'markedAsTrash'>) =>
    addFile(tenant, {
      ...file,
      owner: { type: 'article', firstLevelKey: 'c1' },
      picture: false,
      markedAsTrash: false,
    })
  for (const [galleryId, filename, uploadBy, when, lines] of pages) {
    const bytes = textPage(lines)
    add({ galleryId, filename, uploadBy, mimeType: 'application/pdf', uploadAt: isoMoment(when), read: () => bytes })
  }
  const { read, mimeType } = landscapePicture(21, 2 / 3)
  add({
    galleryId: 'cd2',
    filename: 'Hafenfest.png',
    uploadBy: 'u3',
    uploadAt: isoMoment('19 09:31'),
    mimeType,
    width: 1200,
    height: 800,
    read: (width = 1200) => read(width),
  })
}
