import type { DocumentRead, DocumentReminder, DocumentType } from '@/document/data/DocumentMetadata'
import type { Dated, Id, Iso, Multilingual } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isRecord, refuse, type Call } from '../frame/call'
import { noteEdit, passEdits } from '../frame/edits'
import { createdByClients } from '../frame/sentBefore'
import { LargeMap } from '../frame/store/large'
import { ownRecords, type Tenant } from '../frame/tenant'
import { remindersIn } from '../notification/reminders'
import type { Bytes, Content } from './content'
import { nextChange } from './feeds'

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
  /** Attached to a message of a chat that isn't sent yet, and may never be. */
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

export function addFile(tenant: Tenant, file: StoredFile) {
  file.reads ??= [{ userId: file.uploadBy }]
  file.change = nextChange(tenant)
  filesOf(tenant).set(file.galleryId, file)
}

/** Gives the file as it is from now on. Clients hear of the change. */
export function changeFile(tenant: Tenant, file: StoredFile, changes: Partial<StoredFile>): StoredFile {
  const next = { ...file, ...changes, change: nextChange(tenant) }
  passEdits(file, next)
  filesOf(tenant).set(file.galleryId, next)
  return next
}

/** The same for what its editors hold. */
export function editFile(tenant: Tenant, file: StoredFile, changes: Partial<StoredFile>) {
  const next = { ...file, ...changes }
  noteEdit(next)
  return changeFile(tenant, next, {})
}

const uploaded = createdByClients('files')

/** Adds what a client has numbered, unless an earlier request has: its answer was lost. Gives the file that is there. */
export function addOnce(tenant: Tenant, user: User | undefined, cmId: unknown, file: StoredFile): StoredFile {
  const sentBefore = user && fileOf(tenant, uploaded.find(tenant, user, cmId) ?? '')
  if (sentBefore && !sentBefore.markedAsTrash) return sentBefore
  addFile(tenant, file)
  if (user) uploaded.note(tenant, user, cmId, file.galleryId, file)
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

export function dropFilesOfGroup(tenant: Tenant, groupId: Id) {
  for (const { galleryId } of filesOfGroup(tenant, groupId)) filesOf(tenant).delete(galleryId)
}

export interface Upload {
  filename: string
  mimeType: string
  bytes: Bytes
  details: FileDetails
  /** The client's own number for the file. */
  cmId: unknown
}

/** Reads an upload: the fields "file" and "cmId", and for documents the field "meta". */
export async function readUpload(call: Call): Promise<Upload> {
  const { file, meta, cmId } = await call.req.parseBody().catch((): Record<string, string | File> => ({}))
  if (!(file instanceof File) || !file.size) refuse(400, 'invalid file')
  const bytes = new Uint8Array(await file.arrayBuffer())
  await call.get('keepUpload')?.(bytes)
  return {
    filename: decoded(file.name),
    mimeType: /^[\w.+-]+\/[\w.+-]+/.exec(file.type)?.[0] ?? 'application/octet-stream',
    bytes,
    details: detailsOf(typeof meta === 'string' ? meta : await meta?.text()),
    cmId,
  }
}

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
    dueDate: typeof meta.dueDate === 'string' ? meta.dueDate : undefined,
    reminders: remindersIn(meta.reminders),
  }
}
