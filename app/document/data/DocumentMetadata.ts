import type { Dated, Id, Iso, Multilingual } from '@/shell/records'
import type { SmallProfile } from '@/user/data/User'

/** What a document belongs to; empty for messages of a group or chat. */
export type DocumentType = '' | 'event' | 'article' | 'form' | 'campaign' | 'survey' | 'dispatch_mapping'

/** The owner of a form's document: a template, one of its forms, or an item of that. */
export interface FormDocumentRef {
  templateId?: Id
  formId?: Id
  itemId?: Id
}

/** The id of a group, channel or delivery folder; forms need three. */
export type DocumentRefId = Id | FormDocumentRef

export type FileCategory = 'pdf' | 'archive' | 'audio' | 'doc' | 'excel' | 'image' | 'powerpoint' | 'video' | 'word'

export interface DocumentReminder {
  /** Before the due date. */
  hours: number
}

/** Who has opened a document. */
export interface DocumentRead {
  userId: Id
  /** Somebody else has said so. */
  byUserId?: Id
}

/** A stored file as the server describes it. */
export interface ServerDocument extends Dated {
  galleryId: Id
  type: DocumentType
  groupId?: Id
  channelId?: Id
  templateId?: Id
  formId?: Id
  itemId?: Id
  /** The group, channel, template or delivery folder. */
  firstLevelKey?: Id
  /** The event, post, form or batch. */
  secondLevelKey?: Id
  /** The item of a form, the entry of a batch. */
  thirdLevelKey?: Id
  firstLevelName?: Multilingual
  secondLevelName?: Multilingual
  filename: string
  mimeType: string
  contentSize: number
  userId?: Id
  uploadBy?: Id
  uploadAt: Iso
  comment?: string
  /** Everybody is reminded until they have opened it, while it is `active`. */
  important?: boolean
  active?: boolean
  dueDate?: Iso
  reminders?: DocumentReminder[]
  reads?: DocumentRead[]
  currentUserRead?: boolean
  markedAsTrash?: boolean
  /** The file was infected, and the server has removed it. */
  virusFound?: boolean
  width?: number
  height?: number
  /** The searches answer with these four fields here. */
  meta?: Pick<ServerDocument, 'important' | 'currentUserRead' | 'dueDate' | 'active'>
}

/** What the app adds for its screens. */
interface DocumentDisplay {
  uploadByUserId?: Id
  filenameWithoutExtension?: string
  category?: FileCategory
  /** The extension in capitals. */
  fileType?: string
  isImage?: boolean
  imageUrl?: string
  imageUrlLarge?: string
  streamingDocumentUrl?: string
  smallProfile?: SmallProfile
  /** The place in the list that it was first put into. */
  index?: number
  /** On devices: the downloaded copy, relative to the cache folder. */
  url?: string
  downloadInProgress?: boolean
  downloadError?: boolean
  fileAlreadyDeleted?: boolean
  deleteInProgress?: boolean
  /** Announced, but not loaded yet. */
  documentIsNotLoadedYet?: boolean
  /** Stands in for a document that couldn't be loaded. */
  loadingDocumentError?: boolean
  wasReportedAsNew?: boolean
  wasReportedAsUnreadAndReminded?: boolean
  uploadInProgress?: boolean
  uploadProgressInPercent?: number
  uploadError?: boolean
  /** The name by which `keptFiles` has the file: it waits there until it has left. */
  keptAs?: string
  /** The kept picture is still as large as the camera has made it. */
  isUnprepared?: boolean
}

/**
 * One stored file. Records are shared: a change that the document cache makes shows wherever the record does.
 * Placeholders and uploads lack what only the server knows.
 */
export type DocumentMetadata = Pick<ServerDocument, 'galleryId'> & Partial<ServerDocument> & DocumentDisplay
