import type { Id, Iso } from '../app/common/records'
import { isRecord, refuse, type Call } from './call'
import { ownRecords, type Tenant } from './tenant'

export type Bytes = Uint8Array<ArrayBuffer>

/** A picture or document that somebody has uploaded into a group. */
export interface StoredFile {
  galleryId: Id
  groupId: Id
  /** Pictures belong to the group's gallery and to the image service, all others to the document service. */
  picture: boolean
  filename: string
  mimeType: string
  uploadBy: Id
  uploadAt: Iso
  /** Pictures only. */
  width?: number
  height?: number
  /** What the uploader said about a document. */
  details?: FileDetails
  /** Documents only: who has opened it. */
  openedBy?: Id[]
  virusFound?: boolean
  /** Deleted files keep their record, so that the clients can be told. */
  markedAsTrash: boolean
  /** The bytes; drawn pictures come in the width that is asked for. */
  read: (width?: number) => Bytes
}

export interface FileDetails {
  comment?: string
  important?: boolean
  message?: boolean
  voice?: boolean
  dueDate?: Iso
  reminders?: { hours: number }[]
}

const filesOf = ownRecords(() => new Map<Id, StoredFile>())

export const addFile = (tenant: Tenant, file: StoredFile) => void filesOf(tenant).set(file.galleryId, file)

/** A group's file; nothing when it was deleted or lies in another group. */
export function findFile(tenant: Tenant, groupId: Id, galleryId: Id) {
  const file = filesOf(tenant).get(galleryId)
  return file?.groupId === groupId && !file.markedAsTrash ? file : undefined
}

/** In the order of their upload. */
export const filesOfGroup = (tenant: Tenant, groupId: Id) =>
  [...filesOf(tenant).values()]
    .filter((file) => file.groupId === groupId)
    .sort((a, b) => a.uploadAt.localeCompare(b.uploadAt))

export function trashFile(tenant: Tenant, groupId: Id, galleryId: Id) {
  const file = findFile(tenant, groupId, galleryId)
  if (file) Object.assign(file, { markedAsTrash: true, read: () => new Uint8Array() })
}

export function dropFilesOfGroup(tenant: Tenant, groupId: Id) {
  for (const { galleryId } of filesOfGroup(tenant, groupId)) filesOf(tenant).delete(galleryId)
}

export interface Upload {
  filename: string
  mimeType: string
  bytes: Bytes
  details: FileDetails
}

/** Reads an upload: the field "file", and for documents the field "meta". */
export async function readUpload(call: Call): Promise<Upload> {
  const { file, meta } = await call.req.parseBody().catch((): Record<string, string | File> => ({}))
  if (!(file instanceof File) || !file.size) refuse(400, 'invalid file')
  return {
    filename: decoded(file.name),
    mimeType: file.type || 'application/octet-stream',
    bytes: new Uint8Array(await file.arrayBuffer()),
    details: detailsOf(typeof meta === 'string' ? meta : await meta?.text()),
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
  const hours = Array.isArray(meta.reminders) ? meta.reminders.filter(isRecord).map((entry) => Number(entry.hours)) : []
  return {
    comment: typeof meta.comment === 'string' ? meta.comment : undefined,
    important: meta.important === true,
    message: meta.message === true,
    voice: meta.voice === true,
    dueDate: typeof meta.dueDate === 'string' ? meta.dueDate : undefined,
    reminders: hours.filter(Number.isFinite).map((value) => ({ hours: value })),
  }
}
