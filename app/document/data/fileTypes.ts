/*
 * Maps a file's extension to its category and MIME type. The table is grouped by category for easy
 * editing, and flatMap turns it into one flat Map when the module loads. Keys are lower case and
 * have no dot, so 'PDF' or '.pdf' finds nothing unless the caller converts it first, and an
 * unknown extension gives undefined.
 */
import type { FileCategory } from './DocumentMetadata'

/**
 * Has no dot at its end, since the entries add it: docx becomes this prefix followed by
 * '.wordprocessingml.document'.
 */
const office = 'application/vnd.openxmlformats-officedocument'
/**
 * The same kind of prefix, for odt, ods and odp.
 */
const openDocument = 'application/vnd.oasis.opendocument'

/**
 * An extension belongs in one group only: if it stood in two, the later group would win in the Map
 * without any error. MIME types may repeat, as image/jpeg does for jpg, jpeg and jfif, so the way
 * back from type to extension isn't unique. The category 'doc' takes what fits no other group,
 * while the extension doc is listed under 'word'.
 */
const table: [FileCategory, Record<string, string>][] = [
  [
    'image',
    {
      jpg: 'image/jpeg',
      jpeg: 'image/jpeg',
      jfif: 'image/jpeg', // as browsers on Windows save them
      png: 'image/png',
      gif: 'image/gif',
      webp: 'image/webp',
      avif: 'image/avif',
      heic: 'image/heic',
      heif: 'image/heif',
      bmp: 'image/bmp',
      tif: 'image/tiff',
      tiff: 'image/tiff',
      svg: 'image/svg+xml',
    },
  ],
  [
    'video',
    {
      mp4: 'video/mp4',
      m4v: 'video/x-m4v',
      mov: 'video/quicktime',
      webm: 'video/webm',
      '3gp': 'video/3gpp',
      mkv: 'video/x-matroska',
    },
  ],
  [
    'audio',
    {
      m4a: 'audio/mp4',
      mp3: 'audio/mpeg',
      aac: 'audio/aac',
      wav: 'audio/wav',
      ogg: 'audio/ogg',
      opus: 'audio/opus',
      flac: 'audio/flac',
      weba: 'audio/webm',
      amr: 'audio/amr',
    },
  ],
  ['pdf', { pdf: 'application/pdf' }],
  [
    'word',
    {
      docx: `${office}.wordprocessingml.document`,
      doc: 'application/msword',
      docm: 'application/vnd.ms-word.document.macroEnabled.12',
      dotx: `${office}.wordprocessingml.template`,
      odt: `${openDocument}.text`,
      rtf: 'application/rtf',
    },
  ],
  [
    'excel',
    {
      xlsx: `${office}.spreadsheetml.sheet`,
      xls: 'application/vnd.ms-excel',
      xlsm: 'application/vnd.ms-excel.sheet.macroEnabled.12',
      xlsb: 'application/vnd.ms-excel.sheet.binary.macroEnabled.12',
      ods: `${openDocument}.spreadsheet`,
      csv: 'text/csv',
    },
  ],
  [
    'powerpoint',
    {
      pptx: `${office}.presentationml.presentation`,
      ppt: 'application/vnd.ms-powerpoint',
      pps: 'application/vnd.ms-powerpoint',
      pptm: 'application/vnd.ms-powerpoint.presentation.macroEnabled.12',
      ppsx: `${office}.presentationml.slideshow`,
      odp: `${openDocument}.presentation`,
    },
  ],
  [
    'archive',
    {
      zip: 'application/zip',
      gz: 'application/gzip',
      tgz: 'application/gzip',
      tar: 'application/x-tar',
      '7z': 'application/x-7z-compressed',
      rar: 'application/vnd.rar',
      bz2: 'application/x-bzip2',
    },
  ],
  [
    'doc',
    {
      txt: 'text/plain',
      html: 'text/html',
      xml: 'application/xml',
      json: 'application/json',
      ics: 'text/calendar',
      vcf: 'text/vcard',
      msg: 'application/vnd.ms-outlook',
      // Videos that browsers don't play.
      avi: 'video/x-msvideo',
      mpg: 'video/mpeg',
      mpeg: 'video/mpeg',
      wmv: 'video/x-ms-wmv',
    },
  ],
]

/** Category and MIME type by extension. */
export const fileTypes = new Map(
  table.flatMap(([category, types]) =>
    Object.entries(types).map(([extension, mimeType]) => [extension, { category, mimeType }] as const),
  ),
)
