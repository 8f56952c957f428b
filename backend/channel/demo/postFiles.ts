/*
 * Provides the pictures and documents that the demo posts refer to. The jpg files are bundled as
 * inline URLs and turned into bytes by name, both for post pictures through `pictureOf` and for
 * gallery files. `addPostFiles` stores the gallery files under channel c1, with the fixed ids that
 * the news posts name in `files` and `embedded`.
 */
import type { Id } from '@/shell/records'
import { textPage } from '../../document/demo/pdf'
import { bytesIn } from '../../document/demo/groupFiles'
import { addFile, type StoredFile } from '../../document/files'
import type { OwnPicture } from '../../document/ownPictures'
import { isoMoment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'

/**
 * Vite resolves this pattern at build time and, being eager, puts every match into the bundle. The
 * keys are the relative paths, so a name without a jpg in the folder finds nothing.
 */
const pictures = import.meta.glob<string>('./pictures/*.jpg', { query: '?url&inline', import: 'default', eager: true })
const bytesOfPicture = (name: string) => bytesIn(pictures[`./pictures/${name}.jpg`]!)

export const pictureOf = (name: string): OwnPicture => ({ mimeType: 'image/jpeg', content: bytesOfPicture(name) })

/** Gallery id, file name, moment, and a picture or the lines of a page. */
const files: [Id, string, string, string | string[]][] = [
  [
    'cd1',
    'Programm Hafenfest.pdf',
    '19 09:30',
    ['Programm Hafenfest', '10:00  Eröffnung an Kai 4', '11:30  Rundfahrt mit der Barkasse', '15:00  Musik und Kuchen'],
  ],
  ['cd2', 'Schlepper zur Rundfahrt.jpg', '19 09:31', 'tug-morning'],
  [
    'cd3',
    'Einsatzplan Schwesterschiff.pdf',
    '1 15:20',
    [
      'Einsatzplan Schwesterschiff',
      '05:30  Festmacher, 2 Plätze frei',
      '06:00  Kranbrücken, besetzt',
      '14:00  Ablösung',
    ],
  ],
  [
    'cd4',
    'Speiseplan.pdf',
    '29 10:55',
    [
      'Speiseplan',
      'Montag: Gemüsecurry',
      'Dienstag: Fischfrikadelle',
      'Mittwoch: Kartoffelpuffer',
      'Donnerstag: Linsensuppe',
    ],
  ],
  ['cd5', 'Plan der Zufahrt.jpg', '3 09:50', 'quay-plan'],
  ['cd6', 'Linsensuppe.jpg', '29 10:56', 'soup-bowl'],
]

export function addPostFiles(tenant: Tenant) {
  for (const [galleryId, filename, when, content] of files) {
    const isPage = Array.isArray(content)
    // The type of `content` decides the kind: an array holds the lines of a PDF page, a string
    // names a picture, which also needs its size.
    const kind: Partial<StoredFile> = isPage ? {} : { width: 1200, height: 600 }
    addFile(tenant, {
      ...kind,
      galleryId,
      filename,
      owner: { type: 'article', firstLevelKey: 'c1' },
      mimeType: isPage ? 'application/pdf' : 'image/jpeg',
      uploadBy: galleryId === 'cd1' || galleryId === 'cd2' ? 'u3' : 'u2',
      uploadAt: isoMoment(when),
      content: isPage ? textPage(content) : bytesOfPicture(content),
    })
  }
}
