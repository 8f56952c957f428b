/*
 * Puts demo pictures and documents into one group. Pictures are drawn from a seed and a
 * proportion, while documents take their bytes from bundled files that are held as data URLs. Both
 * end in addFile, with the differences of single files laid over the common values last.
 */
import type { Id } from '@/shell/records'
import { isoMoment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'
import type { Bytes } from '../../frame/store/keptBytes'
import { addFile, type StoredFile } from '../files'
import { drawnPicture } from '../ownPictures'

/**
 * Eager and inline: the contents are part of the bundle as data URLs and are there as soon as the
 * module is loaded. Keys look like './files/quay.jpg'.
 */
const contents = import.meta.glob<string>('./files/*', { query: '?url&inline', import: 'default', eager: true })

/**
 * Takes what follows the comma: 'data:text/plain;base64,SGVsbG8=' gives the five bytes of 'Hello'.
 * Text without a comma makes Buffer.from throw.
 */
export const bytesIn = (dataUrl: string): Bytes => new Uint8Array(Buffer.from(dataUrl.split(',')[1]!, 'base64'))

const word = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

/** Gallery id, file name, kind, uploader, moment, the file that has its content. */
const documents = (): [Id, string, string, Id, string, string, Partial<StoredFile>?][] => [
  [
    'gd1',
    'Safety rules for the quay.pdf',
    'application/pdf',
    'u1',
    '6 08:30',
    'safety-rules.pdf',
    {
      details: {
        important: true,
        comment: 'Bitte vor dem ersten Einsatz lesen.',
        dueDate: isoMoment('-4 16:00'),
        reminders: [{ hours: 24 }, { hours: 4 }],
      },
      reads: ['u1', 'u2', 'u3'].map((userId) => ({ userId })),
    },
  ],
  ['gd2', 'Checkliste Übergabe.docx', word, 'u3', '5 11:20', 'checklist.docx'],
  ['gd3', 'Kai 4 am Morgen.jpg', 'image/jpeg', 'u5', '4 07:50', 'quay.jpg'],
  ['gd4', 'Einfahrt der Barge.mp4', 'video/mp4', 'u5', '4 07:52', 'quay.mp4'],
  ['gd5', 'Interview Hafenkapitänin.m4a', 'audio/mp4', 'u2', '3 15:05', 'podcast.m4a'],
  ['gd6', 'Sprachnachricht.m4a', 'audio/mp4', 'u3', '2 17:40', 'voice.m4a', { details: { voice: true } }],
  ['gdgone', 'Alter Zeitplan.docx', word, 'u1', '4 12:00', 'checklist.docx', { markedAsTrash: true }],
  ['gd7', 'Rechnung_4711.docx', word, 'u2', '2 10:15', 'checklist.docx', { virusFound: true }],
]

/** Twelve pictures over three months, newest last: moment and uploader. The last two came with messages of the chat. */
const pictures: [string, Id][] = [
  ...['88', '81', '74', '66', '59', '52', '43', '36', '24', '15'].map((days, index): [string, Id] => [
    `${days} 1${index % 8}:20`,
    `u${(index % 5) + 1}`,
  ]),
  ['7 09:30', 'u5'],
  ['4 08:05', 'u4'],
]

export function addGroupFiles(tenant: Tenant) {
  const groupId = 'g1'
  pictures.forEach(([when, uploadBy], index) => {
    // Every fourth picture is upright: index 3 gives 1200 by 1600 and a proportion of about 1.33,
    // the others 0.67. Width and height must agree with the proportion that is drawn.
    const [width, height] = [1200, index % 4 === 3 ? 1600 : 800]
    const drawing = drawnPicture({ shows: 'harbour', seed: index + 1, proportion: height / width })
    const uploadAt = isoMoment(when)
    const own = { galleryId: `gp${index + 1}`, filename: `Hafen ${index + 1}.png`, uploadBy }
    addFile(tenant, { groupId, ...own, ...drawing, uploadAt, picture: true, width, height })
  })
  for (const [galleryId, filename, mimeType, uploadBy, when, file, more] of documents()) {
    // One file may serve several documents, as checklist.docx does. A name that isn't in the
    // folder gives undefined here and stops the set-up with an error.
    const content = bytesIn(contents[`./files/${file}`]!)
    const own = { galleryId, filename, mimeType, uploadBy, uploadAt: isoMoment(when), content }
    // The extras come last so that they can mark a single file as deleted or infected; where there
    // are none, spreading undefined adds nothing.
    addFile(tenant, { groupId, ...own, ...more })
  }
}
