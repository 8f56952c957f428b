import type { Dated, Id, Iso, Multilingual, Restriction } from '@/shell/records'

interface DispatchSettings extends Dated {
  /** The editor's number for a new record: sent again after a lost answer, it stays one. */
  cmId?: string
  title: Multilingual
  description: Multilingual
  /** The person is named in the file's name, behind the last one of these. */
  documentMarker: string
  /** People are reminded until they have opened the document. */
  important: boolean
  notification: { push: boolean; email: boolean; badge: boolean }
  /** Who may send, and sees everything that was sent. */
  ownerRestriction: Restriction
  /** The unique profile field whose value names people; without one their ids do. */
  customFieldId?: string
  /** Only sent, with another choice: a field that was deleted leaves its number to a later one. */
  fieldCreatedAt?: Iso
}

/** A kind of personal documents, such as pay slips. */
export interface DocumentDispatchDefinition extends DispatchSettings {
  id: Id
  favorite: boolean
  position: number
}

export type NewDispatchDefinition = Omit<DocumentDispatchDefinition, 'id' | 'favorite' | 'position'>

/** A batch of files, each for one person. */
export interface DocumentDispatchMapping extends DispatchSettings {
  id: Id
  dispatchDefinitionId: Id
  customFieldNames?: Multilingual
  stats: { totalCount: number; deliveredCount: number }
}
/** A new batch; the server adds the rest. */
export type NewDispatchMapping = Omit<DocumentDispatchMapping, 'id' | 'customFieldId' | 'customFieldNames' | 'stats'>

/** One file of a batch. */
export interface DocumentDispatchMappingEntry {
  id: Id
  documentGalleryId?: Id
  mimeType: string
  documentName: string
  /** Whom the file is for; nobody when its name fits no one. */
  userId?: Id
  firstName?: string
  lastName?: string
  customFieldValue?: string
  delivered?: Iso
  state: 'NEW' | 'DELIVERED' | 'ERROR'
  /** How many people the name fits when that isn't one; not every server tells. */
  matchCount?: number
}

export interface DocumentDispatchDefinitionWrapper {
  documentDispatchDefinition: DocumentDispatchDefinition
  documentDispatchDefinitionDisplayName: string
}
