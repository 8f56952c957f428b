import type { DocumentMetadata, ServerDocument } from '@/document/data/DocumentMetadata'
import type { Id, Multilingual } from '@/shell/records'
import type { User } from '@/user/data/User'
import { onlyThatDeleted } from '../frame/deleted'
import { NEVER } from '../frame/edits'
import { onForgotten } from '../frame/forgotten'
import { isMember, isOwner, mayMakeEvents } from '../frame/membership'
import { ownParts, type Tenant } from '../frame/tenant'
import { eachAlone } from '../frame/unattended'
import { shownDayOf } from '../frame/wallClock'
import { remindMembers, remindOf, withdrawReminder } from '../notification/reminders'
import { sizeOf } from './content'
import { allFiles, dropFile, type FileOwner, type StoredFile } from './files'

/** What documents can lie in besides groups. */
export type PlaceKind = 'channel' | 'template' | 'dispatch'

/** What a channel, form template or kind of personal documents says about its documents. */
export interface DocumentPlace {
  /** Absent where `partOf` names what has the file. */
  name?: Multilingual
  mayRead(user: User, file: StoredFile): boolean
  mayAdd?(user: User): boolean
  /** Whether it stands among the user's documents; all that they may read do when absent. */
  isListed?(user: User, file: StoredFile): boolean
  /** Visitors who haven't signed in see the file. */
  isPublic?(file: StoredFile): boolean
  /** What inside the place has the file, such as a post, as far as the user sees it. */
  partOf?(
    file: StoredFile,
    user: User | undefined,
  ): Pick<ServerDocument, 'secondLevelKey' | 'secondLevelName' | 'firstLevelName'> | undefined
  /** The user looks after the documents here and learns who has opened them. */
  seesReaders?(user: User): boolean
  /** The user mustn't learn who has added the file or opened it. */
  isAnonymous?(user: User, file: StoredFile): boolean
  /** Visitors may add files. */
  publicUploads?: boolean
  /** What a template is for; forms when absent. */
  formType?: 'campaign' | 'survey'
}

const findersOf = ownParts(() => new Map<PlaceKind, (id: Id) => DocumentPlace | undefined>())
/** To be called by whoever keeps the channels, templates …; `find` gives none for what is gone, or not in use. */
export const addPlaces = (tenant: Tenant, kind: PlaceKind, find: (id: Id) => DocumentPlace | undefined) =>
  void findersOf(tenant).set(kind, find)
export const findPlace = (tenant: Tenant, kind: PlaceKind, id: Id) => findersOf(tenant).get(kind)?.(id)

export const kindOf = ({ type }: Pick<FileOwner, 'type'>): PlaceKind | 'group' => {
  if (type === 'event') return 'group'
  if (type === 'article') return 'channel'
  return type === 'dispatch_mapping' ? 'dispatch' : 'template'
}

const placeOfFile = (tenant: Tenant, { owner }: StoredFile) =>
  owner && owner.type !== 'event' ? findPlace(tenant, kindOf(owner) as PlaceKind, owner.firstLevelKey) : undefined

export function mayRead(tenant: Tenant, user: User, file: StoredFile) {
  const group = tenant.groups.get(file.groupId ?? '')
  if (!group) return placeOfFile(tenant, file)?.mayRead(user, file) ?? false
  if (file.unsent && file.uploadBy !== user.id) return false
  if (!file.isDraft) return isMember(tenant, group, user)
  // A file whose event isn't saved yet may never belong to one.
  const isAttached = Boolean(file.owner?.secondLevelKey)
  return (isAttached || file.uploadBy === user.id) && mayMakeEvents(tenant, group, user)
}

export const isPublic = (tenant: Tenant, file: StoredFile) => placeOfFile(tenant, file)?.isPublic?.(file) ?? false

/** Whether it was added to a message that nobody has sent, or to an event that nobody has saved. */
const isNowhere = ({ owner, unsent }: StoredFile) => unsent || (owner?.type === 'event' && !owner.secondLevelKey)

/** Whether a document stands in lists: pictures are in the gallery, a voice message only in its chat. */
export const isInLists = (file: StoredFile) => !file.picture && !file.details?.voice && !isNowhere(file)

/** What somebody has uploaded and never sent goes with that person. */
export const forgetUnsent = (tenant: Tenant) =>
  onForgotten(tenant, (gone) => {
    for (const file of allFiles(tenant))
      if (gone.has(file.uploadBy) && isNowhere(file)) dropFile(tenant, file.galleryId)
  })

