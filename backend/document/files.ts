import type { DocumentRead, DocumentReminder, DocumentType } from '@/document/data/DocumentMetadata'
import type { Dated, Id, Iso, Multilingual } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isRecord, refuse, type Call } from '../frame/call'
import { passEdits } from '../frame/edits'
import { createdByClients } from '../frame/sentBefore'
import type { Bytes } from '../frame/store/keptBytes'
import { LargeMap } from '../frame/store/large'
import { sentForm, type Part } from '../frame/sentForm'
import { now, ownRecords, type Tenant } from '../frame/tenant'
import { countSent, freeRoom, isForgotten } from '../frame/unsent'
import { momentFrom } from '../frame/wallClock'
import { remindersIn } from '../notification/reminders'
import type { Content } from './content'
import { nextChange } from './feeds'
import { imageFormatOf } from './imageFormat'

/** What a document belongs to that isn't part of a chat. */
export interface FileOwner {
  type: Exclude<DocumentType, ''>
  /** The group, channel, form template or kind of personal documents. */
  firstLevelKey: Id
  /** The event, post, form or batch. */
  secondLevelKey?: Id
  secondLevelName?: Multilingual
  /** The item of a form, the entry of a batch. */
  thirdLevelKey?: Id
}

/** A picture or document that somebody has uploaded. */
export interface StoredFile extends Dated {
  galleryId: Id
  /** Pictures and documents of chats, and those of a group's events. */
  groupId?: Id
  owner?: FileOwner
  /** The event of the file isn't published yet. */
  isDraft?: boolean
  /** Attached to a message of a chat, or to a visitor's form, that isn't sent yet, and may never be. */
  unsent?: boolean
  /** Pictures belong to the group's gallery and to the image service, all others to the document service. */
  picture: boolean
  filename: string
  mimeType: string
  uploadBy: Id
  uploadAt: Iso
  /** These two are for pictures only. */
  width?: number
  height?: number
  /** What the uploader said about a document. */
  details?: FileDetails
  /** Documents only: who has opened it. */
  reads?: DocumentRead[]
  /** The file was found infected: the record stays, the bytes are never handed out. */
  virusFound?: boolean
  /** The number of the last change, for the change feed. */
  change?: number
  /** Deleted files keep their record, so that the clients can be told. */
  markedAsTrash: boolean
  content: Content
}

interface FileDetails {
  comment?: string
  important?: boolean
  message?: boolean
  voice?: boolean
  dueDate?: Iso
  reminders?: DocumentReminder[]
  /** False when an important document need not be opened any more. */
  active?: boolean
}

const filesOf = ownRecords('files', () => new LargeMap<StoredFile>())

type NewFile = Partial<StoredFile> & Pick<StoredFile, 'galleryId' | 'filename' | 'mimeType' | 'uploadBy' | 'content'>

/** Adds a file: a document that has just come unless it says otherwise. */
export function addFile(tenant: Tenant, own: NewFile): StoredFile {
  const file = {
    picture: false,
    uploadAt: new Date(now()).toISOString(),
    reads: [{ userId: own.uploadBy }],
    markedAsTrash: false,
    ...own,
    change: nextChange(tenant),
  }
  filesOf(tenant).set(file.galleryId, file)
  return file
}

/** To be edited, and then given to `changeFile`. */
export function nextVersionOf(file: StoredFile): StoredFile {
  const next = { ...file }
  passEdits(file, next)
  return next
}

/** Gives the file as it is from now on. Clients hear of the change. */
export function changeFile(tenant: Tenant, file: StoredFile, changes: Partial<StoredFile> = {}) {
  const next = Object.assign(nextVersionOf(file), changes, { change: nextChange(tenant) })
  filesOf(tenant).set(file.galleryId, next)
  return next
}

const uploaded = createdByClients('files')

/** Adds what a client has numbered, unless an earlier request has: its answer was lost. Gives the file that is there. */
export function addOnce(
  tenant: Tenant,
  user: User | undefined,
  cmId: unknown,
  own: NewFile,
  onAdded?: (file: StoredFile) => void,
) {
  const sentBefore = user && fileOf(tenant, uploaded.find(tenant, user, cmId) ?? '')
  if (sentBefore && !sentBefore.markedAsTrash) return sentBefore
  const file = addFile(tenant, own)
  if (user) uploaded.note(tenant, user, cmId, file.galleryId, file)
  onAdded?.(file)
  return file
}