/** When a file was added. Of an anonymous one only the day is known: the minute could tell who it was. */
const shownUploadAt = (tenant: Tenant, file: StoredFile, isAnonymous: boolean | undefined) =>
  isAnonymous ? shownDayOf(tenant, file.uploadAt) : file.uploadAt

/**
 * The documents that a user sees, wherever they lie, newest first. The place of an anonymous one tells no more of its time than it
 * says itself.
 */
export function documentsOf(tenant: Tenant, user: User) {
  const seen = allFiles(tenant).flatMap((file) => {
    if (!isInLists(file) || file.markedAsTrash || !mayRead(tenant, user, file)) return []
    const place = placeOfFile(tenant, file)
    if (place?.isListed?.(user, file) === false) return []
    const isAnonymous = place?.isAnonymous?.(user, file)
    const order = isAnonymous ? file.galleryId : '' // random, as that of others isn't
    return [{ file, at: shownUploadAt(tenant, file, isAnonymous), order }]
  })
  return seen.sort((a, b) => b.at.localeCompare(a.at) || a.order.localeCompare(b.order)).map(({ file }) => file)
}

const hasRead = ({ reads }: StoredFile, userId: Id) => reads!.some((read) => read.userId === userId)

/** A document that asks everybody to open it. */
const mustBeRead = ({ details, markedAsTrash, virusFound, unsent }: StoredFile) =>
  Boolean(details?.important) && details?.active !== false && !markedAsTrash && !virusFound && !unsent
export const waitsFor = (file: StoredFile, userId: Id) => mustBeRead(file) && !hasRead(file, userId)

/** Who has opened a document, for whoever has added it or looks after its place; others find only themselves. */
function readsFor(tenant: Tenant, user: User, file: StoredFile) {
  const group = tenant.groups.get(file.groupId ?? '')
  const looksAfterIt = group ? isOwner(tenant, group, user) : placeOfFile(tenant, file)?.seesReaders?.(user)
  return file.reads!.filter(({ userId }) => looksAfterIt || file.uploadBy === user.id || userId === user.id)
}

/** The record of a document as one user gets it; visitors get no names of readers. */
export function metadataOf(tenant: Tenant, user: User | undefined, file: StoredFile): ServerDocument {
  if (file.markedAsTrash) return onlyThatDeleted<ServerDocument>(file, 'galleryId')
  const { galleryId, filename, mimeType, uploadBy, markedAsTrash, virusFound, width, height } = file
  const { important = false, active = true, comment, dueDate, reminders } = file.details ?? {}
  const owner = file.owner ?? { type: '' as const, firstLevelKey: file.groupId! }
  const place = placeOfFile(tenant, file)
  const hidesPeople = !user || place?.isAnonymous?.(user, file)
  const groupName = tenant.groups.get(file.groupId ?? '')?.name
  const kind = owner.type ? kindOf({ type: owner.type }) : 'group'
  return {
    galleryId,
    lastModified: file.lastModified ?? NEVER,
    ...(kind !== 'dispatch' && ({ [`${kind}Id`]: owner.firstLevelKey } as Partial<DocumentMetadata>)),
    ...owner,
    firstLevelName: groupName ? { de: groupName, en: groupName } : place?.name,
    ...place?.partOf?.(file, user),
    filename,
    mimeType,
    contentSize: sizeOf(file),
    uploadBy: hidesPeople ? 'unknown' : uploadBy,
    uploadAt: shownUploadAt(tenant, file, user && hidesPeople),
    comment,
    important,
    active,
    dueDate,
    reminders,
    reads: hidesPeople ? [] : readsFor(tenant, user, file),
    currentUserRead: Boolean(user && hasRead(file, user.id)),
    markedAsTrash,
    virusFound,
    width,
    height,
  }
}

const reminderOf = (file: StoredFile) => ({
  groupId: file.groupId ?? '',
  key: 'galleryDocumentUnread' as const,
  id: file.galleryId,
  by: file.uploadBy,
  concerns: (userId: Id) => waitsFor(file, userId),
})

/** Tells those who haven't opened an important document when one of its reminders falls due. */
export const remindOfDocuments = remindOf('documentReminders', (tenant, isDue) => {
  eachAlone(allFiles(tenant), (file) => {
    const { dueDate, reminders } = file.details ?? {}
    if (dueDate && isDue(Date.parse(dueDate), reminders)) remindMembers(tenant, reminderOf(file))
  })
})

/** To be called when a document may no longer wait for everybody. */
export const withdrawReminders = (tenant: Tenant, file: StoredFile) => withdrawReminder(tenant, reminderOf(file))