export const allFiles = (tenant: Tenant) => [...filesOf(tenant).values()]
export const fileOf = (tenant: Tenant, galleryId: Id) => filesOf(tenant).get(galleryId)
export const dropFile = (tenant: Tenant, galleryId: Id) => void filesOf(tenant).delete(galleryId)

/** A group's file; nothing when it was deleted or lies in another group. */
export function findFile(tenant: Tenant, groupId: Id, galleryId: Id) {
  const file = filesOf(tenant).get(galleryId)
  return file?.groupId === groupId && !file.markedAsTrash ? file : undefined
}

/** The files of a group in the order of their upload. */
export const filesOfGroup = (tenant: Tenant, groupId: Id) =>
  allFiles(tenant)
    .filter((file) => file.groupId === groupId)
    .sort((a, b) => a.uploadAt.localeCompare(b.uploadAt))

export function trashFile(tenant: Tenant, groupId: Id, galleryId: Id) {
  const file = findFile(tenant, groupId, galleryId)
  if (file) changeFile(tenant, file, { markedAsTrash: true, content: new Uint8Array() })
}

/** Files go when the message or the form for which they came was never sent. */
export function dropForgotten(tenant: Tenant) {
  for (const { galleryId, groupId, unsent, uploadAt } of allFiles(tenant))
    if (unsent && isForgotten(uploadAt, groupId !== undefined)) {
      dropFile(tenant, galleryId)
      freeRoom(tenant, galleryId)
    }
}

export function dropFilesOfGroup(tenant: Tenant, groupId: Id) {
  for (const { galleryId } of filesOfGroup(tenant, groupId)) filesOf(tenant).delete(galleryId)
}

export interface Upload {
  filename: string
  mimeType: string
  bytes: Bytes
  /** The same for the record that is to hold them. */
  content: Content
  details: FileDetails
  /** The client's own number for the file. */
  cmId: unknown
}

/** More than the photos of good cameras have. A few bytes can hold far more, which stop every browser that shows them. */
const MOST_PIXELS = 64_000_000

/** The app draws these. Browsers would draw other formats by that name too, of which nobody here knows the size. */
const DRAWN = /^image\/(jpeg|png|gif|webp)$/
const OTHER = 'application/octet-stream'

/** Reads an upload: the fields "file" and "cmId", and for documents the field "meta". */
export async function readUpload(call: Call): Promise<Upload> {
  const form = await sentForm(call)
  const { filename, type, bytes } = form.get('file') ?? refuse(400, 'no file')
  if (filename === undefined || !bytes.length) refuse(400, 'invalid file')
  const { width = 0, height = 0, mimeType = OTHER } = imageFormatOf(bytes) ?? {}
  if (width * height > MOST_PIXELS) refuse(413, 'too many pixels')
  countSent(call, 'upload', bytes.length)
  countSent(call, 'record', form.get('meta')?.bytes.length ?? 0)
  const content = (await call.get('keepUpload')?.(bytes)) ?? bytes
  return {
    filename: decoded(filename),
    mimeType: DRAWN.test(type) ? mimeType : type || OTHER,
    bytes,
    content,
    details: detailsOf(textIn(form.get('meta'))),
    cmId: textIn(form.get('cmId')),
  }
}

/** What is said of a file is a line or two. */
const LONGEST_TEXT = 100_000
const textIn = ({ bytes }: Partial<Part> = {}) =>
  bytes && (bytes.length > LONGEST_TEXT ? refuse(413, 'too large') : Buffer.from(bytes).toString())

/** Names come percent-encoded, but a plain "100 %.pdf" must pass too. */
function decoded(name: string) {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

function detailsOf(text: string | undefined): FileDetails {
  if (!text) return {}
  let meta: unknown
  try {
    meta = JSON.parse(text)
  } catch {
    refuse(400, 'invalid meta')
  }
  if (!isRecord(meta)) refuse(400, 'invalid meta')
  return {
    comment: typeof meta.comment === 'string' ? meta.comment : undefined,
    important: meta.important === true,
    message: meta.message === true,
    voice: meta.voice === true,
    dueDate: momentFrom(meta.dueDate),
    reminders: remindersIn(meta.reminders),
  }
}
